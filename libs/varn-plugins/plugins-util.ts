import { getPath } from 'libs/file-utility/path';

/** Names a plug-in and says where its code is. */
export interface PluginDescriptor {
  readonly name: string;
  /** The path that it was made from. */
  readonly relPath: string;
  /** The code itself, in place of a file. */
  readonly content?: string;
}

export function makePluginDescriptor(relPath: string, content?: string): PluginDescriptor {
  const { basename, extname } = getPath();
  return { name: basename(relPath, extname(relPath)), relPath, content };
}
