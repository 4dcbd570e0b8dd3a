/** A pulse that has begun is given with all its phases, whatever the user chooses meanwhile: half of it would leave a charge behind. */
import { simulation } from 'engine/objects/devices/simulation';
import { AlertTypes } from 'engine/protocol/enums';
import { makeRandom } from 'libs/varn-testing/make-random';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StimulatorProtocol } from './stimulator-protocol';
import { openProtocol, type TestStimulator } from './testing/protocols';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

let here: TestStimulator;
let protocol: StimulatorProtocol;
beforeEach(async () => {
  for (const method of ['warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  ({ here, protocol } = await openProtocol());
  await playPulses(protocol, 2, 20);
});
afterEach(() => here.dispose());

const set = ({ activeStage }: StimulatorProtocol, values: Record<string, number>) => {
  for (const [name, value] of Object.entries(values)) activeStage.activeWaveformSettings!.get(name)!.uaSetValue(value);
};
/** Of two phases, ten a second. */
async function playPulses(one: StimulatorProtocol, amplitude: number, pulseWidth: number): Promise<void> {
  await one.activeStage.uaSetWaveformCalculation('BiphasicPulse');
  set(one, { amplitude, pulseWidth, frequency: 10, commonRepeats: 1e9 });
}
const pass = (milliseconds: number) => here.engine.clock.advance(milliseconds / 1000);
async function sample(): Promise<void> {
  const started = here.recording.setSampling(true);
  await pass(0);
  await started;
}
function given(readback = '4'): number[] {
  const { blockLengths, datasetSys } = here.recording.dataset;
  return Array.from({ length: blockLengths[0]! }, (_, tick) =>
    Number(datasetSys.getSignalValue(0, readback, 0, tick).toFixed(2)),
  );
}
/** Levels with the milliseconds for which they lasted. */
const levels = (readback?: string) =>
  given(readback)
    .join()
    .replace(/(-?[\d.]+)(,\1(?![\d.]))*/g, run => `${run.split(',')[0]}V ${run.split(',').length}`);

async function addStage(amplitude: number, pulseWidth: number, one = protocol): Promise<void> {
  await one.uaCreateStage();
  await playPulses(one, amplitude, pulseWidth);
}
const refuse = () => {
  const { sys } = here.recording.deviceManager;
  const answer = (...[, , done]: Parameters<typeof sys.stimulatorAsyncAction>) => done('refused', false);
  vi.spyOn(sys, 'stimulatorAsyncAction').mockImplementationOnce(answer);
};

const kWhole = '2V 20,-2V 20';
test.each<[string, () => unknown, string]>([
  ['another waveform', () => protocol.activeStage.uaSetWaveformCalculation('Constant'), `${kWhole},2V 160`],
  ['another stage', () => protocol.uaSelectActiveStage(1), `${kWhole},1V 5,-1V 5,0V 90,1V 5,-1V 5,0V 50`],
  ['a new beginning', () => protocol.restartStimulus(), `${kWhole},${kWhole},0V 60,${kWhole},0V 20`],
  [
    'a waveform that is refused',
    () => {
      refuse();
      return protocol.activeStage.uaSetWaveformCalculation('Constant');
    },
    `${kWhole},0V 160`,
  ],
  ['a waveform for other outputs', () => protocol.activeStage.selectWaveform('IsolatedPulse'), `${kWhole},0V 160`],
])('%s waits for the end of the pulse', async (_what, choose, expected) => {
  await addStage(1, 5);
  await protocol.uaSelectActiveStage(0);
  await sample();
  await pass(10);
  await choose();
  await pass(190);
  expect(levels()).toBe(expected);
});

test.each<[string, () => unknown]>([
  ['a stop', () => protocol.stopStimulus()],
  ['a stop of all', () => here.model.devices.stopStimulus()],
  ['a mute', () => protocol.muteStimulus(true)],
  ['an amplitude of 0', () => set(protocol, { amplitude: 0 })],
  ['the end of its protocol', () => protocol.uaDisable()],
  ['a shutdown', () => simulation.alert('RSER-0002', AlertTypes.kDeviceShutdown, 0)],
])('%s counts at once, also while a pulse is being finished for another waveform', async (_what, stop) => {
  await sample();
  await pass(10);
  await protocol.activeStage.uaSetWaveformCalculation('Constant');
  await pass(5);
  await stop();
  await pass(85);
  expect(levels()).toMatch(/^2V 1\d,0V \d+$/);
});

test.each([
  ['the pulse that was muted', () => {}, `0V 90,${kWhole},0V 10`],
  ['one that was being finished', () => protocol.activeStage.uaSetWaveformCalculation('Constant'), '0V 30,2V 110'],
])('nothing is heard any more of %s', async (_what, choose, expected) => {
  await sample();
  await pass(5);
  await choose();
  await pass(5);
  protocol.muteStimulus(true);
  await pass(10);
  protocol.muteStimulus(false);
  await pass(130);
  expect(levels()).toBe(`2V 10,${expected}`);
});

test('of many waves the one that has begun is given to its end', async () => {
  await protocol.activeStage.uaSetWaveformCalculation('Sine');
  set(protocol, { amplitude: 4, frequency: 50, commonRepeats: 1e6 });
  await sample();
  await pass(13);
  set(protocol, { amplitude: 1 });
  await pass(20);
  await protocol.activeStage.uaSetWaveformCalculation('Constant');
  await pass(17);
  const volts = given();
  expect([volts[15], volts[25], volts[35], volts[39], volts[40]]).toEqual([-4, 1, -1, -0.31, 1]);
});

test('what was given until an output shut down is in the recording', async () => {
  await sample();
  await pass(10);
  simulation.alert('RSER-0002', AlertTypes.kDeviceShutdown, 0);
  await pass(90);
  expect(levels()).toBe('2V 10,0V 90');
});

test('what has not begun is not given any more', async () => {
  await addStage(1, 5);
  await protocol.activeStage.uaSetWaveformCalculation('Constant');
  set(protocol, { delay: 0.05, duration: 0.1 });
  await sample();
  await pass(10);
  await protocol.uaSelectActiveStage(0);
  await pass(90);
  expect(levels()).toBe(`0V 10,${kWhole},0V 50`);
});

test('stages that are chosen together begin together', async () => {
  await here.model.uaCreateNewProtocol();
  const other = here.model.mostRecentProtocol!;
  await other.uaTieOutput(here.outputs[1]!);
  await playPulses(other, 3, 5);
  await other.uaEnable();
  for (const one of [protocol, other]) {
    await addStage(1, 5, one);
    await one.uaSelectActiveStage(0);
  }
  await sample();
  await pass(10);
  await here.model.uaSelectStageOnEnabledProtocols(protocol.stages[1]!.name);
  await pass(90);
  expect([levels(), levels('6')]).toEqual([`${kWhole},1V 5,-1V 5,0V 50`, '3V 5,-3V 5,0V 30,1V 5,-1V 5,0V 50']);
});

test.each([1, 2, 3])('whatever is chosen, no charge is left (order %d)', async seed => {
  const { below, pick } = makeRandom(seed);
  await addStage(1, 5);
  await addStage(4, 12);
  await sample();
  const choices: (() => unknown)[] = [
    () => protocol.uaSelectActiveStage(below(3)),
    () => here.model.uaSelectStageOnEnabledProtocols(pick(protocol.stages).name),
    () => protocol.applyWaveform(),
    () => protocol.restartStimulus(),
    () => set(protocol, { amplitude: pick([1, 2, 5]) }),
    () => set(protocol, { pulseWidth: pick([3, 8, 21]) }),
    () => set(protocol, { delay: pick([0, 0.01]) }),
    () => here.history.undo(),
    () => here.history.redo(),
  ];
  for (let i = 0; i < 150; i++) {
    const chosen = pick(choices)();
    // Some begin while the one before is still on its way.
    if (below(3) > 0) await chosen;
    await pass(below(60));
  }
  let charge = 0;
  const left = given().flatMap((level, tick) => {
    charge += level;
    return level === 0 && Math.abs(charge) > 0.1 ? tick : [];
  });
  expect([protocol.isStimulating, left]).toEqual([true, []]);
});
