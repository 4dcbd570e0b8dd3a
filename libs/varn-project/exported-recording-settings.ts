import 'libs/legacy-serialiser/register';
import { type StoredChannels, storedChannelsSchema } from 'engine/protocol/stored-channels';
import { kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import { Unit } from 'libs/chart-dataset/unit';
import { LegacySerialiserExportedRecordingSettings } from 'libs/legacy-serialiser/format/legacy-exported-recording-settings';
import { readLegacyDocument } from 'libs/legacy-serialiser/read-document';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize, varnPreSerialize, varnSerialize } from 'libs/persistence/save';
import { assert } from 'libs/utility/assert';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { z } from 'zod';
import { getProjectParts } from './project-parts';
import type { ProjectDataset, ProjectRecording } from './recording-interfaces';

/** Below it, the object-graph serialiser wrote the whole file. Stored numbers: never change one. */
export enum ExportedRecordingSettingsVersions {
  FirstReadWrite = 3,
  Latest = 3,
}

/** A number that is none is stored as null. */
const point = z.union([z.string(), z.number()]).nullish();
const storedUnit = z.looseObject({ baseValue1: point, unitValue1: point, baseValue2: point, unitValue2: point });

const StoredSchema = z.object({
  recording: z.looseObject({}),
  allSignalPrototypeBlockUnits: z.array(storedUnit.nullable()),
  version: z.number().optional(),
  /** Former versions did not store them. */
  channels: storedChannelsSchema.optional(),
});

export type StoredRecordingSettings = z.infer<typeof StoredSchema>;

const settingsOnly = () => new PersistenceContextImpl({ filter: 'setting' });

/** What a settings file holds: how a recording was set up, without its data, for new recordings to start with. */
export class ExportedRecordingSettings {
  constructor(
    readonly recording: ProjectRecording,
    /** One for each signal, in their order; absent where the engine had none. */
    readonly allSignalPrototypeBlockUnits: readonly (Unit | undefined)[] = getAllSignalPrototypeBlockUnits(recording),
    /** Those that the file holds: files of former versions have none. */
    readonly channels?: StoredChannels,
  ) {}

  /** Fails for a text that is no settings file. */
  static async read(text: string): Promise<ExportedRecordingSettings> {
    const { recording, allSignalPrototypeBlockUnits, channels } = StoredSchema.parse(await validate(text));
    const { readRecordingSettings } = getProjectParts();
    if (!readRecordingSettings) throw new Error('Recording settings cannot be read without recordings');
    const context = settingsOnly();
    const deserialize = createDeserialize(context);
    return new ExportedRecordingSettings(
      readRecordingSettings('', JSON.stringify(recording), context),
      allSignalPrototypeBlockUnits.map(record => {
        const unit = record ? deserialize(record, Unit) : undefined;
        // The record names its class itself.
        if (unit === undefined || unit instanceof Unit) return unit;
        throw new Error('A stored unit is something else');
      }),
      channels,
    );
  }

  write(): StoredRecordingSettings {
    const context = settingsOnly();
    const serialize = createSerialize(context);
    return {
      recording: this.recording.writeSettings(context) as StoredRecordingSettings['recording'],
      allSignalPrototypeBlockUnits: this.allSignalPrototypeBlockUnits.map(unit =>
        unit ? (serialize(unit) as z.infer<typeof storedUnit>) : null,
      ),
      version: ExportedRecordingSettingsVersions.Latest,
      channels: this.recording.dataset.datasetSys?.getStoredChannels(),
    };
  }

  /** By position. Calculated signals, and those without a stored unit, keep theirs. */
  async applyUnitsTo(dataset: ProjectDataset): Promise<void> {
    const units = this.allSignalPrototypeBlockUnits;
    const signals = dataset.signals.all;
    assert(
      signals.length <= units.length,
      'The number of signals in the imported recording is larger than the number of stored units conversions.',
    );
    for (const [index, { id, isCalculated }] of signals.entries()) {
      const unit = units[index];
      if (unit && !isCalculated) dataset.setUnit(id, kPrototypeBlock, kPrototypeBlock, unit);
    }
  }
}

export function getAllSignalPrototypeBlockUnits({ dataset, deviceManager }: ProjectRecording): (Unit | undefined)[] {
  return dataset.signals.ids.map(({ zorbelId }) => {
    const unitSys = zorbelId === undefined ? undefined : deviceManager?.sys?.getUnit(zorbelId);
    return unitSys && new Unit(unitSys);
  });
}

/** The record in its current form, whichever version wrote it. */
export async function validate(text: string): Promise<unknown> {
  const record: unknown = JSON.parse(text);
  const { version } = z.looseObject({ version: z.number().optional() }).parse(record);
  if (version === undefined || version >= ExportedRecordingSettingsVersions.FirstReadWrite) return record;
  const legacy = readLegacyDocument(LegacySerialiserExportedRecordingSettings, record, {
    persistenceContext: settingsOnly(),
  });
  await varnPreSerialize(legacy);
  legacy.version = ExportedRecordingSettingsVersions.Latest;
  return JSON.parse(JSON.stringify(varnSerialize(null, legacy, settingsOnly())));
}

/** Writes a settings file. It changes nothing in the project, so it is in no history. */
export class ExportRecordingSettingsAction {
  constructor(
    private readonly recording: ProjectRecording,
    private readonly exportPath: Path,
  ) {}

  async doAsync(): Promise<void> {
    await this.recording.preSerialize();
    getHost().writeText(this.exportPath, JSON.stringify(new ExportedRecordingSettings(this.recording).write()));
  }
}
