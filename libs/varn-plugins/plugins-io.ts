import { sha1 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { readFolderRecursive } from 'libs/file-utility/file-utility';
import { getPath } from 'libs/file-utility/path';
import { getHost } from 'shell/host/current-host';
import type { Path, PluginFile } from 'shell/host/host';

/**
 * The files of plug-ins. Folders and files are read once and then kept, so that what was checked is what is compiled and
 * run, whatever happens on the disk meanwhile: use a new object to see what has changed.
 */
export class PluginsIO {
  private readonly texts: Map<Path, string>;
  private readonly digests = new Map<Path, string>();
  private readonly folders = new Map<Path, string[]>();

  constructor(private readonly plugins: readonly PluginFile[] = []) {
    this.texts = new Map(plugins.map(({ file, text }) => [file, text]));
  }

  /** With all plug-ins that there are: going through them takes no further question, which counts while the program starts. */
  static async readAll(): Promise<PluginsIO> {
    return new PluginsIO(await getHost().readPlugins());
  }
  get pluginFiles(): Path[] {
    return this.plugins.map(({ file }) => file);
  }

  readFileSync(file: Path): string {
    const text = this.texts.get(file) ?? getHost().readText(file);
    this.texts.set(file, text);
    return text;
  }
  writeFileSync(file: Path, text: string): void {
    getHost().writeText(file, text);
    this.texts.set(file, text);
    this.digests.delete(file);
  }
  /** Its SHA-1, whatever the name says. */
  fileMd5(text: string): string {
    return bytesToHex(sha1(utf8ToBytes(text)));
  }
  digestOf(file: Path): string {
    const digest = this.digests.get(file) ?? this.fileMd5(this.readFileSync(file));
    this.digests.set(file, digest);
    return digest;
  }
  /** Relative to the folder. */
  readFolderRecursive(folder: Path): string[] {
    const inside = folder + getPath().sep;
    const known = this.pluginFiles.filter(file => file.startsWith(inside)).map(file => file.slice(inside.length));
    const files = this.folders.get(folder) ?? (known.length > 0 ? known : readFolderRecursive(folder));
    this.folders.set(folder, files);
    return files;
  }
}
