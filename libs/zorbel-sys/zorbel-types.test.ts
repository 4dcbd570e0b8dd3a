/*
 * Checks the casts, the prefix lookup, the event guards and the list of outputs on handmade
 * objects, without starting an engine. The objects carry little more than the members that the
 * functions read, so the expected answers follow from the literals beside them.
 */
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { expect, it, test, vi } from 'vitest';
import { isLegacyIsoStimFamily, kUnitPrefixes, UnitPrefix } from './zorbel-enums';
import { IDatasetServices, queryCast, requireCast } from './zorbel-interfaces';
import {
  isSysEventDeviceEvent,
  isSysEventOutputAlertEvent,
  makeOutputProxyInfos,
  type OutputsOfDevice,
  outputIdsAreEqual,
} from './zorbel-types';

it('finds an interface only on an object that has it', () => {
  const services = {};
  const object = { queryInterface: (iid: string) => (iid === IDatasetServices.iid ? services : undefined) };
  expect(queryCast(IDatasetServices, object)).toBe(services);
  // No object, an object without `queryInterface`, and one that answers nothing all give undefined
  // instead of throwing.
  for (const other of [undefined, {}, { queryInterface: () => undefined }]) {
    expect(queryCast(IDatasetServices, other)).toBeUndefined();
  }
  expect(queryCast(undefined, object)).toBeUndefined();

  // Keeps `console.trace` quiet during the two expected failures; it is put back at the end.
  const onTrace = vi.spyOn(console, 'trace').mockImplementation(() => {});
  expect(() => requireCast(IDatasetServices, {}, 'no services')).toThrow('no services');
  expect(() => requireCast(IDatasetServices, undefined)).toThrow('requireExists failed: undefined value');
  onTrace.mockRestore();
});

// The empty name is a valid prefix, unlike an unknown one, and `u` is accepted for the micro sign.
test.each([
  ['', UnitPrefix.kNoPrefix],
  ['k', UnitPrefix.kKilo],
  ['\u00b5', UnitPrefix.kMicro],
  ['u', UnitPrefix.kMicro],
  ['x', UnitPrefix.kUndefinedPrefix],
])('the prefix %j', (name, prefix) => expect(kUnitPrefixes.getEnumForPrefixName(name)).toBe(prefix));

it('tells isolated stimulators of earlier units from outputs', () => {
  expect([0, 1, 7, 11, 13, 14, 67, 257].filter(isLegacyIsoStimFamily)).toEqual([1, 7, 11, 13, 67, 257]);
});

it('tells output alerts from other events', () => {
  // Output index 0 and alert flags 0 must count as present, which is why the guard asks for
  // numbers and not for truthy values.
  const alert = { type: 'device event', flags: 0x20, streamInDevice: { outputIndex: 0 }, alertFlags: 0 };
  expect(isSysEventDeviceEvent(alert) && isSysEventOutputAlertEvent(alert)).toBe(true);
  expect(isSysEventOutputAlertEvent({ ...alert, flags: 0 })).toBe(false);
  expect(isSysEventOutputAlertEvent({ ...alert, streamInDevice: undefined })).toBe(false);
  expect([undefined, { type: 'device manager event' }].some(isSysEventDeviceEvent)).toBe(false);
});

it('lists the outputs of a device, each isolated stimulator behind its output', () => {
  // Two outputs, of which only index 1 has an isolated stimulator, give three records. The type, 7
  // or 0, tells which capabilities were asked for.
  const device = partialImpl<OutputsOfDevice>({
    id: { classGuid: 'g', className: 'c', indexInClass: 0 },
    lastUsedPhysicalDeviceInfo: { serial: 'Q4-1', numAnalogOutputs: 2 },
    getStimulatorOutputCapabilities: (outputIndex: number, internalIsoStim: boolean) => ({
      type: internalIsoStim ? 7 : 0,
      outputIndex,
    }),
    hasInternalIsoStim: (outputIndex: number) => outputIndex === 1,
  });

  const infos = makeOutputProxyInfos(device);
  expect(infos.map(info => [info.outputIndex, info.internalIsoStim])).toEqual([
    [0, false],
    [1, false],
    [1, true],
  ]);
  expect(infos[2]?.lastUsedPhysicalOutputDescriptor).toMatchObject({ type: 7, outputIndex: 1, serial: 'Q4-1' });
  // Both have index 1 on the same device; `internalIsoStim` is no part of the comparison.
  expect(outputIdsAreEqual(infos[1]!, infos[2]!)).toBe(true);
  expect(outputIdsAreEqual(infos[0]!, infos[1]!)).toBe(false);
});
