import { getPath } from 'libs/file-utility/path';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';

/** Names a plug-in and says where its code is. */
export interface PluginDescriptor {
  readonly name: string;
  /** The path that it was made from; a plain name for what services offer themselves. */
  readonly relPath: string;
  readonly absolutePath: Path;
}

export function makePluginDescriptor(relPath: string): PluginDescriptor {
  const { basename, extname, resolve } = getPath();
  return {
    name: basename(relPath, extname(relPath)),
    relPath,
    absolutePath: resolve(getHost().facts.program, relPath),
  };
}
