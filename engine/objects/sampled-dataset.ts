import type { SysEventType } from 'engine/protocol/enums';
import type { SysEventData } from 'engine/protocol/event-data';
import type { ChannelSetup } from 'engine/protocol/records';
import type { DatasetSys, DeviceManagerSys, Iid, UnitSys } from 'engine/protocol/types';

/**
 * A dataset as its device manager sees it. Events raised here take their place among those of the service; `apply` runs in
 * the event's turn, just before its handler, so that the handler finds the state at that event.
 */
export interface SampledDataset {
  /** The number under which the service samples into it. */
  readonly store: number;
  readonly id: string;
  /** The one that the dataset was connected to last; its recording's own from the beginning. */
  manager: ConnectedManager | undefined;
  raise<Type extends SysEventType>(type: Type, data?: SysEventData<Type>, apply?: () => void): void;
  /** Runs the work when every event raised so far was handled. */
  afterEvents(work: () => void): void;
  /** What the channel is called when the user has not named it. */
  defaultNameOf(channelId: string): string | undefined;
  /** The unit of data to come; undefined for an unknown channel. */
  unitToCome(channelId: string): UnitSys | undefined;
  /** One entry for each recorded slot, undefined for a slot without a holder. Called after every change of devices or settings. */
  setInputs(inputs: readonly (DeviceInput | undefined)[]): void;
  /** Which recorded slot each input is to feed, beside those that are taken. */
  placeInputs(inputs: readonly InputToPlace[], taken?: Iterable<number>): number[];
  /** A run that outlived its page still samples: raises event 1 for its block. Called once the dataset is connected. */
  announceFilling(): void;
  /** The service died while it sampled: ends the filling block at what is known of it, with event 2. */
  endFilling(): void;
  /** A running recorder keeps the recording open, as a handle does: one `letGo` for each `retain`. */
  retain(): unknown;
  letGo(): void;
}

/** An input that comes to a recording. */
export interface InputToPlace {
  readonly setup: ChannelSetup;
  /** The slot that it fed, when it is put back. */
  readonly formerSlot: number | undefined;
}

export interface DeviceInput extends ChannelSetup {
  /** The stream is switched on, and its device enabled. */
  willSample: boolean;
  /** Nobody knows yet what its device calls it: `defaultName` only numbers it. */
  isHardwareMissing: boolean;
  /** Its device was given hardware with fewer inputs: it feeds nothing. */
  isLacking?: boolean;
}

/** A device manager as the dataset sees it. Recordings make theirs with `makeDeviceManager` of `devices/make-device-manager`. */
export interface ConnectedManager {
  /** A new handle. */
  open(): DeviceManagerSys;
  /** Calls back when the devices have done everything that was asked of them so far, and its events are on their way. */
  whenSettled(callback: () => void): void;
}

/** Asked of a dataset's handle, it answers the dataset as its device manager sees it. */
export const kSampledDatasetId: Iid = '6f0d2a44-1c8e-4b1f-9d53-5a1f0f6a7c21';

export function sampledDatasetOf(dataset: DatasetSys): SampledDataset | undefined {
  return dataset.queryInterface(kSampledDatasetId) as SampledDataset | undefined;
}
