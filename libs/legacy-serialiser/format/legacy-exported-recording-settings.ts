import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { objectNoRefs } from 'libs/persistence/references';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import { list } from 'libs/serialiser/prop-types';
import type { LegacySerialiserRecording } from './legacy-recording';

const kChartViewExtensionId = 'chart view';

export const ExportedRecordingSettingsVersions = {
  First: 1,
  MoveChartViewAndReadoutsIntoRecording: 2,
  Latest: 2,
} as const;

/** The state that a view kept with the recording. */
@persistableClass('CollaboratorState')
export class CollaboratorState extends Persistable {
  @varnSerializable() accessor id = '';
  @varnSerializable(objectNoRefs()) accessor persistable: object | undefined;
}

export class ExportedRecordingSettingsV1 extends Persistable {
  @varnSerializable(objectNoRefs()) accessor recording: LegacySerialiserRecording | undefined;
  @varnSerializable(list(objectNoRefs())) accessor collaboratorsState: CollaboratorState[] = [];
  @varnSerializable(list(objectNoRefs())) accessor allSignalPrototypeBlockUnits: (object | null)[] = [];
}

@persistableClass(
  'ExportedRecordingSettings',
  [],
  [
    { version: ExportedRecordingSettingsVersions.First, schema: ExportedRecordingSettingsV1 },
    {
      version: ExportedRecordingSettingsVersions.MoveChartViewAndReadoutsIntoRecording,
      upgrade: moveChartViewIntoRecording,
    },
  ],
)
export class LegacySerialiserExportedRecordingSettings extends Persistable {
  @varnSerializable(objectNoRefs()) accessor recording: LegacySerialiserRecording | undefined;
  /** One for each signal of the prototype block, in order; null where the signal has none. */
  @varnSerializable(list(objectNoRefs())) accessor allSignalPrototypeBlockUnits: (object | null)[] = [];
}

/** The first state of the chart view goes to the recording, unless that has one; those of other views are dropped. */
function moveChartViewIntoRecording({ recording, collaboratorsState }: ExportedRecordingSettingsV1): void {
  const chart = collaboratorsState?.find(({ id }) => id === 'chart');
  if (!recording || !chart?.persistable || recording._persisted.has(kChartViewExtensionId)) return;
  recording._persisted.set(kChartViewExtensionId, chart.persistable);
}
