/** The records in which a page's calls of `Host` travel. */
import type { Host } from './host';
import type { WithText } from './long-text';
import type { SentError } from './sent-error';

export type CallName = Exclude<keyof Host, 'facts'>;

export interface NowQuestion {
  call: CallName;
  args: WithText;
}

export type NowAnswer = { result: WithText } | { error: SentError };

/** `isLong`: the call reports progress and can be cancelled. */
export type HostQuestion = { id: number; call: CallName; args: WithText; isLong?: boolean } | { cancel: number };

/** `result` holds one value. A long text may lie at an `address` of the local server instead, for one request. */
export type HostAnswer =
  | { id: number; result: WithText }
  | { id: number; address: string }
  | { id: number; error: SentError }
  | { id: number; progress: [share: number, entries: number, entriesBegun: number] };

export const nowCallNames = [
  'exists',
  'status',
  'list',
  'readText',
  'writeText',
  'addToLog',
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
  'readPlugins',
  'compilePlugin',
  'offerScript',
] as const satisfies CallName[];

export type NowCallName = (typeof nowCallNames)[number];
export type LaterCallName = (typeof laterCallNames)[number];

/** Nothing at the end is left out: JSON would make `null` of it, and no default would take its place. */
export function trimArguments(args: readonly unknown[]): unknown[] {
  let length = args.length;
  while (length > 0 && args[length - 1] === undefined) length--;
  return args.slice(0, length);
}
