import type { Dataset } from 'libs/chart-dataset/dataset';
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { ChannelDescriptor } from './channel-descriptor';

/** Told while the list changes: an added channel is in the list already, those that go are still there. */
export type ChannelDescriptorsEvent =
  | { type: 'channel descriptor added'; atIndex: number }
  | { type: 'channel descriptor removed'; atIndex: number }
  | { type: 'clear all channels' };

/** Which channels there are, in order, and which signals each one shows: those of a recording, or of a preview. */
export interface ChannelDescriptorList {
  /** Absent for a preview, whose channels cannot be changed undoably. */
  readonly recording?: RecordingOfDataset | undefined;
  readonly dataset: Dataset;
  readonly all: readonly ChannelDescriptor[];
  get(id: string): ChannelDescriptor | undefined;
  add(descriptor: ChannelDescriptor, atIndex?: number): void;
  addEmpty(atIndex?: number): ChannelDescriptor;
  remove(descriptor: ChannelDescriptor): void;
  removeAt(index: number): void;
  moveSignal(signalId: SignalId, from: number, to: number): void;
  removeAllOccurencesOfSignal(signalId: SignalId): void;
  /** These can be undone, and fail for a preview. */
  uaAdd(atIndex?: number): unknown;
  uaRemoveAt(descriptor: ChannelDescriptor, index: number): unknown;
}

export const isRecordingChannelDescriptors = <List extends object>(
  list: List,
): list is List & { readonly recording: RecordingOfDataset } =>
  (list as { recording?: unknown }).recording !== undefined;
