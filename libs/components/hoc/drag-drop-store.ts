import { action, observableRef } from 'mobx';

/** What the user drags inside the window. It travels here, and never in the browser's own drag data. */
export interface DragOperation<Item = unknown> {
  /** By convention a record with a `type`, such as "signal". */
  item: Item;
  mode: 'copy' | 'move';
}

export class DragDropStore {
  @observableRef accessor current: DragOperation | undefined;

  @action beginDrag(operation: DragOperation): void {
    this.current = operation;
  }

  @action endDrag(): void {
    this.current = undefined;
  }
}

const store = new DragDropStore();

/** The window's one store. */
export const dragDropStore = (): DragDropStore => store;
