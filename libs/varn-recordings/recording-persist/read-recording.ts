/*
 * Turns the stored text of a recording, or of its settings alone, back into a live Recording. The
 * text is parsed and checked by a schema, then the device manager and the dataset are read through
 * one deserialize function, so that they share a context. The caller's make builds the recording
 * around the resulting state, and finish adds what needs the recording to exist: its extensions
 * and the completion calls. A full snapshot also brings the last action, the metadata keys and the
 * plugins, which settings do without.
 */
import { Dataset } from 'libs/chart-dataset/dataset';
import { DeviceManager } from 'libs/device-manager/device-manager';
import type { HistoryActionType } from 'libs/legacy-serialiser/action-subject';
import { callOnDeserializeCompleteOnNewObjects, createDeserialize, type Deserialize } from 'libs/persistence/load';
import { MetadataKeyCache } from 'libs/persistence/metadata-key-cache';
import type { PersistenceContext } from 'libs/persistence/persistence-context';
import { readPlugins } from 'libs/persistence/plugin-state';
import { readRecordingExtensions, type StoredExtensions } from 'libs/service-api/extension-records';
import { readUserAction } from 'libs/undohistory/stored-actions';
import type { Recording } from '../recording';
import { RecordingPersistState } from '../recording-base';
import { IRecordingPlugin } from '../recording-interfaces';
import { makeMetadataAccess } from '../recording-metadata-key-cache';
import { RecordingSettingsSchema } from './settings-schema';
import { RecordingSchema } from './snapshot-schema';

type MakeRecording = (state: RecordingPersistState) => Recording;

/** Fails for a text that is no snapshot of this version. */
export function readRecording(snapshot: string, context: PersistenceContext, make: MakeRecording): Recording {
  const { state, _persisted } = RecordingSchema.parse(JSON.parse(snapshot));
  const deserialize = createDeserialize(context);
  // The dataset needs access to the metadata of a recording that cannot be made before the
  // dataset. The closure looks the variable up when called, so until make has returned it yields
  // undefined.
  let recording: Recording | undefined;
  const metadataAccess = makeMetadataAccess(() => recording);
  const deviceManager = readDeviceManager(state.deviceManager, deserialize);
  const dataset = Dataset.read(state.dataset, deserialize, metadataAccess);
  const keys = state.metadataKeyCache === undefined ? undefined : MetadataKeyCache.read(state.metadataKeyCache);
  const { lastAction, lastActionType } = readHistory(state, context);
  recording = make(new RecordingPersistState(dataset, deviceManager, keys, lastAction, lastActionType));
  finish(recording, state, _persisted, context, deserialize);
  // Comes after finish, so the recording has had its onDeserializeComplete before the plugins are
  // put on it.
  Object.assign(recording, readPlugins(IRecordingPlugin, state.plugins ?? {}, deserialize));
  return recording;
}

export function readRecordingSettings(settings: string, context: PersistenceContext, make: MakeRecording): Recording {
  const { state, _persisted } = RecordingSettingsSchema.parse(JSON.parse(settings));
  const deserialize = createDeserialize(context);
  let recording: Recording | undefined;
  const metadataAccess = makeMetadataAccess(() => recording);
  const deviceManager = readDeviceManager(state.deviceManager, deserialize);
  const dataset = Dataset.readSettings(state.dataset, deserialize, metadataAccess);
  recording = make(new RecordingPersistState(dataset, deviceManager));
  finish(recording, state, _persisted, context, deserialize);
  return recording;
}

/**
 * Where the record yields no manager, the recording starts with a new one, so its state has one in
 * either case.
 */
const readDeviceManager = (record: unknown, deserialize: Deserialize): DeviceManager =>
  deserialize<DeviceManager | undefined>(record) ?? new DeviceManager();

/** A recording is worth more than the knowledge of who changed it last. */
function readHistory(
  stored: { lastAction?: unknown; lastActionType?: HistoryActionType | undefined },
  context: PersistenceContext,
): { lastAction?: object; lastActionType?: HistoryActionType | undefined } {
  const { lastAction, lastActionType } = stored;
  // A type without an action is kept, but an action that fails to read takes its type with it: the
  // catch below returns neither.
  if (lastAction === undefined) return { lastActionType };
  try {
    return { lastAction: readUserAction(lastAction, context), lastActionType };
  } catch (error) {
    console.warn('Failed to read last action from recording:', error);
    return {};
  }
}

function finish(
  recording: Recording,
  { awaitsDevices = false }: { awaitsDevices?: boolean | undefined },
  extensions: StoredExtensions,
  context: PersistenceContext,
  deserialize: Deserialize,
): void {
  recording.state.awaitsDevices = awaitsDevices;
  // Read with the same deserialize and before the completion calls. Of those, the recording's own
  // comes last, when the objects it holds have had theirs.
  recording.persisted = readRecordingExtensions(recording, extensions, deserialize) as Recording['persisted'];
  callOnDeserializeCompleteOnNewObjects(context);
  recording.onDeserializeComplete(context);
}
