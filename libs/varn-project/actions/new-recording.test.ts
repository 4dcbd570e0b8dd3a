import { Persistable, persistableClass, varnSerializable } from 'libs/persistence';
import { ObjectFactory, overrideObjectFactory } from 'libs/persistence/object-factory';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { readUserAction } from 'libs/undohistory/stored-actions';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { expect, test, vi } from 'vitest';
import type { FullProject } from '../project-interfaces';
import type { ProjectRecording, RecordingHolder } from '../recording-interfaces';
import { CreateRecordingDefaultSettingsAction } from './create-recording-default-settings-action';
import { addDefaultDevices, addRecording, initSys } from './new-recording';

test('the devices of a new recording are stored with its action', async () => {
  const factory = new ObjectFactory();
  const restore = overrideObjectFactory(factory);
  @persistableClass('PersistableDeviceHolder', [], [], factory)
  class DeviceHolder extends Persistable {
    @varnSerializable() accessor className = '';
    @varnSerializable() accessor numInputsAdded = 0;
  }
  const added = { addedDeviceInfo: { id: { className: 'Q4' }, info: {} }, physInfo: { numAnalogInputs: 4 } };
  const onBeforeSerializeAsync = vi.fn(async () => {});
  const deviceManager = { addAnyDefaultDevices: async () => [added], onBeforeSerializeAsync };
  const action = new CreateRecordingDefaultSettingsAction({ project: {} as FullProject, inputs: {} });
  action.addedDeviceHolders = await addDefaultDevices(partialImpl<ProjectRecording>({ deviceManager }));
  expect(onBeforeSerializeAsync).toHaveBeenCalledOnce();

  const record = JSON.parse(JSON.stringify(action.doWrite(createSerialize(new PersistenceContextImpl()))));
  const again = readUserAction(record) as CreateRecordingDefaultSettingsAction;
  expect(again.addedDeviceHolders).toMatchObject([{ className: 'Q4', numInputsAdded: 4 }]);
  expect(again.addedDeviceHolders[0]).toBeInstanceOf(DeviceHolder);
  restore();
});

test('a recording is connected to the engine once, and nothing of the engine is kept by mistake', () => {
  const releaseRef = vi.fn();
  const resume = vi.fn();
  const recording = {
    id: 'a',
    status: 'uninitialized' as 'uninitialized' | 'ready',
    dataset: { onZorbelLoadComplete: vi.fn() },
    initForLoad: (zorbelRecording: object) => Object.assign(recording, { zorbelRecording }),
    resume,
    deviceManager: { onZorbelLoadComplete: () => false },
  };
  const holder = partialImpl<RecordingHolder>({ recording, storage: {} });
  const getZorbelRecording = vi.fn((): object | undefined => ({ getDeviceManagerSys: () => ({ releaseRef }) }));
  const project = partialImpl<FullProject>({ datasetPaths: { getZorbelRecording } });
  initSys(project, holder);
  expect([resume.mock.calls.length, releaseRef.mock.calls.length]).toEqual([1, 0]);
  initSys(project, holder);
  expect([resume.mock.calls.length, releaseRef.mock.calls.length]).toEqual([1, 1]);
  recording.status = 'ready';
  initSys(project, holder);
  expect(releaseRef).toHaveBeenCalledOnce();
  expect(() => addRecording(project, {} as RecordingHolder)).toThrow('cannot add an undefined recording');
});
