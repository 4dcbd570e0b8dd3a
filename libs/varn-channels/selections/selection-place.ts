/** Where the time selection lies, in whole pixels of the lanes area. */
import type { Channels } from '../channels';

export interface SelectionPlace {
  left: number;
  width: number;
  top: number;
  height: number;
}

/** Over all from the first to the last of its lanes. Nothing when it is out of view. Asked with every frame. */
export function getSelectionPlace({
  selection,
  blocksView,
  lanes,
}: Pick<Channels, 'blocksView' | 'lanes' | 'selection'>): SelectionPlace | undefined {
  if (!selection) return undefined;
  const left = Math.round(blocksView.tickPosToClientPix(selection.leftTickPos));
  const width = Math.max(1, Math.round(blocksView.tickPosToClientPix(selection.rightTickPos)) - left);
  if (left + width < 0 || left > blocksView.width) return undefined;
  const selected = new Set(selection.channelsInSelection.map(({ id }) => id));
  let top = Number.POSITIVE_INFINITY;
  let bottom = Number.NEGATIVE_INFINITY;
  for (const { descriptorId, internalTopPixel, internalDataHeight } of lanes) {
    if (!selected.has(descriptorId)) continue;
    top = Math.min(top, internalTopPixel);
    bottom = Math.max(bottom, internalTopPixel + internalDataHeight);
  }
  return bottom > top ? { left, width, top, height: bottom - top } : undefined;
}

/** What of a stretch lies between the borders of the view. */
export function partInView<Stretch extends { left: number; width: number }>(
  stretch: Stretch,
  viewWidth: number,
): Stretch {
  const left = Math.max(0, stretch.left);
  return { ...stretch, left, width: Math.min(stretch.left + stretch.width, viewWidth) - left };
}
