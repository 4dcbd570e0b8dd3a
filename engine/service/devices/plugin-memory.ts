/** What the engine and the thread of a device plug-in tell each other. */
import type { InputKindName } from 'engine/devices/input-kinds';
import { waitForChange } from '../wait-for-change';

export interface PluginThreadData {
  /** The entry file. */
  readonly path: string;
  /** All scripts that the plug-in may load, by path: those that the user trusts, as they were then. */
  readonly scripts: ReadonlyMap<string, string>;
  readonly shared: SharedArrayBuffer;
}

export type ToPlugin =
  /** The rest of the question stands in the shared memory, and so does the answer. */
  { kind: 'fill'; serial: string; input: WantedInput } | ({ id: number } & PluginRequest);

/** Plug-ins may number their inputs anew at each search, so only they know where one is by now. */
export interface WantedInput {
  readonly name: string;
  readonly kind: InputKindName;
  /** How many of that name come before it. */
  readonly namesakes: number;
}

export type PluginRequest =
  /** Answered as soon as the plug-in has begun to look for its devices. */
  | { kind: 'search' }
  /** Answered with `PluginClass[]` when it has found them. */
  | { kind: 'found' }
  /** Answered with a text. */
  | { kind: 'call'; serial: string; name: string; json: string; checkExistsOnly: boolean };

export type FromPlugin = { id: number; result: unknown } | { id: number; error: string };

export interface PluginClass {
  readonly className: string;
  readonly classGuid: string;
  readonly devices: readonly PluginDevice[];
}
export interface PluginDevice {
  /** As the plug-in describes it, right or wrong. */
  readonly model: unknown;
  readonly canSample: boolean;
}

export enum Outcome {
  kFilled,
  /** There is no answer yet. */
  kAsked,
  kFailed,
  /** The thread is ending. */
  kEnded,
}

const kHeader = 64;
const kMaxText = 1024;
const kBytes = kHeader + kMaxText + 4 * 32_768;

/** Samples are waited for, since those of a block belong together. So they come through memory that both sides see. */
export class PluginMemory {
  private readonly control: Int32Array;
  private readonly rate: Float64Array;
  private readonly text: Uint8Array;
  readonly samples: Float32Array;

  constructor(readonly shared = new SharedArrayBuffer(kBytes)) {
    this.control = new Int32Array(shared, 0, 3);
    this.rate = new Float64Array(shared, 32, 2);
    this.text = new Uint8Array(shared, kHeader, kMaxText);
    this.samples = new Float32Array(shared, kHeader + kMaxText);
  }

  // The engine's side

  ask(count: number, firstSample: number, samplesPerSec: number): void {
    this.control.set([Outcome.kAsked, count]);
    this.rate.set([firstSample, samplesPerSec]);
  }

  /** Of the last question. */
  get outcome(): Outcome {
    return Atomics.load(this.control, 0);
  }

  /** `kAsked` when there is no answer in this time. */
  wait(milliseconds: number): Outcome {
    return waitForChange(this.control, Outcome.kAsked, milliseconds);
  }

  get failure(): string {
    // A copy: texts in shared memory cannot be read in place.
    return new TextDecoder().decode(this.text.slice(0, this.control[2]));
  }

  // The plug-in's side

  get question() {
    const [, count = 0] = this.control;
    const [firstSample = 0, samplesPerSec = 1] = this.rate;
    return { count, firstSample, samplesPerSec };
  }

  answer(outcome: Outcome, failure?: string): void {
    if (failure !== undefined) {
      const text = new Uint8Array(kMaxText);
      this.control[2] = new TextEncoder().encodeInto(failure, text).written;
      this.text.set(text);
    }
    Atomics.store(this.control, 0, outcome);
    Atomics.notify(this.control, 0);
  }
}
