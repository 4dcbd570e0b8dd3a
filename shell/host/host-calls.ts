/** The records in which a page's calls of `Host` travel. */
import type { Host } from './host';
import type { SentError } from './sent-error';

export type CallName = Exclude<keyof Host, 'facts'>;

/** `isLong`: the call reports progress and can be cancelled. */
export type HostQuestion = { id: number; call: CallName; args: unknown[]; isLong?: boolean } | { cancel: number };

export type HostAnswer =
  | { id: number; result?: unknown; error?: SentError }
  | { id: number; progress: [share: number, entries: number, entriesBegun: number] };

export const nowCallNames = [
  'exists',
  'status',
  'list',
  'readText',
  'writeText',
  'flush',
  'makeFolder',
  'rename',
  'remove',
  'copyFolder',
  'driveType',
] as const satisfies CallName[];

export const laterCallNames = [
  'loadText',
  'saveText',
  'copyFile',
  'moveFolder',
  'removeFolder',
  'measure',
  'freeSpace',
  'isZip',
  'writeZip',
  'readZip',
  'trash',
  'browse',
  'places',
  'reveal',
  'openOutside',
  'holdAwake',
  'compilePlugin',
  'offerScript',
] as const satisfies CallName[];

export type NowCallName = (typeof nowCallNames)[number];
export type LaterCallName = (typeof laterCallNames)[number];

/** JSON makes `null` of what is left out at the end, and no default would take its place. */
export function trimArguments(args: readonly unknown[]): unknown[] {
  let length = args.length;
  while (length > 0 && args[length - 1] === undefined) length--;
  return args.slice(0, length);
}
