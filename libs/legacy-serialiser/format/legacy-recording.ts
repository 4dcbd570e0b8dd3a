/** A recording as the object-graph serialiser stored it, with everything that belongs to it. */
import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { objectNoRefs, objectOrRef } from 'libs/persistence/references';
import { varnPreSerialize } from 'libs/persistence/save';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import { map } from 'libs/serialiser/prop-types';
import type { HistoryActionType } from '../action-subject';
import { current } from '../current-models';
import { readOnlyValue } from '../stored-forms';
import type { LegacySerialiserDataset } from './legacy-dataset';

/** One layout for all versions; the settings text stands only in states of the first. */
@persistableClass('RecordingPersistState')
export class RecordingPersistState extends Persistable {
  /**
   * May be undefined after loading. The recording's methods that cannot work without it go through
   * requireDataset, whereas its dataset getter passes the undefined on.
   */
  @varnSerializable(objectOrRef(), { dataType: 'all' }) accessor dataset: LegacySerialiserDataset | undefined;
  @varnSerializable(objectNoRefs(), { dataType: 'all' }) accessor deviceManager: Persistable | undefined;
  @varnSerializable(objectNoRefs(), { dataType: 'data' }) accessor lastAction: object | undefined;
  @varnSerializable({ dataType: 'data' }) accessor lastActionType: HistoryActionType | undefined;
  /**
   * Input for the upgrade to version 2, which builds the device manager from it.
   */
  @varnSerializable(readOnlyValue()) accessor _deviceManagerSettingsStr: string | undefined;
}

export const RecordingVersions = {
  First: 1,
  MigrateToEnclosedStateAndIntroduceDeviceManager: 2,
  MultiDeviceSupport: 3,
  Latest: 3,
} as const;

/**
 * Only the step to version 2 converts anything. The step to version 3 is empty, as the layout of
 * the state is the same for both.
 */
export const persistableRecording = () =>
  persistableClass(
    'Recording',
    ['Session'],
    [
      { version: RecordingVersions.First },
      {
        version: RecordingVersions.MigrateToEnclosedStateAndIntroduceDeviceManager,
        // Writes the result into the same state that held the settings text. The text is passed on
        // even when it is undefined, so the called function decides what a recording without
        // settings gets.
        upgrade: ({ state }: LegacySerialiserRecording) => {
          state.deviceManager = current('deviceManagerFromOldSettings')(state._deviceManagerSettingsStr);
        },
      },
      { version: RecordingVersions.MultiDeviceSupport, upgrade: () => {} },
    ],
  );

@persistableRecording()
export class LegacySerialiserRecording extends Persistable {
  /** By extension id, for example the state of the chart view. */
  @varnSerializable(map(objectNoRefs()), { dataType: 'all', previousNames: ['extensions'] })
  accessor _persisted = new Map<string, object>();
  @varnSerializable(objectNoRefs()) accessor state = new RecordingPersistState();

  set deviceManager(deviceManager: Persistable) {
    this.state.deviceManager = deviceManager;
  }

  get dataset(): LegacySerialiserDataset | undefined {
    return this.state.dataset;
  }

  /**
   * A recording has no id of its own. Reading or setting it goes to the dataset, which keeps it in
   * its sysHolder, so the two cannot drift apart. Both throw when the dataset is missing.
   */
  get id(): string {
    return this.requireDataset().id;
  }
  set id(id: string) {
    this.requireDataset().id = id;
  }

  initForLoad(): void {}

  /**
   * To be awaited before the recording is written. The dataset is prepared first and must be
   * there; the device manager follows only if there is one. If preparing the dataset fails, the
   * device manager is not started and the promise rejects.
   */
  async preSerialize(): Promise<void> {
    await varnPreSerialize(this.requireDataset());
    if (this.state.deviceManager) await varnPreSerialize(this.state.deviceManager);
  }

  dispose(): void {
    // Releases the dataset's sys and nothing else. It throws if the dataset or its sys is missing.
    this.requireDataset().disposeDatasetSys();
  }

  /**
   * Turns a missing dataset into a clear error at the point of use, and spares the callers a check
   * for undefined.
   */
  private requireDataset(): LegacySerialiserDataset {
    const { dataset } = this.state;
    if (!dataset) throw new Error('The recording was stored without its dataset');
    return dataset;
  }
}
