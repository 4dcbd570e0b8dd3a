/*
 * Times four steps on a recording of 1000 blocks with 16 signals: cloning, opening, refreshing the
 * block channels and disposing. Five rounds, each on a new clone, show how far the times vary.
 */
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
  const out: string[] = [];
  for (let i = 0; i < 5; i++) {
    const t: number[] = [performance.now()];
    const lap = () => t.push(performance.now());
    const clone = sys.cloneSys(true)!; lap();
    const d = Dataset.fromSys(clone); lap();
    d.refreshBlockChannels(d.signals.ids); lap();
    d.dispose(); lap();
    // `slice(1)` shifts the places by one, so `t[k]` is the time before `x`: 0, 5, 12 prints "5
    // 7".
    out.push(t.slice(1).map((x, k) => (x - t[k]!).toFixed(0)).join(' '));
  }
  console.log('clone open refresh dispose\n' + out.join('\n'));
  await engine.stop();
}, 200000);
