import { simulation } from 'engine/objects/devices/simulation';
import { RecordMode } from 'engine/protocol/enums';
import { startEngine } from 'engine/testing/start-engine';
import { findDevices, openTestRecording } from 'engine/testing/test-recording';
import { expect, test } from 'vitest';

/** 13, then blocks of 1, 6 …, 2, then 12 and 14; a start that fails early gives 14 alone. Anything of devices in between. */
const kRuns = /^(?:13 (?:1 (?:6 )?2 )*12 14 |14 )*$/;

test('whatever is done in whatever order, the events keep theirs and every request is answered', async () => {
  const engine = startEngine();
  await findDevices(engine);
  let seed = 1;
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };

  for (let round = 0; round < 40; round++) {
    const run = await openTestRecording(engine, ['Q4-0001', 'T4-0001']);
    let open = 0;
    const ask = (on: boolean) => {
      open++;
      void run.sample(on).then(() => open--);
    };
    const steps = [
      () => ask(true),
      () => ask(true),
      () => ask(false),
      () => run.devices.setRecordMode(RecordMode.kMonitor),
      () => run.devices.setRecordMode(RecordMode.kRecord),
      () => simulation.startNewBlock(run.id),
      () => simulation.unplug('T4-0001'),
      () => simulation.replug('T4-0001'),
      () => simulation.fail('Q4-0001', random(2) ? 'start' : undefined),
      () => run.devices.setAllChannelsSamplesPerSec(random(2) ? 100 : 1000),
    ];
    for (let step = 0; step < 25; step++) {
      steps[random(steps.length)]?.();
      // Sometimes nothing has time to settle before the next step.
      if (random(3) > 0) await engine.clock.advance(random(5) / 20);
    }
    ask(false);
    await engine.settle();

    const story = run.events.filter(event => ['1', '2', '6', '12', '13', '14'].includes(event));
    const merged = story.filter((event, place) => event !== '6' || story[place - 1] !== '6');
    expect(`${merged.join(' ')} `, `round ${round}`).toMatch(kRuns);
    expect(open).toBe(0);
    expect(run.devices.isSampling()).toBe(false);
    simulation.replug('T4-0001');
    simulation.fail('Q4-0001', undefined);
    run.close();
  }
  await engine.stop();
});
