/**
 * What the engine's thread and the thread that has the files tell each other. The engine hands over and goes on: only the page's
 * own questions, and a start for a moment, wait for an answer. Everything is taken in the order in which it was handed over.
 */
import type { RecordedBlock, StoredAnnotation } from 'engine/protocol/records';
import type { Facts } from 'shell/host/host';
import type { StoredFile } from '../samples/live-store';

export type ToFiles =
  | Sampled
  /** A message of the page, as it came; `id` is its number among those that are answered. */
  | { kind: 'frame'; frame: Uint8Array; id: number; question: number }
  /** It is another one each time. */
  | { kind: 'page'; page: number; isThere: boolean }
  | { kind: 'end' };

/** What concerns the samples of one store. */
export type Sampled =
  /** Whether something can be recorded into its file. */
  | { kind: 'why not to begin'; store: number; question: number }
  /** The store stays open, also without a page. */
  | { kind: 'hold' | 'let go'; store: number }
  | { kind: 'begin block'; store: number; block: RecordedBlock; isRecorded: boolean }
  /** Of each channel its samples, and what they add to each coarser level, one behind the other. */
  | { kind: 'samples'; store: number; counts: number[]; items: Float32Array }
  | { kind: 'comment'; store: number; comment: StoredAnnotation }
  | { kind: 'end block'; store: number }
  /** What is not in its file yet. It may wait for a commit of the page, which takes it along. */
  | { kind: 'write samples'; store: number };

export type FromFiles =
  | { kind: 'reply'; question: number; bytes: Uint8Array }
  | { kind: 'why not to begin'; question: number; refusal: string | undefined }
  | { kind: 'to page'; page: number; bytes: Uint8Array }
  | ({ kind: 'opened'; store: number } & StoredFile)
  | { kind: 'closed'; store: number }
  | { kind: 'moved'; store: number; path: string }
  /** Said beside the recording, in place of what is no longer so. */
  | { kind: 'warning'; store: number; message: string; takesBack: string | undefined }
  /** The run has to end. */
  | { kind: 'not written'; store: number; message: string }
  /** A file is about to be written, which takes as long as its drive wants. Nothing when it is. */
  | { kind: 'at'; file: string | undefined }
  /** So many messages have been carried out since the last time. */
  | { kind: 'taken'; messages: number }
  | { kind: 'log'; line: string };

/** What the thread gets to know as it begins. */
export interface FilesThreadData {
  facts: Facts;
  /** The former service does not answer: there is no use in waiting for its end. */
  replacesSilent: boolean;
  /** Files are numbered from here on. */
  firstNumber: number;
}
