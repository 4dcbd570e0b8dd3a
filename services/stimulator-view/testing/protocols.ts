/** A recording with an R-Series Hub of two outputs, and its stimulator model, over the real engine. */
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { requireExists } from 'libs/utility/assert';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { Recording } from 'libs/varn-recordings/recording';
import { newRecording, openTestShell } from 'libs/varn-recordings/testing/new-recording';
import { makeOutputProxyInfos, type OutputProxyInfo } from 'libs/zorbel-sys/zorbel-types';
import { StimulatorModel } from '../stimulator-model';
import { StimulatorProjectModel } from '../stimulator-project-model';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { kStimulatorModelExtensionId } from '../util/stimulator-model-access';
import { kStimulatorViewIdentifier } from '../util/stimulator-types-and-utilities';
import { loadShippedWaveformsHere } from './load-waveforms';

/** For the window of a whole project: its recordings have stimulators. */
export const kStimulatorService = {
  models: [
    { id: kStimulatorViewIdentifier, modelFactory: (project: FullProject) => new StimulatorProjectModel(project) },
  ],
};

export interface TestStimulator {
  engine: TestEngine;
  recording: Recording;
  model: StimulatorModel;
  history: UndoHistory;
  /**
   * One flat list over the devices, in the order of the recording's device proxies, taken once on
   * opening: a device that is added later isn't in it.
   */
  outputs: OutputProxyInfo[];
  dispose(): Promise<void>;
}

/** Its protocols are those of the record, or else an empty one. */
export async function openStimulator(serial = 'RSER-0002', record?: object): Promise<TestStimulator> {
  openTestShell();
  // Comes before the model is made or read, so that the waveforms are in the features store by
  // then. A second call in the same process finds them there and returns early.
  loadShippedWaveformsHere();
  const engine = startEngine();
  const history = new UndoHistory();
  setProjectUndoHistory(history);
  const recording = await newRecording(engine, await findHardware(engine), [], true);
  const { deviceManager } = recording;
  // Filters by serial number, so other units that the engine offers stay unused. A serial that no
  // unused unit has adds nothing and raises no error here.
  deviceManager.addPhysicalDevices(deviceManager.unusedPhysicalDevices.filter(({ info }) => info.serial === serial));
  await recording.completeEffects();
  // Only a missing record leads to a new model: an empty object is truthy and goes through `read`.
  const model = record ? StimulatorModel.read(recording, record) : new StimulatorModel(recording, true);
  model.devices.begin();
  // `getStimulatorModel` looks the model up under this id and throws without it, so this must come
  // before any action that finds its model that way.
  recording.addExtension(kStimulatorModelExtensionId, model);
  await engine.settle();
  const outputs = deviceManager.deviceProxies.flatMap(device => makeOutputProxyInfos(device));
  // Takes down in reverse: the model before the recording that it was built on, and the engine
  // last.
  const dispose = async () => {
    model.dispose();
    await recording.dispose();
    setProjectUndoHistory();
    await engine.stop();
  };
  return { engine, recording, model, history, outputs, dispose };
}

/** With a protocol that is enabled and has the first output. Its recording stops with it. */
export async function openProtocol(): Promise<{ here: TestStimulator; protocol: StimulatorProtocol }> {
  const stimulator = await openStimulator();
  const { model, outputs, recording } = stimulator;
  await model.uaCreateNewProtocol();
  const protocol = requireExists(model.mostRecentProtocol);
  // Fails here, rather than inside the action, if the recording has no output.
  await protocol.uaTieOutput(requireExists(outputs[0]));
  await protocol.uaEnable();
  const dispose = async () => {
    // Sampling ends while the model, the recording and the engine still exist.
    await recording.setSampling(false);
    await stimulator.dispose();
  };
  // `dispose` stands after the spread, so it replaces the one of `openStimulator`, which it calls
  // itself.
  return { here: { ...stimulator, dispose }, protocol };
}
