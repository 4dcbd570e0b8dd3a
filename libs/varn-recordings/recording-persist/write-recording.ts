/*
 * Turns a recording into the JSON object that is stored, either whole or as settings for new
 * recordings. Both ways reserve object numbers first, then write the common part, then the dataset
 * in the extent that is needed. The result carries the latest version, whatever version the
 * recording was read from.
 */
import type { PersistenceContext } from 'libs/persistence/persistence-context';
import { writePlugins } from 'libs/persistence/plugin-state';
import { createSerialize, type Serialize } from 'libs/persistence/save';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { getUnreadExtensions, writeRecordingExtensions } from 'libs/service-api/extension-records';
import { writeUserAction } from 'libs/undohistory/user-action-read';
import { reserveObjectNumbers } from 'libs/varn-project/unread-records';
import type { Recording } from '../recording';
import { RecordingVersions } from './common-schema';

export function writeRecording(recording: Recording, context: PersistenceContext): JsonObject {
  const { state, plugins, unknownPlugins } = recording;
  const serialize = beginWrite(recording, context);
  const { common, _persisted } = writeCommon(recording, serialize);
  const { dataset, lastAction, lastActionType, metadataKeyCache } = state;
  return {
    state: {
      ...common,
      dataset: dataset.write(serialize),
      lastAction: lastAction && writeUserAction(lastAction as { _typeId_: string }, context),
      lastActionType,
      plugins: writePlugins(plugins, unknownPlugins, serialize),
      metadataKeyCache: metadataKeyCache.write(),
    },
    version: RecordingVersions.Latest,
    _persisted,
  };
}

export function writeRecordingSettings(recording: Recording, context: PersistenceContext): JsonObject {
  const serialize = beginWrite(recording, context);
  const { common, _persisted } = writeCommon(recording, serialize);
  const dataset = recording.dataset.writeSettings(serialize);
  return { state: { ...common, dataset }, version: RecordingVersions.Latest, _persisted };
}

function beginWrite({ unknownPlugins, persisted }: Recording, context: PersistenceContext): Serialize {
  // Unread plugins and extensions are written back with the numbers they came with. Reserving must
  // precede the first serialize call, or a new object could take a number that they use, such as
  // 2, and references would become ambiguous.
  reserveObjectNumbers([unknownPlugins, getUnreadExtensions(persisted)], context);
  return createSerialize(context);
}

/**
 * awaitsDevices is left out unless true; reading takes a missing one as false.
 */
const writeCommon = ({ state, persisted }: Recording, serialize: Serialize) => ({
  common: { deviceManager: serialize(state.deviceManager), ...(state.awaitsDevices && { awaitsDevices: true }) },
  _persisted: writeRecordingExtensions(persisted, serialize),
});
