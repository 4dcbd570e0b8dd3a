import { createHash } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { getHost } from 'shell/host/current-host';

/** Whether a file is one of those shipped with the program: 0 yes, 2 no, 1 it cannot be read. */
export function checkFile(file: string): 0 | 1 | 2 {
  try {
    return shippedDigests(path.join(getHost().facts.program, 'plugins')).has(digestOf(file)) ? 0 : 2;
  } catch {
    return 1;
  }
}

function shippedDigests(folder: string): Set<string> {
  if (!fs.existsSync(folder)) return new Set();
  const entries = fs.readdirSync(folder, { recursive: true, withFileTypes: true });
  return new Set(
    entries.filter(entry => entry.isFile()).map(entry => digestOf(path.join(entry.parentPath, entry.name))),
  );
}

function digestOf(file: string): string {
  return createHash('sha256').update(fs.readFileSync(file)).digest('hex');
}
