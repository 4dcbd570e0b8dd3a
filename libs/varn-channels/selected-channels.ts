import type { Selection } from 'libs/varn-selection/selection';
import type { ChannelDescriptorsEvent } from './channel-descriptors-interfaces';

/**
 * Keeps a time selection on its channels, which it names by their places. False when one of them is gone; a selection of all
 * channels always stays.
 */
export function keepSelectedChannels({ state }: Selection, event: ChannelDescriptorsEvent): boolean {
  if (state.isAllChannels) return true;
  if (event.type === 'clear all channels') return false;
  const { type, atIndex } = event;
  const isAdded = type === 'channel descriptor added';
  const ids = state._channelsInSelection;
  if (!isAdded && ids.includes(String(atIndex))) return false;
  state._channelsInSelection = ids.map(id => (Number(id) >= atIndex ? String(Number(id) + (isAdded ? 1 : -1)) : id));
  return true;
}
