/*
 * Plays six awkward moments of sampling against simulated units and prints the notifications and
 * states that come of them. Each test gets a fresh engine, searched hardware and an empty
 * notifications store, while the shell is shared by all of them. Simulated time moves when a test
 * advances engine.clock, so work that may need it goes through `during`, which moves the clock
 * while it waits.
 */
import { AlertTypes, TMessageFlags, TMessageSeverity } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import { getNotificationsStore, resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { simulation } from 'libs/zorbel/index';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findHardware, newRecording, openTestShell } from './testing/new-recording';

// Vitest lifts this call above the imports, so the factory cannot use variables of this module.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
const shell = openTestShell();
let engine: TestEngine;
let hardware: DevicesImpl;
beforeEach(async () => {
  // Silences console.trace alone; the results are printed with console.log.
  for (const method of ['trace'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  resetNotificationsStore();
  shell.awake.clear();
  engine = startEngine();
  hardware = await findHardware(engine);
});
afterEach(async () => {
  await engine.stop();
});
/**
 * Moves the clock by 0.1 at a time until the work settles, for at most `most` steps: 100 steps
 * make 10 units of time, then the answer is 'hung'. The work is not cancelled by that. A rejection
 * within the limit reaches the caller.
 */
async function during<T>(work: Promise<T>, most = 100): Promise<T | 'hung'> {
  let isOver = false;
  // finally runs on success and on failure alike, so failed work ends the loop too.
  const over = work.finally(() => {
    isOver = true;
  });
  for (let i = 0; !isOver && i < most; i++) await engine.clock.advance(0.1);
  return isOver ? over : 'hung';
}
/**
 * Reads the store at the moment of the call, so each print shows the notifications as they stand
 * then.
 */
const notes = () =>
  getNotificationsStore().notifications.map(({ options }) => [
    options.metadata,
    options.title,
    options.details,
    options.severity,
  ]);

test('E1 a warning dismissed while a start waits', async () => {
  const recording = await newRecording(engine, hardware);
  const { sessionRecording: session } = recording;
  simulation.suspendNextStart('Q8-0001', 'Is the animal ready?');
  // The answer is ignored: should the suspended start outlast the limit, `during` gives 'hung' and
  // the test goes on with the start still waiting.
  await during(recording.setSampling(true));
  await engine.clock.advance(1);
  simulation.alert('Q8-0001', AlertTypes.kMainsLost);
  simulation.deviceMessage('Q8-0001', {
    flags: TMessageFlags.kMessageDeviceError,
    severity: TMessageSeverity.kMessageWarn,
    message: 'warm',
  });
  await engine.clock.advance(1);
  console.log(
    'E1',
    notes(),
    session.confirmOptions.map(o => o.text),
  );
  // Without an option of this text nothing is pressed, and the test goes on.
  session.confirmOptions.find(o => o.text === 'Dismiss')?.onConfirm();
  await engine.clock.advance(1);
  console.log('E1 after', notes(), session.samplingState, recording.isSampling, recording.idle);
  console.log(await during(recording.setSampling(false)), session.samplingState);
  await during(recording.dispose());
});
test('E2 scan while a start waits', async () => {
  const recording = await newRecording(engine, hardware);
  const { sessionRecording: session } = recording;
  simulation.suspendNextStart('Q8-0001', 'Is the animal ready?');
  await during(recording.setSampling(true));
  await engine.clock.advance(1);
  recording.reconnectToDevice(true);
  await during(recording.completeEffects());
  console.log('E2', notes(), session.samplingState);
  // Kept as a promise, so that the clock can move on by 0.5 while the search runs; it is awaited
  // after that.
  const s = hardware.searchForDevices();
  await engine.clock.advance(0.5);
  await s;
  await during(recording.completeEffects());
  console.log('E2 after search', notes(), session.samplingState);
  await during(recording.dispose());
});
test('E3 two recordings, same device error', async () => {
  const a = await newRecording(engine, hardware);
  // Passing `a` along keeps it in the project, which newRecording sets up anew for each recording.
  const b = await newRecording(engine, hardware, [a]);
  console.log(
    'E3',
    a.deviceManager.deviceProxies.map(p => p.physicalDevice?.info.serial),
    b.deviceManager.deviceProxies.map(p => p.physicalDevice?.info.serial),
  );
  simulation.fail('Q8-0001', 'hang');
  await during(a.setSampling(true));
  await during(a.completeEffects());
  console.log('E3 a', notes());
  await during(b.setSampling(true));
  await during(b.completeEffects());
  console.log('E3 b', notes(), b.sessionRecording.samplingFailedReasons, b.idle);
  await during(a.dispose());
  await during(b.dispose());
});
test('E4 service dies', async () => {
  const a = await newRecording(engine, hardware);
  await during(a.setSampling(true));
  await engine.clock.advance(2);
  simulation.killService();
  // Not awaited here: `during` has to move the clock while the stop copes with the killed service.
  const stop = a.setSampling(false);
  // Arguments are evaluated from left to right, so the states are read after the stop has settled
  // or hung.
  console.log('E4 stop', await during(stop), a.isSampling, a.sessionRecording.samplingState, notes());
  await engine.clock.advance(2);
  console.log('E4 restart', await during(a.setSampling(true)), a.isSampling);
  await engine.clock.advance(2);
  console.log(a.isSampling, a.dataset.blockLengths);
  // Killed a second time, so that dispose is tried after a kill as well.
  simulation.killService();
  console.log('E4 dispose', await during(a.dispose()));
});
test('E5 output alert', async () => {
  const a = await newRecording(engine, hardware);
  await during(a.setSampling(true));
  await engine.clock.advance(1);
  simulation.alert('Q8-0001', AlertTypes.kDeviceOverCurrent, 0);
  await engine.clock.advance(1);
  console.log('E5', notes());
  await during(a.dispose());
});
test('E6 stop() while preparing, refused', async () => {
  const a = await newRecording(engine, hardware);
  const updates = vi.fn();
  a.addSamplingEventsListener({
    onRecordingStarted() {},
    onRecordEnd() {},
    onRecordingStopped() {},
    onRecordingUpdate: updates,
  });
  simulation.fail('Q8-0001', 'start');
  // Left running, so that the loop can call stop() five times while the start is under way. Each
  // advance(0) gives waiting work a turn between the calls.
  const s = a.setSampling(true);
  for (let i = 0; i < 5; i++) {
    a.stop();
    await engine.clock.advance(0);
  }
  await during(s);
  await during(a.completeEffects());
  // Clears the failure, so that the next start is not refused by it.
  simulation.fail('Q8-0001', undefined);
  console.log(
    'E6',
    await during(a.setSampling(true)),
    a.isSampling,
    (a.samplingState as unknown as { inCleanup: boolean }).inCleanup,
  );
  await engine.clock.advance(1);
  // Waits 100 ms by setTimeout rather than by engine.clock, before the state and the number of
  // updates are printed.
  await new Promise(r => setTimeout(r, 100));
  console.log(
    'E6',
    a.isSampling,
    updates.mock.calls.length,
    (a.samplingState as unknown as { inCleanup: boolean }).inCleanup,
  );
  await during(a.dispose());
});
