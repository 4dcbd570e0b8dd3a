/**
 * The computer as Node.js reaches it: for the main process, the engine service and tests. With a `folder`, what would
 * reach the user's desktop is noted in `noted` instead of being carried out, and facts that are not given describe a
 * computer whose user, documents and data all lie in that folder.
 */
import fs from 'node:fs';
import { desktopCalls } from './desktop';
import { filesLater } from './files-later';
import { filesNow } from './files-now';
import type { Facts, Host, Path } from './host';
import { type DesktopCall, noteDesktop } from './noted-desktop';
import { type OfferedScript, pluginCalls } from './plugin-scripts';
import { protectedFolders } from './refusals';
import { factsIn } from './test-facts';

export interface NodeHost extends Host {
  /** What was asked of the desktop, oldest first. */
  readonly noted: DesktopCall[];
  /** Plug-in scripts that the local server may answer, by address. */
  readonly offered: ReadonlyMap<string, OfferedScript>;
}

export type NodeHostOptions = { folder: Path; facts?: Partial<Facts> } | { folder?: undefined; facts: Facts };

export function createNodeHost(options: NodeHostOptions): NodeHost {
  const facts: Facts = options.folder === undefined ? options.facts : { ...factsIn(options.folder), ...options.facts };
  if (options.folder !== undefined) fs.mkdirSync(facts.documents, { recursive: true });
  const kept = protectedFolders(facts);
  const noted: DesktopCall[] = [];
  const offered = new Map<string, OfferedScript>();
  return {
    facts,
    noted,
    offered,
    ...filesNow(kept),
    ...filesLater(facts, kept),
    ...(options.folder === undefined ? desktopCalls(facts, kept) : noteDesktop(options.folder, kept, noted)),
    ...pluginCalls(facts, offered),
  };
}
