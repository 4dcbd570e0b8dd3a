/**
 * What the main process and the engine service tell each other, through Node.js's channel between parent and child.
 * The engine's own messages are in `bytes` alone.
 */
import type { Facts, Path } from './host';

export type PageEnd = 'closed' | 'reloaded' | 'crashed';

export type ToEngineService =
  /** Always the first */
  | {
      kind: 'start';
      facts: Facts;
      /** The former service does not answer: there is no use in waiting for its end. */
      replacesSilent: boolean;
      /** What the former service has kept last. */
      notes: string | undefined;
    }
  /** Answered as soon as the service has time. */
  | { kind: 'are you there' }
  /** Answered as soon as something was written, or when there is nothing to write. */
  | { kind: 'do files get on' }
  /** For whoever cannot reach them in a page that hangs. Recordings go on. */
  | { kind: 'stop stimuli' }
  | { kind: 'page'; state: 'began' | PageEnd }
  /** With `ask` the page stands still until the answer comes. */
  | { kind: 'message'; message: unknown; bytes?: Uint8Array; ask?: number }
  /** A plug-in file that the user trusts, as it was when that was checked */
  | { kind: 'plug-in'; file: Path; text: string }
  /** Commit and exit */
  | { kind: 'end' };

export type FromEngineService =
  /** `isStuck`: its files have not got on for a while, and their drive may never answer. */
  | { kind: 'here'; isStuck: boolean; isStimulating: boolean }
  /** To be kept for the next service. */
  | { kind: 'notes'; notes: string }
  /** The drive with this file is late, and what is to be written waits. Nothing when it is no more. */
  | { kind: 'late'; file: Path | undefined }
  | { kind: 'files get on' }
  | { kind: 'message'; message: unknown; bytes?: Uint8Array }
  | { kind: 'answer'; ask: number; message: unknown; bytes?: Uint8Array };
