import path from 'node:path';
import { fileURLToPath } from 'node:url';

/** A dollar sign in it would stand for a part of the import. */
const root = path.dirname(fileURLToPath(import.meta.url)).replaceAll('$', '$$$$');

/** The folders whose modules are imported by name ("libs/utility/maybe"). tsconfig.json lists the same ones. */
const folders = ['app', 'engine', 'shell', 'libs', 'services', 'modules', 'plugins'];

export const aliases = [{ find: new RegExp(`^(${folders.join('|')})/`), replacement: `${root}/$1/` }];
