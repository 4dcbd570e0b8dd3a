/** Tries the engine's range calculations on a recording of their own. What they answer stands in the developer console. */
import { QelRangeCalcFlags, RangeCalcManagerIndices, SysEventType } from 'engine/protocol/enums';
import type { RangeCalcSys } from 'engine/protocol/types';
import { getPath } from 'libs/file-utility/path';
import { getLocalAppDataPath } from 'libs/varn-config/app-paths';
import { DevicesImpl } from 'libs/varn-devices/devices';
import { type ZorbelProject, ZorbelProjectImpl } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';
import { makeTestRecording, type TestRecording } from './make-test-recording';

const kProjectFolder = 'webgl-mem-dev-tests Project';
/** As far as the calculation is moved. */
const kTicks = 200;

/** A recording with samples of the first device that is free. */
async function makeTestDataset(project: ZorbelProject, isInShell: boolean): Promise<TestRecording> {
  const devices = new DevicesImpl();
  await devices.searchForDevices();
  const test = await makeTestRecording(project, isInShell, devices, 'empty');
  const { recording, dataset } = test;
  await recording.setSampling(true);
  while (recording.isSampling && dataset.datasetSys.getBlockLengthTicks(0) < kTicks) {
    await dataset.completeEffects(SysEventType.kOnSamplingUpdate);
  }
  await recording.setSampling(false);
  return test;
}

async function startCalculation(): Promise<RangeCalcSys | undefined> {
  try {
    const folder = getPath().join(getLocalAppDataPath(), kProjectFolder);
    getHost().makeFolder(folder, 'make');
    const project = new ZorbelProjectImpl(folder);
    const { datasetSys } = (await makeTestDataset(project, true)).dataset;
    console.log('dataset number of blocks', datasetSys.numberOfBlocksSys);
    return datasetSys.createRangeCalculation(
      RangeCalcManagerIndices.kSelectionPropertiesRangeCalcs,
      '',
      (error, ...result) => (error ? console.warn(error) : console.log(...result)),
      '0',
      '0',
      '',
      0,
      0,
      0,
      100,
      QelRangeCalcFlags.kRangeCalcDefault,
    );
  } catch (error) {
    console.log('makeTestDataset failed', error);
    return undefined;
  }
}

/** Held until the program ends. */
let calculation: Promise<RangeCalcSys | undefined> | undefined;

/** Calculates over the first ticks, and over the next ones from the second call on. After a failure it begins anew. */
export async function testDataCalculations(): Promise<void> {
  const isFirst = calculation === undefined;
  calculation ??= startCalculation();
  const held = await calculation;
  if (!held) calculation = undefined;
  else if (!isFirst) held.setRange(0, 100, 0, kTicks);
}
