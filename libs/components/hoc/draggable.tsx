import { observer } from 'mobx-react-lite';
import { type ComponentType, type DragEvent, useEffect, useRef } from 'react';
import { type DragOperation, dragDropStore } from './drag-drop-store';
import { getDisplayName } from './get-display-name';

interface DraggableProps {
  /** What is dragged. */
  item: unknown;
  /** Size of the area that can be dragged, in pixels. */
  dragWidth?: number;
  dragHeight?: number;
}

/** Lets the user drag a component, to copy its item with the Ctrl key and to move it otherwise. */
export const draggable =
  () =>
  <P extends { item: unknown }>(Wrapped: ComponentType<P>): ComponentType<P & DraggableProps> => {
    const Draggable = observer(({ dragWidth, dragHeight, ...rest }: DraggableProps) => {
      const store = dragDropStore();
      const own = useRef<DragOperation>(undefined);

      // The browser reports no end of a drag whose source is gone.
      useEffect(() => () => endOwnDrag(), []);
      const endOwnDrag = () => {
        if (own.current && store.current === own.current) store.endDrag();
      };

      const begin = (event: DragEvent) => {
        event.stopPropagation(); // a source around this one would drag its own item
        const mode = event.ctrlKey ? 'copy' : 'move';
        own.current = { item: rest.item, mode };
        store.beginDrag(own.current);
        event.dataTransfer.dropEffect = 'none';
        event.dataTransfer.effectAllowed = mode;
      };

      return (
        // biome-ignore lint/a11y/noStaticElementInteractions: what the drag does can be done from menus as well
        <div
          draggable
          style={{ width: dragWidth, height: dragHeight, pointerEvents: 'auto' }}
          onDragStart={begin}
          onDragOver={event => event.preventDefault()}
          onDragEnd={() => store.endDrag()}
        >
          <Wrapped {...(rest as unknown as P)} />
        </div>
      );
    });
    Draggable.displayName = `Draggable(${getDisplayName(Wrapped)})`;
    return Draggable as unknown as ComponentType<P & DraggableProps>;
  };
