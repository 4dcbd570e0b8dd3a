import {
  CalculationsSysImpl,
  DatasetSysImpl,
  SysEventType,
  TRecordIndexConsts,
  UnitPrefix,
  UnitSysImpl,
} from 'engine/objects/zorbel';
import type { CalcSymbolSys, IChannelCalcs, IDatasetServices, ISetDatasetSamplingFakeSys } from 'engine/protocol/types';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { sampledDatasetOf } from '../sampled-dataset';
import type { DatasetCore } from './dataset-core';

let engine: TestEngine;
beforeEach(() => {
  engine = startEngine();
});
afterEach(() => engine.stop());

test('a dataset without devices is sampled by its page, until its generator has no more', async () => {
  const dataset = new DatasetSysImpl(1);
  const events: string[] = [];
  dataset.setEventHandler((_, type) => events.push(SysEventType[type]));
  const fake = dataset.queryInterface('1264718C-7031-11ED-A1EB-0242AC120002') as ISetDatasetSamplingFakeSys;
  let at = 0;
  (sampledDatasetOf(dataset) as DatasetCore).fake.generators.set('0', {
    next: count => Float32Array.from({ length: Math.min(count, 100_000 - at) }, () => at++),
    rewind: () => {
      at = 0;
    },
  });

  expect([fake.startSampling(20_000), fake.startSampling(20_000), fake.isSampling()]).toEqual([true, false, true]);
  expect(fake.fakeSamplingUpdate(500)).toEqual({ samplingTicks: 500, result: 0 });
  expect(dataset.getBlockLengthTicks(0)).toBe(500);
  // No more at once than this, and no more at all than there is.
  expect(fake.fakeSamplingUpdate(90_000)).toEqual({ samplingTicks: 66_036, result: 1 });
  expect(fake.fakeSamplingUpdate(90_000)).toEqual({ samplingTicks: 100_000, result: 1 });
  expect(fake.fakeSamplingUpdate(1)).toEqual({ samplingTicks: 100_000, result: 1 });
  expect(dataset.getSignalValue(0, '0', 0, 70_000)).toBe(70_000);

  (dataset.queryInterface('e9b7e20c-9dbf-11ed-a8fc-0242ac120002') as IDatasetServices).clear();
  expect(fake.fakeSamplingUpdate(10)).toEqual({ samplingTicks: 10, result: 0 });
  expect([dataset.numberOfBlocksSys, dataset.getSignalValue(0, '0', 0, 9)]).toEqual([1, 9]);
  expect([fake.stopSampling(), fake.stopSampling()]).toEqual([true, false]);
  await engine.settle();
  expect(new Set(events)).toEqual(
    new Set(['kOnRecordStart', 'kOnSamplingUpdate', 'kOnRecordEnd', 'kOnSamplingStopped']),
  );
  dataset.release();
});

test('a waveform is shown in the unit of its protocol, and replaced after clearing', async () => {
  const dataset = new DatasetSysImpl(0);
  const query = <T>(iid: string) => dataset.queryInterface(iid) as T;
  const fake = query<ISetDatasetSamplingFakeSys>('1264718c-7031-11ed-a1eb-0242ac120002');
  const calcs = query<IChannelCalcs>('eea3465c-9c4e-11ed-a8fc-0242ac120002');
  const { Ramp, BadResult } = new CalculationsSysImpl() as Record<string, (...args: number[]) => CalcSymbolSys>;
  calcs.setChannelCalc('0', Ramp!(0, 0.01, 0.01), '', 0);
  const unit = new UnitSysImpl();
  unit.setUnitsName('', UnitPrefix.kNoPrefix, false);
  unit.setUnitsName('V', UnitPrefix.kMilli, true);
  unit.setIsOn(true);
  await new Promise<unknown>(done => dataset.setUnitAsync('0', 0, TRecordIndexConsts.kPrototypeRecord, unit, done));

  fake.startSampling(1000);
  expect(fake.fakeSamplingUpdate(20)).toEqual({ samplingTicks: 20, result: 0 });
  expect([dataset.getSignalValue(0, '0', 0, 5), dataset.getSignalValue(0, '0', 0, 15)]).toEqual([
    Math.fround(0.005),
    0,
  ]);
  expect(dataset.getUnit('0', 0).getTwoPointConversionValues()).toMatchObject({ unitValue2: '1000', baseValue2: '1' });

  fake.stopSampling();
  query<IDatasetServices>('e9b7e20c-9dbf-11ed-a8fc-0242ac120002').clear();
  calcs.setChannelCalc('0', BadResult as unknown as CalcSymbolSys, '', 0);
  fake.startSampling(1000);
  expect(fake.fakeSamplingUpdate(3)).toEqual({ samplingTicks: 3, result: 0 });
  expect(dataset.getSignalValue(0, '0', 0, 2)).toBe(0);
  dataset.release();
});
