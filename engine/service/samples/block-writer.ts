import type { SysEventType } from 'engine/protocol/enums';
import type { SysEventAnnotationInfo, SysEventData } from 'engine/protocol/event-data';
import type { BlockSetup, RecordedBlock } from 'engine/protocol/records';
import type { AnnotationRecord } from 'engine/protocol/types';

/**
 * Where the blocks of one dataset are sampled into: a recording's file, or memory for monitored blocks, previews and
 * datasets without a file. The page names it by its number, which every message of a dataset carries.
 */
export interface SamplingStore {
  readonly number: number;
  /** A recording's file; undefined in memory. */
  readonly filePath: string | undefined;
  /** Asks whoever has the file. Resolves with the reason, or when something can be recorded there. */
  whyNotToBegin(): Promise<string | undefined>;
  /** Begins a block and tells the page (event 1). Blocks flagged as not recorded are kept in memory in either case. */
  begin(setup: BlockSetup): BlockWriter;
  /** Any other event of the dataset, in its order among those of the blocks. */
  raise<Type extends SysEventType>(type: Type, data?: SysEventData<Type>): void;
  /** Tells the user something of the recording that concerns none of its devices. */
  warn(message: string): void;
  /** Called when the samples can no longer be written; `message` says what happened and what to do. The run must end. */
  onWriteFailure: ((message: string) => void) | undefined;
  /** Keeps the file open for a run, even when the page is gone. Returns what ends that. */
  hold(): () => void;
}

/**
 * Takes the samples of the filling block. They are on the disk a second later at the latest, whether or not a page is
 * there to see them.
 */
export interface BlockWriter {
  readonly block: RecordedBlock;
  /** Samples in base units for the channel at this place of the block's setup; NaN is a gap. Takes a copy. */
  append(channel: number, samples: Float32Array): void;
  /** Makes what has arrived visible and tells the page (event 6), unless no tick is complete since the last time. */
  publish(): void;
  /** A comment made by a device or stimulus: stored with the samples and told to the page (event 10). None in a monitored block. */
  comment(comment: DeviceComment): void;
  /** The block has its final length (event 2). A block that is not recorded is gone before the page hears of it. */
  end(): void;
}

export interface DeviceComment {
  /** In ticks of the block; may be fractional. */
  tick: number;
  /** The engine's id, or "ALL". */
  channelId: string;
  name: string;
  flags: number;
  properties: AnnotationRecord['properties'];
  /** The stimulator output that caused it. */
  deviceInfo?: SysEventAnnotationInfo['deviceInfo'];
}

/** Finds the store that a message names. */
export interface SamplingStores {
  get(store: number): SamplingStore;
}
