import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize, type Serialize } from 'libs/persistence/save';
import { isExtensible } from 'libs/service-api/api-base';
import type { ProjectImpl } from 'libs/varn-project/project-impl';
import { type ModelEntry, writeEntry } from 'libs/varn-project/project-models';
import type { RecordingHolder } from 'libs/varn-project/recording-interfaces';
import { compareShallow, computed, type IComputedValue, reaction } from 'mobx';
import { ActionTimer } from './action-timer';
import type { StoredUndoHistory } from './stored-undo-history';

/**
 * Saves the project a moment after something in it has changed without an action: presets, what the chart hides, a view that
 * the program shows, how far a schedule has come, the readouts of a recording. No line of the history brings that back after a
 * kill.
 */
export class ChangesWithoutActions {
  private readonly timer = new ActionTimer();
  private readonly records = new WeakMap<ModelEntry, IComputedValue<string>>();
  private readonly stopWatching: () => void;
  private readonly stopWatchingRecordings: () => void;

  constructor(
    project: ProjectImpl,
    private readonly history: StoredUndoHistory,
  ) {
    const { state, projectModels } = project;
    this.stopWatching = reaction(
      () => [
        state.selectionCalculationClassNames.join(),
        state.continuousAutoscale,
        state.views.items.map(({ key }) => key).join(),
        describe(serialize => serialize(state.searches)),
        ...projectModels.stored.map(entry => this.recordOf(entry)),
      ],
      () => {
        if (!history.isChanging) this.onChange();
      },
      { equals: compareShallow },
    );
    this.stopWatchingRecordings = reaction(
      () => new Map(project.recordings.recordingHolders.map(holder => [holder, describeChanges(holder)])),
      (records, before) => {
        for (const [holder, record] of records) {
          const former = before.get(holder);
          if (former === undefined || record === undefined || former === record) continue;
          if (holder.storage?.rootStorage.isReadOnly) continue; // they last as long as the project is open
          holder.storage?.noteChange();
          this.onChange();
        }
      },
    );
  }

  dispose(): void {
    this.stopWatching();
    this.stopWatchingRecordings();
    this.timer.clearTimer();
  }

  /** Those that still wait are saved with the next commit. */
  hasten(): void {
    if (!this.timer.hasTimer()) return;
    this.timer.clearTimer();
    this.history.commits.oweSave();
  }

  private onChange(): void {
    // Changes that go on and on do not put it off.
    if (this.timer.hasTimer()) return;
    this.timer.setTimer(() => void this.history.commits.whileSaving(() => this.history.saveBeside()));
  }

  /** Made anew only when the model has changed. */
  private recordOf(entry: ModelEntry): string {
    let record = this.records.get(entry);
    if (!record) {
      record = computed(() => (entry.model ? describe(serialize => writeEntry(entry, serialize)) : ''));
      this.records.set(entry, record);
    }
    return record.get();
  }
}

/** Undefined while the recording is not open. */
const describeChanges = ({ recording }: RecordingHolder): string | undefined =>
  isExtensible(recording)
    ? describe(() => recording.extensions.flatMap(extension => extension?.changesWithoutActions ?? []))
    : undefined;

/** Empty for what cannot be written, which the next save reports. */
function describe(write: (serialize: Serialize) => unknown): string {
  try {
    return JSON.stringify(write(createSerialize(new PersistenceContextImpl()))) ?? '';
  } catch {
    return '';
  }
}
