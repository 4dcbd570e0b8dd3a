/** One signal of one lane, as properties panels and popups name it. */
import type { Signal } from 'libs/chart-dataset/signal';
import type { PopupDescriptor } from 'libs/varn-state/ui-store-mixins';
import type { ChannelDescriptor } from './channel-descriptor';
import type { ChannelView } from './channel-view';

export interface ChannelSignal {
  channelView: ChannelView;
  signal: Signal;
}

/** Of what a properties view was opened on: an undo may take a signal out of its lane, or the recording. False for anything else. */
export function hasLeftChannel(metadata: unknown): boolean {
  const { channelView, signal } = (metadata ?? {}) as Partial<ChannelSignal>;
  return typeof channelView?.hasSignal === 'function' && signal !== undefined && !channelView.hasSignal(signal.id);
}

const kSignalPopups: readonly (string | undefined)[] = [
  'signal',
  'edit calculation',
  'add calculation',
  'sampling',
  'units',
];

/** Whether the popup shows that signal, opened from that lane. */
export const isChannelSignalProperties = (
  activePopup: PopupDescriptor | undefined,
  { channelView, signal }: ChannelSignal,
): boolean =>
  activePopup !== undefined &&
  kSignalPopups.includes(activePopup.type) &&
  activePopup.signal === signal &&
  activePopup.channel === channelView.descriptor;

const has = (object: unknown, member: string): boolean =>
  Boolean((object as Record<string, unknown> | null | undefined)?.[member]);

export const hasChannelViewSignal = (metadata: unknown): metadata is { channelSignal: ChannelSignal } =>
  has(metadata, 'channelSignal');

export const isChannelViewSignal = (model: unknown): model is { signal: Signal; channel: ChannelDescriptor } =>
  has(model, 'signal') && has(model, 'channel');
