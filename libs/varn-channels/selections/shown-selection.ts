/*
 * Narrows a selection to the channels that have a lane, matched by id, and keeps its start and
 * end.
 */
import { type SelectableChannel, Selection } from 'libs/varn-selection/selection';

/** What is left of a selection in these lanes. */
export function shownPartOf(
  selection: Selection,
  lanes: readonly { readonly descriptor?: SelectableChannel | undefined }[],
): Selection | undefined {
  if (!selection.channelDescriptors) return selection;
  const selected = selection.channelsInSelection;
  const shown = selected.filter(({ id }) => lanes.some(({ descriptor }) => descriptor?.id === id));
  // The same object goes back, so that 'ALL' stays 'ALL' and is not turned into a list. A
  // selection of no channels also ends here, and not as undefined.
  if (shown.length === selected.length) return selection;
  if (shown.length === 0) return undefined;
  const { dataset, channelDescriptors, startTickPos, endTickPos } = selection;
  return new Selection(dataset, channelDescriptors, startTickPos, endTickPos, shown);
}
