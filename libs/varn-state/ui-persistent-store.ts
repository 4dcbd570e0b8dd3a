import { list, objectNoRefs, Persistable, persistableClass, varnSerializable } from 'libs/persistence';
import { action, observableRef, observableShallow } from 'mobx';
import { ActiveProperties } from './active-properties';

/** A panel of the main window with all that lies in it. */
export interface LayoutPanel extends Persistable {
  id: string;
}

@persistableClass('UILayoutPanels')
export class LayoutPanels extends Persistable {
  @varnSerializable(list(objectNoRefs())) @observableShallow accessor panels: LayoutPanel[] = [];

  @action add(panel: LayoutPanel): void {
    this.panels.push(panel);
  }
}

/** The part of the user-interface state that is saved with the project. */
@persistableClass('UIPersistentStore')
export class UIPersistentStoreImpl extends Persistable {
  /** Holds the project's layout, the panel "project-layout". */
  @varnSerializable(objectNoRefs()) @observableRef accessor layout = new LayoutPanels();
  @varnSerializable(objectNoRefs()) @observableRef accessor activeProperties = new ActiveProperties();
}
