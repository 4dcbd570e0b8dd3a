/** A run that ends within a train, and another one that goes on with its recording: together they give what the protocol shows. */
import fs from 'node:fs';
import { simulation } from 'engine/objects/devices/simulation';
import { AlertTypes, RecordMode } from 'engine/protocol/enums';
import { advanceUntilDone } from 'engine/testing/advance-until-done';
import { getDevices } from 'libs/varn-devices/devices';
import { getNotificationsStore, resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StimulatorProtocol } from './stimulator-protocol';
import { openStimulator, type TestStimulator } from './testing/protocols';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

let here: TestStimulator;
let protocol: StimulatorProtocol;
beforeEach(async () => {
  for (const method of ['warn', 'trace', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  // The store is shared between tests, and `messages` must show only what this test caused.
  resetNotificationsStore();
  here = await openStimulator();
  await here.model.uaCreateNewProtocol();
  protocol = here.model.mostRecentProtocol!;
  await protocol.uaTieOutput(here.outputs[0]!);
  await protocol.uaEnable();
  // One train is 20 pulses at 20 Hz, so it lasts 1 s, and with 10 ms each it gives 0.2 s in all.
  // The expected totals below rest on this.
  set({ amplitude: 1, frequency: 20, pulseWidth: 10, commonRepeats: 20 });
});
afterEach(async () => {
  // Sampling is stopped while the engine can still be advanced, before everything is disposed of.
  await stop();
  await here.dispose();
});

function set(values: Record<string, number>): void {
  for (const [name, value] of Object.entries(values)) {
    protocol.activeStage.activeWaveformSettings!.get(name)!.uaSetValue(value);
  }
}
/**
 * The engine's clock moves only when a test moves it, so work that needs time is awaited while the
 * clock is advanced.
 */
const untilDone = <T>(work: T) => advanceUntilDone(here.engine, work);
const stop = () => untilDone(here.recording.setSampling(false));
const start = (goesOn: boolean, mode = RecordMode.kRecord) => untilDone(here.recording.setSampling(true, mode, goesOn));
const pass = (seconds: number) => here.engine.clock.advance(seconds);

/** Seconds for which the first output gave something, in each block. */
function given(): number[] {
  const { blockLengths, datasetSys } = here.recording.dataset;
  return blockLengths.map((length, block) => {
    const ticks = Array.from({ length }, (_, tick) => datasetSys.getSignalValue(0, '4', block, tick));
    // Half of the amplitude of 1 tells a pulse from rest. Dividing by 1000 counts each sample as a
    // millisecond.
    return ticks.filter(value => value > 0.5).length / 1000;
  });
}
/**
 * Rounding to milliseconds removes the floating-point remainder of the sum, so that `toBe(0.2)`
 * can hold.
 */
const total = () =>
  Number(
    given()
      .reduce((sum, seconds) => sum + seconds, 0)
      .toFixed(3),
  );
const messages = () => getNotificationsStore().notifications.map(({ options }) => options.details);

test.each<[string, () => unknown]>([
  ['the computer slept', stop],
  [
    'the signals were looked at meanwhile',
    async () => {
      await stop();
      // The 0.3 s of monitoring must neither use up the train nor end it.
      await start(true, RecordMode.kMonitor);
      await pass(0.3);
      await stop();
    },
  ],
  [
    'the disk was full meanwhile',
    async () => {
      await stop();
      // 99 blocks of 1e6 bytes are 99 MB, just below the 100 MB that a recording needs, so the
      // next start is refused.
      const statfs = vi.spyOn(fs, 'statfsSync').mockReturnValue({ bavail: 99, bsize: 1e6 } as fs.StatsFs);
      await start(true);
      statfs.mockRestore();
      // The refusal is expected here and would otherwise show up in the empty list of messages
      // checked at the end.
      resetNotificationsStore();
    },
  ],
  ['samples were lost', () => simulation.alert('RSER-0002', AlertTypes.kUSBSampleBufferOverflow)],
])('a train goes on where it was cut off: %s', async (_why, interrupt) => {
  await start(false);
  for (let i = 0; i < 3; i++) {
    // Three runs of 0.23 s cover 0.69 s of the 1 s train, so each cut falls within it and the last
    // run has a rest to give.
    await pass(0.23);
    await interrupt();
    await here.engine.settle();
    await start(true);
  }
  await pass(2);
  // The total shows that no pulse is lost or repeated, and the check of each block that every run
  // took part.
  expect([total(), given().every(seconds => seconds > 0), messages()]).toEqual([0.2, true, []]);
  await stop();
  // A run that does not go on with the last one begins a whole new train, which adds another 0.2
  // s.
  await start(false);
  await pass(2);
  expect(total()).toBe(0.4);
});

test('where nobody knows how much of a train was given, its rest is left out, and the user is told', async () => {
  await start(false);
  await pass(0.23);
  simulation.killService();
  await here.engine.settle();
  here.engine.connection.hurry();
  await here.engine.settle();
  await untilDone(getDevices().searchForDevices());
  await start(true);
  await pass(2);
  // At most five pulses of 10 ms begin within 0.23 s, about 0.05 s, so a total below 0.1 shows
  // that the rest did not follow.
  expect([total() < 0.1, protocol.isStimulating]).toEqual([true, false]);
  expect(messages()).toContainEqual(expect.stringMatching(/^The stimulus of output 1 of .* was cut off/));
});

test('a run that is refused while the stimuli are prepared is told of once, with its reason, and its stimuli begin with the next one', async () => {
  const statfs = vi.spyOn(fs, 'statfsSync').mockReturnValue({ bavail: 99, bsize: 1e6 } as fs.StatsFs);
  // Both new runs and one that goes on are refused, yet the three together leave a single message.
  for (const goesOn of [false, false, true]) await start(goesOn);
  expect(messages()).toEqual([expect.stringContaining('less than 100 MB left')]);
  statfs.mockRestore();
  await start(false);
  await pass(2);
  expect(total()).toBe(0.2);
});
