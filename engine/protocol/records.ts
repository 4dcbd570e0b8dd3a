/** What both halves know of recorded blocks. These records are stored in files as they stand here: add, never change. */
import type { AnnotationRecord, UnitValues } from './types';

/** More inputs than can be connected. There is a channel for each number up to the highest that a file names. */
export const kMostSlots = 1000;

/** One input of a device in one block, or in the blocks to come. */
export interface ChannelSetup {
  /** The engine's channel id: the text of the slot's number for a recorded channel. */
  id: string;
  /** What the device calls its input. */
  defaultName: string;
  /** 1 for the quickest channels of the block, less for slower ones. */
  samplesPerTick: number;
  /** Unprefixed, in base units; the default y range reaches from −fullScale to +fullScale. */
  fullScale: number;
  /** The unit of the samples ("V") and the prefix in which the user sees it. */
  baseUnit: string;
  basePrefix: number;
  settings: SignalSettings;
}

/** The hardware settings in force while a block was recorded; an input that lacks one has no such member. */
export interface SignalSettings {
  samplesPerSec: number;
  device?: string;
  deviceSerial?: string;
  deviceInput?: string;
  /** `deviceInput` is a name, whatever it looks like. Former versions numbered the inputs that have names now, too. */
  isInputNamed?: boolean;
  inputHardware?: string;
  /** As the device shows them: "5 mV", "1 k", "off", "on". */
  range?: string;
  lowPassFilter?: string;
  highPassFilter?: string;
  mainsFilter?: string;
  mainsNotch?: string;
  invert?: string;
  antiAlias?: string;
  acCoupled?: string;
  differential?: string;
  gain?: string;
  /** Of the range, by zeroing or by hand; absent while there is none. */
  offset?: string;
}

export interface RecordedChannel extends ChannelSetup {
  /** The unit shown that was set for data to come when the block began; absent: the base unit. */
  unit?: UnitValues;
}

export interface BlockSetup {
  secsPerTick: number;
  /** Milliseconds since 1970 at tick 0. */
  startUtc: number;
  /** What the local clocks were ahead of UTC then. */
  zoneMinutes: number;
  /** SamplingRecordFlags */
  flags: number;
  channels: ChannelSetup[];
}

export interface RecordedBlock extends BlockSetup {
  /** Counts the blocks ever begun in this store. */
  number: number;
  channels: RecordedChannel[];
  ticks: number;
  isFilling: boolean;
}

/** An annotation in a file: against a recorded block, whatever index that has by now. */
export type StoredAnnotation = AnnotationRecord & {
  block?: number;
  tick: number;
  /** It stands at the end of what lies before its tick, which was cut off. */
  isAtEnd?: boolean;
};
