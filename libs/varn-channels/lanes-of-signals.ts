/** Which lanes show given signals. */
import { kAllSignalsText, type SignalSet } from 'libs/chart-dataset/signal-set';
import type { ChannelDescriptor } from './channel-descriptor';
import type { ChannelView } from './channel-view';
import type { LanesAccess } from './channels-interfaces';

/**
 * One shared id is enough; a set without ids matches no lane.
 */
const showsAny = ({ ids }: Pick<SignalSet, 'ids'>): ((lane: ChannelView) => boolean) => {
  const wanted = ids;
  return lane => wanted.some(id => lane.hasSignalId(id));
};

/**
 * Keeps the order of the lanes, and is empty where none matches.
 */
export const getChannelViewsForSignalSet = (signalSet: Pick<SignalSet, 'ids'>, { lanes }: LanesAccess): ChannelView[] =>
  lanes.filter(showsAny(signalSet));

/** All signals span all lanes, whatever these show. */
export function findTopAndBottomChannelsForSignalSet(
  signalSet: SignalSet,
  { lanes }: LanesAccess,
): { top: ChannelView | undefined; bottom: ChannelView | undefined } {
  // Told by the display name, not the ids. Without lanes both ends are undefined here, while the
  // search below throws.
  if (signalSet.displayName === kAllSignalsText) return { top: lanes[0], bottom: lanes.at(-1) };
  const [top, ...others] = lanes.filter(showsAny(signalSet));
  if (!top) throw new Error('Unable to find top or bottom lane');
  const bottomOf = ({ topPixel, dataHeight }: ChannelView) => topPixel + dataHeight;
  // The top is the first match in lane order, the bottom the one that reaches lowest: of lanes
  // ending at 100 and 150, the second. On a tie the earlier stays, and a single match is both.
  return { top, bottom: others.reduce((lowest, lane) => (bottomOf(lane) > bottomOf(lowest) ? lane : lowest), top) };
}

export const getChannelDescriptorFromId = (id: string, lanes: readonly ChannelView[]): ChannelDescriptor | undefined =>
  lanes.find(({ descriptor }) => descriptor?.id === id)?.descriptor;

/**
 * Returns the lane itself, and throws for an unknown id where `getChannelDescriptorFromId` gives
 * undefined.
 */
export function getChannelViewYTransform(lanes: readonly ChannelView[], descriptorId: string): ChannelView {
  const lane = lanes.find(({ descriptor }) => descriptor?.id === descriptorId);
  if (!lane) throw new Error(`channel not found for descriptor: ${descriptorId}`);
  return lane;
}
