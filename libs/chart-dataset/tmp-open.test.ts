/*
 * Profiles the opening of a dataset with 1000 short blocks of 16 signals each, and prints in which
 * functions the time goes. The samples of the profiler are summed twice: for the function that was
 * running, and for every function on the stack above it.
 */
import { Session } from 'node:inspector/promises';
import { startEngine } from 'engine/testing/start-engine';
import { recordBlock } from 'engine/testing/sample-into';
import { test } from 'vitest';
import { Dataset } from './dataset';
import { makeDatasetSys } from './testing/recorded-dataset';

test('open many blocks', async () => {
  const engine = startEngine();
  const sys = await makeDatasetSys(engine);
  const channels = Array.from({ length: 16 }, (_, i) => ({ value: (s: number) => s * i }));
  for (let b = 0; b < 1000; b++) await recordBlock(engine, sys, channels, 10);
  const session = new Session();
  session.connect();
  await session.post('Profiler.enable');
  // In microseconds, and it has to be set before the profiler starts.
  await session.post('Profiler.setSamplingInterval', { interval: 200 });
  // Cloned before the start, so that the profile shows the opening alone.
  const clone = sys.cloneSys(true)!;
  await session.post('Profiler.start');
  let t = performance.now();
  const d = Dataset.fromSys(clone);
  console.log('open', performance.now() - t);
  const { profile } = await session.post('Profiler.stop');
  const self = new Map<string, number>();
  const byId = new Map(profile.nodes.map(n => [n.id, n]));
  const parent = new Map<number, number>();
  // Nodes name only their children; this turns the links round, so that a stack can be walked up
  // to its root.
  for (const n of profile.nodes) for (const c of n.children ?? []) parent.set(c, n.id);
  const total = new Map<string, number>();
  profile.samples!.forEach((id, i) => {
    // From microseconds to milliseconds.
    const dt = profile.timeDeltas![i]! / 1000;
    const name = (n: any) => `${n.callFrame.functionName}@${n.callFrame.url.split('/').slice(-2).join('/')}:${n.callFrame.lineNumber}`;
    const node = byId.get(id)!;
    self.set(name(node), (self.get(name(node)) ?? 0) + dt);
    // Counts a recursive function once per sample: with f calling g calling f, 0.2 ms adds 0.2 to
    // the total of f, not 0.4.
    const seen = new Set<string>();
    for (let x: number | undefined = id; x !== undefined; x = parent.get(x)) {
      const nm = name(byId.get(x)!);
      if (!seen.has(nm)) { seen.add(nm); total.set(nm, (total.get(nm) ?? 0) + dt); }
    }
  });
  const top = (m: Map<string, number>, n: number) => [...m].sort((a, b) => b[1] - a[1]).slice(0, n).map(([k, v]) => `${v.toFixed(0)} ${k}`).join('\n');
  console.log('SELF\n' + top(self, 30));
  console.log('TOTAL\n' + top(total, 60));
  d.dispose();
  await engine.stop();
}, 200000);
