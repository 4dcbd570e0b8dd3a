import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { Signals } from 'libs/chart-dataset/signals';
import { kCommonTxtUnknownSignal } from 'libs/localisation/common-text-constants';

type AllSignals = Pick<Signals, 'get' | 'all'>;

export const getSignalTitle = (id: SignalId, signals: AllSignals): string =>
  (signals.get(id) as Signal | undefined)?.getUniqueDisplayName(signals.all) ?? kCommonTxtUnknownSignal;

/** Names a channel in descriptions. */
export const getChannelTitle = (channelSignalIds: readonly SignalId[], signals: AllSignals): string =>
  channelSignalIds.length === 0
    ? '(empty channel)'
    : channelSignalIds.map(id => getSignalTitle(id, signals)).join(', ');
