import { type DragOperation, dragDropStore } from 'libs/components/hoc/drag-drop-store';
import { getDisplayName } from 'libs/components/hoc/get-display-name';
import { observer } from 'mobx-react-lite';
import type { ComponentType, CSSProperties } from 'react';

interface Responds {
  /** What the component leaves to whatever lies beneath it. */
  supportsDropForItem?(operation: DragOperation): boolean;
}

/** Lets the pointer through a component while something is dragged that is to be dropped beneath it. */
export const dragResponder =
  () =>
  <Props extends { style?: CSSProperties }>(Wrapped: ComponentType<Props> & Responds): ComponentType<Props> => {
    const DragResponder = observer((props: Props) => {
      const { current } = dragDropStore();
      const letsThrough = current !== undefined && Wrapped.supportsDropForItem?.(current) === true;
      return <Wrapped style={{ pointerEvents: letsThrough ? 'none' : 'auto' }} {...props} />;
    });
    DragResponder.displayName = `DragResponder(${getDisplayName(Wrapped)})`;
    return DragResponder;
  };
