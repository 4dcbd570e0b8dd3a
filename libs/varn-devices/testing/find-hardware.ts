import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { DevicesImpl, getDevices } from '../devices';

/** The registry of a window, after its search. */
export async function findHardware(engine: TestEngine, devices = new DevicesImpl()): Promise<DevicesImpl> {
  const done = devices.searchForDevices();
  await engine.clock.advance(0.5);
  await done;
  return devices;
}

/** For whole projects, whose recordings look for their devices in the window's own registry. */
export async function startEngineWithDevices(): Promise<TestEngine> {
  const engine = startEngine();
  await findHardware(engine, getDevices());
  return engine;
}
