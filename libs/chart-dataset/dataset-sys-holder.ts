import type { DatasetSys, RootStorageSys } from 'engine/protocol/types';
import { Persistable, persistableClass, serializable } from 'libs/persistence/index';
import { DatasetSysImpl } from 'libs/zorbel/index';
import { observable } from 'mobx';

const kDefaultRecordedSignals = 4;

/** Gives the engine's dataset of a recording by its id. */
export interface EngineProject {
  getDatasetSys(datasetId: string, rootStorage?: RootStorageSys): DatasetSys | undefined;
}

/**
 * Holds the engine's dataset of a recording. It has none from when it was read until the engine has opened the project, and
 * none any more once it was disposed.
 */
@persistableClass('DatasetSysHolder')
export class DatasetSysHolder extends Persistable {
  /** The recording's id. */
  @serializable @observable accessor id = '';
  private held: DatasetSys | undefined;
  private isDisposed = false;

  constructor(id?: string, datasetSys?: DatasetSys) {
    super();
    if (id !== undefined) this.id = id;
    this.held = datasetSys;
  }

  /** A dataset in memory alone. */
  static create(id: string, recordedSignals = kDefaultRecordedSignals): DatasetSysHolder {
    return new DatasetSysHolder(id, new DatasetSysImpl(recordedSignals));
  }
  static fromSys(datasetSys: DatasetSys): DatasetSysHolder {
    return new DatasetSysHolder(datasetSys.getIdInProject(), datasetSys);
  }
  static fromProject(id: string, project: EngineProject): DatasetSysHolder {
    return new DatasetSysHolder(id, project.getDatasetSys(id));
  }

  /** Fails as long as there was none; gives nothing once it is gone. */
  get sys(): DatasetSys | undefined {
    if (!this.held && !this.isDisposed) throw new Error(`Zorbel cannot load a dataset sys with id ${this.id}`);
    return this.held;
  }
  get setupCompleted(): boolean {
    return this.held !== undefined;
  }

  onZorbelLoadComplete(project: EngineProject, rootStorage?: RootStorageSys): void {
    this.held = project.getDatasetSys(this.id, rootStorage);
  }

  dispose(): void {
    if (!this.held) return;
    // The engine would keep the dataset alive by its handler.
    this.held.setEventHandler(() => {});
    this.held.release();
    this.held = undefined;
    this.isDisposed = true;
  }
}
