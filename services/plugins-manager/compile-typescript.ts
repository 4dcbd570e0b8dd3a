/**
 * Compiles plug-ins that are written in TypeScript, each only when its sources have changed: the outcome bears the hash of
 * what it was made from, also when that is a list of messages.
 */
import { deleteFolderRecursive } from 'libs/file-utility/file-utility';
import { getPath } from 'libs/file-utility/path';
import { rememberedTrial } from 'libs/varn-plugins/plugin-integrity';
import {
  copyTypescriptPluginToStaging,
  deleteTypescriptPluginToStaging,
  findCompiledPluginEntryPoint,
  getCompiledPluginPath,
  pluginFiles,
} from 'libs/varn-plugins/plugin-storage';
import { makePluginError, type PluginError } from 'libs/varn-plugins/plugins-error';
import { PluginsIO } from 'libs/varn-plugins/plugins-io';
import { makePluginDescriptor, type PluginDescriptor } from 'libs/varn-plugins/plugins-util';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';

/** Stands in files: never change it. */
export const kHashHeader = '// Compiled from ';
const kMessagesFile = 'messages.txt';

export interface CompileResult {
  readonly errors: readonly PluginError[];
  readonly entryPoint?: Path;
  /** The compiled files as they were checked. */
  readonly compiled?: PluginsIO;
}

interface CompileCheck {
  readonly needsCompilation: boolean;
  readonly existingEntryPoint: string;
  readonly sourceHash: string;
  /** What the compiler said about these very sources. */
  readonly messages: readonly string[];
}

export async function compileTypescript(
  descriptor: PluginDescriptor,
  { cleanupStaging = true } = {},
  io = new PluginsIO(),
): Promise<CompileResult> {
  const toErrors = (messages: readonly string[]) =>
    messages.map(message => makePluginError(descriptor, 'invalid or incomplete feature', message));
  let staged: Path;
  let check: CompileCheck;
  try {
    check = pluginNeedsCompilation(descriptor, io);
    if (!check.needsCompilation) {
      if (check.existingEntryPoint) bringTables(descriptor, io);
      return { errors: toErrors(check.messages), entryPoint: check.existingEntryPoint, compiled: io };
    }
    console.log(`Change to plugin '${descriptor.name}' detected, recompiling.`);
    if (cleanupStaging) deleteTypescriptPluginToStaging(descriptor);
    staged = copyTypescriptPluginToStaging(descriptor, io);
  } catch (error) {
    console.warn(error);
    return { errors: [makePluginError(descriptor, 'file system error', 'Unable to copy plugin for compilation')] };
  }

  const output = getCompiledPluginPath(descriptor);
  deleteFolderRecursive(output);
  const said = await getHost()
    .compilePlugin(staged, output)
    .finally(() => cleanupStaging && deleteTypescriptPluginToStaging(descriptor));
  const messages = said.split(/\r?\n/).filter(line => line);
  if (messages.length > 0) {
    io.writeFileSync(getPath().join(output, kMessagesFile), [kHashHeader + check.sourceHash, ...messages].join('\n'));
    return { errors: toErrors(messages) };
  }
  const entryPoint = findCompiledPluginEntryPoint(descriptor);
  if (!entryPoint) throw new Error('Unable to find compiled plugin entry point');
  // Not with the files as they were read before.
  const compiled = new PluginsIO();
  writeFileHash(compiled, entryPoint, check.sourceHash);
  return { errors: [], entryPoint, compiled };
}

/** The compiler has copied them, but they may have changed since, which is no reason to compile. */
function bringTables(descriptor: PluginDescriptor, io: PluginsIO): void {
  const { dirname, join } = getPath();
  const compiled = getCompiledPluginPath(descriptor);
  for (const file of pluginFiles(descriptor, ['.json'], io)) {
    const copy = join(compiled, file);
    const text = io.readFileSync(join(dirname(descriptor.absolutePath), file));
    if (getHost().exists(copy) && io.readFileSync(copy) !== text) io.writeFileSync(copy, text);
  }
}

/** A compiled plug-in that is not as it was when it was first run is made anew. */
export function pluginNeedsCompilation(descriptor: PluginDescriptor, io: PluginsIO): CompileCheck {
  const { dirname, join } = getPath();
  const digests = pluginFiles(descriptor, ['.ts'], io).map(file =>
    io.digestOf(join(dirname(descriptor.absolutePath), file)),
  );
  const sourceHash = io.fileMd5(digests.join());
  const result = { needsCompilation: false, existingEntryPoint: '', sourceHash, messages: [] };

  const entryPoint = findCompiledPluginEntryPoint(descriptor);
  if (entryPoint && readCompiledHash(io, entryPoint) === sourceHash) {
    const isAsItWas = rememberedTrial(makePluginDescriptor(entryPoint), io) !== undefined;
    if (isAsItWas) return { ...result, existingEntryPoint: entryPoint };
  }
  const messagesFile = join(getCompiledPluginPath(descriptor), kMessagesFile);
  if (!entryPoint && getHost().exists(messagesFile)) {
    const { hash, remainingContent } = extractCompiledHash(io.readFileSync(messagesFile));
    if (hash === sourceHash) return { ...result, messages: remainingContent.split('\n') };
  }
  return { ...result, needsCompilation: true };
}

export function extractCompiledHash(text: string): { hash?: string; remainingContent: string } {
  const end = text.indexOf('\n');
  const firstLine = text.slice(0, Math.max(end, 0));
  const hash = firstLine.startsWith(kHashHeader) ? firstLine.slice(kHashHeader.length) : undefined;
  return hash ? { hash, remainingContent: text.slice(end + 1) } : { remainingContent: text };
}

export const readCompiledHash = (io: PluginsIO, file: Path): string | undefined =>
  extractCompiledHash(io.readFileSync(file)).hash;

/** In place of the one that the file has. */
export function writeFileHash(io: PluginsIO, file: Path, sourceHash: string): void {
  const { remainingContent } = extractCompiledHash(io.readFileSync(file));
  io.writeFileSync(file, `${kHashHeader}${sourceHash}\n${remainingContent}`);
}
