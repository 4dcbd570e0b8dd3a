/*
 * Wraps a component so that its outer element receives the drag held in the shared drag store.
 * While a drag is current, each render puts its operation to supportsDropForItem, and the answer
 * decides both which prompt is drawn and whether a drop reaches dragDrop. The drag events come in
 * through handlers given to the wrapped component and change local state, which draws the prompt
 * anew. The wrapped component has to put the ref and the handlers on its element and render its
 * children, since the prompt is passed among them.
 */
import { observer } from 'mobx-react-lite';
import { type ComponentType, type DragEvent, type ReactNode, type Ref, useRef, useState } from 'react';
import { boundingClientRectOrEmpty } from '../container-rect';
import { kZIndexOfLayers, Portal } from '../portal';
import { type DragOperation, dragDropStore } from './drag-drop-store';
import { getDisplayName } from './get-display-name';

interface DropTargetProps {
  /**
   * Called during render while a drag is current, so it has to be quick and must not change state.
   */
  supportsDropForItem(operation: DragOperation): boolean;
  dragDrop?(event: DragEvent, operation: DragOperation): void;
  /** Shown over the target while the drag is there. The pointer is given from the target's corner, in pixels. */
  getDragOverPrompt?(operation: DragOperation, x: number, y: number): ReactNode;
  /** Shown while the drag is elsewhere. */
  getDragStartedPrompt?(operation: DragOperation, hasHadDragOver: boolean): ReactNode;
}

/** What the component has to give to its outer element. */
export interface DropTargetHandlers {
  ref?: Ref<HTMLElement>;
  onDragOver?(event: DragEvent): void;
  onDragLeave?(event: DragEvent): void;
  onDrop?(event: DragEvent): void;
  children?: ReactNode;
}

/** Lets a component take what is dragged in the window. */
export const dropTarget =
  () =>
  <P extends DropTargetHandlers>(
    Wrapped: ComponentType<P>,
  ): ComponentType<Omit<P, keyof DropTargetHandlers> & DropTargetProps & { children?: ReactNode }> => {
    const DropTarget = observer((props: DropTargetProps & { children?: ReactNode }) => {
      const { supportsDropForItem, dragDrop, getDragOverPrompt, getDragStartedPrompt, children, ...rest } = props;
      const store = dragDropStore();
      const element = useRef<HTMLElement>(null);
      const [draggingOver, setDraggingOver] = useState(false);
      const [hasHadDragOver, setHasHadDragOver] = useState(false);
      const [pointer, setPointer] = useState({ x: 0, y: 0 });

      const operation = store.current;
      const supported = operation && supportsDropForItem(operation) ? operation : undefined;
      const prompt =
        supported &&
        (draggingOver
          ? getDragOverPrompt?.(supported, pointer.x, pointer.y)
          : getDragStartedPrompt?.(supported, hasHadDragOver));

      const handlers: DropTargetHandlers = {
        ref: element,
        onDragOver: event => {
          // Browsers refuse a drop by default; without this call onDrop would not come.
          event.preventDefault();
          if (operation) event.dataTransfer.dropEffect = operation.mode;
          const { left, top } = boundingClientRectOrEmpty(element.current);
          // A new object each time, so each of these events draws again and the prompt can follow
          // the pointer. With the target's left edge at 200 and clientX at 250, x is 50.
          setPointer({ x: event.clientX - left, y: event.clientY - top });
          setDraggingOver(true);
          // Not taken back when the drag leaves, so that getDragStartedPrompt can tell that the
          // target was already visited.
          setHasHadDragOver(true);
        },
        onDragLeave: event => {
          // Also reported on the way from one part of the target to another.
          if (!element.current?.contains(event.relatedTarget as Node | null)) setDraggingOver(false);
        },
        onDrop: event => {
          event.preventDefault();
          // An error in dragDrop still passes on, but after the local state is reset and the
          // store's drag is ended.
          try {
            if (supported) dragDrop?.(event, supported);
          } finally {
            setDraggingOver(false);
            setHasHadDragOver(false);
            store.endDrag();
          }
        },
      };
      // The handlers are spread after rest, so they win over props of the same name.
      return (
        <Wrapped {...({ ...rest, ...handlers } as unknown as P)}>
          {children}
          {prompt && <PromptOver element={element.current}>{prompt}</PromptOver>}
        </Wrapped>
      );
    });
    DropTarget.displayName = `DropTarget(${getDisplayName(Wrapped)})`;
    return DropTarget as unknown as ComponentType<
      Omit<P, keyof DropTargetHandlers> & DropTargetProps & { children?: ReactNode }
    >;
  };

/** Lets the pointer through, or the target would lose the drag to its own prompt. */
function PromptOver({ element, children }: { element: Element | null; children: ReactNode }) {
  const { top, left, width, height } = boundingClientRectOrEmpty(element);
  return (
    <Portal page={element?.ownerDocument}>
      <div style={{ position: 'absolute', zIndex: kZIndexOfLayers, pointerEvents: 'none', top, left, width, height }}>
        {children}
      </div>
    </Portal>
  );
}
