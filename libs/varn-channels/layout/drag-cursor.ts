/** What takes a drag in the lanes: a separator, an annotation, the edge of a region or a region as a whole. */
export type DragActor = 'channels-layout' | 'channels-annotations' | 'channels-regions' | 'channels-regions-gripper';

const kCursors: Record<DragActor, string> = {
  'channels-layout': 'row-resize',
  'channels-annotations': 'ew-resize',
  'channels-regions': 'col-resize',
  'channels-regions-gripper': 'move',
};

/** Of the whole page, since a drag goes on where the pointer leaves the lanes. */
export function setDragCursor(actor?: DragActor): void {
  document.body.style.cursor = actor ? kCursors[actor] : 'default';
}
