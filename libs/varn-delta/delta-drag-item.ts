import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { DragOperation } from 'libs/components/hoc/drag-drop-store';
import type { DeltaStart } from './delta-start';

/** What travels while the head of the delta reference is dragged. */
export interface DeltaDragItem {
  type: 'delta';
  delta: DeltaStart;
  /** Against which the head was drawn. */
  blocksView: BlocksView;
}

/** For drop targets. */
export const deltaDropSupport = (operation: DragOperation): operation is DragOperation<DeltaDragItem> =>
  (operation.item as Partial<DeltaDragItem> | undefined)?.type === 'delta';
