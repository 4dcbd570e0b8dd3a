/** How a new recording is connected to the project, the engine and its devices. */
import { objectFactory } from 'libs/persistence/object-factory';
import type { Persistable } from 'libs/persistence/persistable';
import type { FullProject } from '../project-interfaces';
import type { ProjectRecording, RecordingHolder } from '../recording-interfaces';

/** Connects a recording that was opened for an action. One that is ready stays as it is. */
export function initSys(project: FullProject | undefined, holder: RecordingHolder | undefined): void {
  const { recording, storage } = holder ?? {};
  if (!project || !recording || !storage || recording.status === 'ready') return;

  if (recording.zorbelRecording) {
    const { deviceManager } = recording;
    if (!deviceManager) return;
    const deviceManagerSys = recording.zorbelRecording.getDeviceManagerSys();
    if (!deviceManagerSys) {
      throw new Error("Could not initialize an action's recording because the device manager sys is missing");
    }
    if (!deviceManager.onZorbelLoadComplete(deviceManagerSys)) deviceManagerSys.releaseRef();
    return;
  }
  recording.dataset.onZorbelLoadComplete(project.datasetPaths, storage.rootStorage);
  const zorbelRecording = project.datasetPaths.getZorbelRecording(recording.id);
  if (!zorbelRecording) throw new Error(`The engine has no recording "${recording.id}"`);
  recording.initForLoad(zorbelRecording, recording.dataset, project.devices, recording.showDevicesUI);
  recording.resume();
}

/** Devices are given when a lost session is done again: the recording on the disk does not know them yet. */
export function addRecording(
  project: FullProject,
  holder: RecordingHolder,
  addedDeviceHolders: readonly object[] = [],
): void {
  const { recording } = holder;
  if (!recording) throw new Error('cannot add an undefined recording');
  initSys(project, holder);
  project.recordings.addRecordingHolder(holder);
  if (addedDeviceHolders.length === 0) return;
  recording.deviceManager?.addDeviceHolders(addedDeviceHolders);
  recording.deviceManager?.dataset.unwrapOrUndefined()?.updateSignalsFromSys();
}

/** The stored forms of the devices that were added: the best one that is free, or none. */
export async function addDefaultDevices({ deviceManager }: ProjectRecording): Promise<Persistable[]> {
  if (!deviceManager) return [];
  const added = await deviceManager.addAnyDefaultDevices(false);
  await deviceManager.onBeforeSerializeAsync(); // the settings must reach the stored actions
  return added.map(({ addedDeviceInfo: { id, info }, physInfo }) => {
    // The class belongs to the device manager, which is there when devices are.
    const holder = objectFactory({ json: { _typeId_: 'PersistableDeviceHolder' }, args: undefined });
    return Object.assign(holder, id, { deviceHolderInfo: info, numInputsAdded: physInfo.numAnalogInputs });
  });
}

/** After this the recording's signals have their ids, which later actions rely on. */
export async function completeEffectsForRecordingCreation(recording: ProjectRecording): Promise<void> {
  await recording.completeEffects();
  recording.dataset.sendDelayedEvents();
  await recording.reconnectToDeviceAsync(false);
  await recording.deviceManager?.completeEffects();
}
