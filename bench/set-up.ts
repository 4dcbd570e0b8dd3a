import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setHost } from 'shell/host/current-host';
import { createNodeHost } from 'shell/host/node-host';

(Symbol as { metadata?: symbol }).metadata ??= Symbol.for('Symbol.metadata');

/** A computer of its own for each benchmark; the returned function removes it. */
export function setUp(): () => void {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'varnel-bench-'));
  setHost(createNodeHost({ folder }));
  return () => fs.rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
}
