import { type SelectableChannel, Selection } from 'libs/varn-selection/selection';

export interface SelectedLanes {
  readonly selection?: Selection | undefined;
  /** Those that are shown. */
  readonly lanes?: readonly { readonly descriptor?: SelectableChannel | undefined }[];
}

/**
 * The time selection of the lanes as the user sees it, for all that is made, copied or read from it. A selection stays when the
 * chart goes on to a part of the recording, as one subject: it then covers those of its lanes that are shown, if any.
 */
export function getShownSelection({ selection, lanes }: SelectedLanes): Selection | undefined {
  if (!selection?.channelDescriptors || !lanes) return selection;
  const selected = selection.channelsInSelection;
  const shown = selected.filter(({ id }) => lanes.some(({ descriptor }) => descriptor?.id === id));
  if (shown.length === selected.length) return selection;
  if (shown.length === 0) return undefined;
  const { dataset, channelDescriptors, startTickPos, endTickPos } = selection;
  return new Selection(dataset, channelDescriptors, startTickPos, endTickPos, shown);
}
