/** Answers a page's first questions from the files that it brought along, as long as it has changed nothing. */
import type { FirstFiles } from './first-files';
import type { CallName } from './host-calls';

const readingCalls: readonly CallName[] = [
  ...(['exists', 'status', 'list', 'readText', 'driveType', 'addToLog'] as const),
  ...([
    'loadText',
    'measure',
    'freeSpace',
    'isZip',
    'browse',
    'places',
    'holdAwake',
    'offerScript',
    'readPlugins',
  ] as const),
];
/** Milliseconds. Who asks later than at the start wants to know how things are now. */
const patience = 5000;

export class FirstLooks {
  private readonly until = performance.now() + patience;

  constructor(private files: FirstFiles | undefined) {}

  /** Nothing when the page must ask. */
  answer(call: CallName, args: readonly unknown[]): { result: unknown } | undefined {
    if (!this.files) return undefined;
    if (!readingCalls.includes(call) || performance.now() > this.until) {
      this.files = undefined;
      return undefined;
    }
    const [file, links] = args as string[];
    if (typeof file !== 'string' || links !== undefined) return undefined;
    const entry = this.files.entries[file];
    const folder = file.slice(0, Math.max(file.lastIndexOf('/'), file.lastIndexOf('\\')));
    if (!entry && !this.files.folders.includes(folder)) return undefined;
    if (call === 'exists') return { result: entry !== undefined };
    if (call === 'status') return { result: entry?.status };
    const isRead = call === 'readText' || call === 'loadText';
    return isRead && entry?.text !== undefined ? { result: entry.text } : undefined;
  }
}
