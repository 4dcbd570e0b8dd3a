import fs from 'node:fs';
import path from 'node:path';
import type { Path } from 'shell/host/host';

export interface PageFile {
  type: string;
  read(): Buffer;
  /** Its name changes with its content, so a browser need not ask again. */
  lasting: boolean;
}

const types: Partial<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
};

/** The built pages by address. Files are listed once, so no address can lead to any other file. */
export function listPageFiles(folder: Path): Map<string, PageFile> {
  const files = new Map<string, PageFile>();
  for (const entry of fs.readdirSync(folder, { withFileTypes: true, recursive: true })) {
    if (!entry.isFile()) continue;
    const file = path.join(entry.parentPath ?? entry.path, entry.name);
    const address = `/${path.relative(folder, file).split(path.sep).join('/')}`;
    let content: Buffer | undefined;
    files.set(address, {
      type: types[path.extname(file)] ?? 'application/octet-stream',
      read: () => {
        content ??= fs.readFileSync(file);
        return content;
      },
      lasting: address.startsWith('/assets/'),
    });
  }
  return files;
}
