import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import 'libs/observable-extensions/mobx-settings';
import { setHost } from 'shell/host/current-host';
import { createNodeHost } from 'shell/host/node-host';
import { afterAll, vi } from 'vitest';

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

// A busy machine must not fail a test that only waits: whoever gives no time of its own waits for half a minute.
const patience = 30_000;
const { waitFor, waitUntil } = vi;
const patient = (options: Parameters<typeof waitFor>[1]) =>
  typeof options === 'number' ? options : { timeout: patience, ...options };
vi.waitFor = (check, options) => waitFor(check, patient(options));
vi.waitUntil = (check, options) => waitUntil(check, patient(options));
if (typeof document !== 'undefined') {
  const { configure } = await import('@testing-library/react');
  configure({ asyncUtilTimeout: patience });
}
