import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import 'libs/observable-extensions/mobx-settings';
import { setHost } from 'shell/host/current-host';
import { createNodeHost } from 'shell/host/node-host';
import { afterAll } from 'vitest';

// Class decorators note their fields here; Node.js 20 and today's browsers do not define it yet.
(Symbol as { metadata?: symbol }).metadata ??= Symbol.for('Symbol.metadata');

// Every test file has a computer of its own, made when something first asks for it.
let folder: string | undefined;
setHost(() => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'varnel-test-'));
  return createNodeHost({ folder });
});

afterAll(() => {
  if (folder) fs.rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
});
