import { type SelectableChannel, Selection } from 'libs/varn-selection/selection';

export interface SelectedLanes {
  readonly selection?: Selection | undefined;
  /** Those that are shown. */
  readonly lanes?: readonly { readonly descriptor?: SelectableChannel | undefined }[];
}

/**
 * The time selection of the lanes as the user sees it, for all that is made, copied or read from it. A selection over all channels
 * stands for the whole recording; while the chart shows a part of that, as one subject, it covers the lanes that are shown.
 */
export function getShownSelection({ selection, lanes }: SelectedLanes): Selection | undefined {
  const { dataset, channelDescriptors, startTickPos, endTickPos } = selection ?? {};
  if (!selection?.isAllChannels || !lanes || !channelDescriptors) return selection;
  if (lanes.length >= channelDescriptors.all.length) return selection;
  const shown = lanes.flatMap(({ descriptor }) => descriptor ?? []);
  return new Selection(dataset, channelDescriptors, startTickPos, endTickPos, shown);
}
