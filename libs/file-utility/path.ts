/** Path texts by the rules of a system, in pages as in Node.js. The rules know nothing of the disk. */
import './keep-process'; // before the path library

import posix from 'path-unified/posix';
import win32 from 'path-unified/win32';
import { getHost } from 'shell/host/current-host';
import type { Facts } from 'shell/host/host';
import { restoreProcess } from './keep-process';

restoreProcess();

export type PathRules = Pick<
  typeof win32,
  'basename' | 'dirname' | 'extname' | 'isAbsolute' | 'join' | 'normalize' | 'relative' | 'resolve'
> & { readonly sep: string };

export const pathRulesOf = (system: Facts['system']): PathRules => (system === 'win32' ? win32 : posix);

/** The rules of this computer. Give absolute paths to `relative` and `resolve`: a page has no current folder. */
export const getPath = (): PathRules => pathRulesOf(getHost().facts.system);
