import type { Selection } from 'libs/varn-selection/selection';
import type { ChannelDescriptorsEvent } from './channel-descriptors-interfaces';

/**
 * Keeps a time selection on its channels, which it names by their places. False when none of them is left; a selection of all
 * channels always stays.
 */
export function keepSelectedChannels({ state }: Selection, event: ChannelDescriptorsEvent): boolean {
  if (state.isAllChannels) return true;
  if (event.type === 'clear all channels') return false;
  const { type, atIndex } = event;
  const ids = state._channelsInSelection.flatMap(id => {
    const index = Number(id);
    if (type === 'channel descriptor added') return index >= atIndex ? String(index + 1) : id;
    if (index === atIndex) return [];
    return index > atIndex ? String(index - 1) : id;
  });
  state._channelsInSelection = ids;
  return ids.length > 0;
}
