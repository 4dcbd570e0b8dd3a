import { spawn } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { ProjectSys, type RecoveryResult } from 'engine/objects/zorbel';
import { build } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import { aliases } from '../../aliases';
import { startEngine } from './start-engine';

const kKills = 12;

/** Runs the program until a while after it has said a word, kills it, and answers what it had said by then. */
async function runAndKill(program: string, args: string[], word: string, milliseconds: number): Promise<string[]> {
  const child = spawn(process.execPath, [program, ...args], { stdio: ['ignore', 'pipe', 'inherit'] });
  let said = '';
  const closed = new Promise(done => child.on('close', done));
  await new Promise<void>(started => {
    child.stdout.on('data', text => {
      said += text;
      if (said.includes(word)) started();
    });
    child.on('close', started);
  });
  setTimeout(() => child.kill('SIGKILL'), milliseconds);
  await closed;
  return said.split('\n');
}

test('killed at any moment, a recording opens again with everything that was safe', async () => {
  const outDir = path.resolve('dist', `killed-${process.pid}`);
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'killed-'));
  onTestFinished(() => {
    fs.rmSync(outDir, { recursive: true, force: true });
    fs.rmSync(folder, { recursive: true, force: true });
  });
  const input = path.resolve('engine/testing/killed-recorder.ts');
  await build({
    configFile: false,
    logLevel: 'error',
    resolve: { alias: aliases },
    oxc: { target: 'es2022' },
    build: {
      ssr: true,
      outDir,
      target: 'es2022',
      rolldownOptions: { input, output: { entryFileNames: 'recorder.js' } },
    },
  });

  let id = '';
  const blocks: number[] = [];
  for (let kill = 0; kill < kKills; kill++) {
    const args = id ? [folder, id] : [folder];
    // Half of them once some samples are safe, however slow the machine is.
    const word = kill % 2 === 0 ? 'recording' : 'samples';
    const said = await runAndKill(path.join(outDir, 'recorder.js'), args, word, Math.random() * 150);
    const last = (what: string) => said.findLast(line => line.startsWith(what))?.slice(what.length + 1) ?? '';
    id ||= last('recording');
    // Each run records one more block; the number stands for what it said was safe.
    if (last('samples')) blocks.push(Number(last('samples')));

    const engine = startEngine({ folder });
    const project = new ProjectSys(folder);
    const recovered = await new Promise<RecoveryResult | undefined>(done =>
      project.recoverDataIfNeeded(path.join(folder, 'Recordings'), folder, (_, found) => done(found)),
    );
    expect(recovered).toEqual({ dataErrors: [] });
    const files = fs.readdirSync(path.join(folder, 'Recordings'));
    // One that had not begun to count lies there until the next commit.
    const strange = files.filter(name => name.endsWith('-journal.old'));
    expect(strange, 'each journal was known as that of its file').toEqual([]);
    if (!fs.existsSync(path.join(folder, id))) {
      expect([last('commit'), last('samples'), blocks], 'only a recording without anything goes').toEqual(['', '', []]);
      id = '';
      await engine.stop();
      continue;
    }
    const { recording, rootStorage } = project.openRecordingSync(id);
    const dataset = recording?.getDatasetSys();
    if (!dataset || !rootStorage) throw new Error(`kill ${kill}: the recording does not open`);

    const lines = (rootStorage.openStream('incremental').readFileSync('utf8') as string).split('\n').slice(0, -1);
    expect(lines.map(Number)).toEqual(lines.map((_, i) => i + 1));
    expect(lines.length).toBeGreaterThanOrEqual(Number(last('commit')));
    const snapshot = rootStorage.openStream('snapshot').readFileSync('utf8');
    expect(snapshot).toBe(lines.length < 3 ? '' : dataset.getChannelName('0'));

    // A block may have begun without a sample being safe.
    const lengths = Array.from({ length: dataset.numberOfBlocksSys }, (_, block) => dataset.getBlockLengthTicks(block));
    const full = lengths.filter(length => length > 0);
    expect(full.length).toBeGreaterThanOrEqual(blocks.length);
    lengths.forEach((length, block) => {
      if (length === 0) return;
      for (const tick of [0, Math.floor(length / 2), length - 1]) {
        expect(dataset.getSignalValue(0, '0', block, tick)).toBe(tick);
      }
    });
    expect(lengths.at(-1) ?? 0).toBeGreaterThanOrEqual(last('samples') ? Number(last('samples')) : 0);
    await engine.stop();
  }
  expect(blocks.length).toBeGreaterThanOrEqual(kKills / 2);
});
