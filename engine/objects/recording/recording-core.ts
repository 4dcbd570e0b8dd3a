import { damaged } from 'engine/protocol/error';
import { Core } from '../core';
import { DatasetCore } from '../dataset/dataset-core';
import { readStructure, writeStructure } from '../dataset/structure';
import { makeDeviceManager, type RecordingDevices } from '../devices/make-device-manager';
import type { FileCore, RecordedStructure, RecordingInFile } from '../storage/file-core';

/** One open recording: its file, its dataset and its devices. They live and end together. */
export class RecordingCore extends Core implements RecordingInFile {
  readonly dataset: DatasetCore;
  readonly devices: RecordingDevices;

  constructor(
    id: string,
    /** Of its project. */
    public folder: string,
    readonly file: FileCore,
    private readonly onEnd: () => void,
  ) {
    super();
    const loaded = file.loadRecording();
    this.dataset = new DatasetCore({ id, store: file.number, holds: [file], owner: this });
    try {
      readStructure(this.dataset, loaded);
    } catch (error) {
      this.dataset.end();
      throw damaged(file.path, error);
    }
    this.devices = makeDeviceManager(this.dataset, loaded.filling !== undefined);
    file.content = this;
  }

  /** The file's path in the project folder. */
  get id(): string {
    return this.dataset.id;
  }

  /** The file was renamed. */
  moveTo(folder: string, id: string): void {
    this.folder = folder;
    this.dataset.id = id;
  }

  protected end(): void {
    this.file.content = undefined;
    this.onEnd();
    this.devices.release();
    this.dataset.end();
  }

  get lastNumbers(): { block: number; comment: number } {
    const { lastBlock: block, lastComment: comment } = this.dataset;
    return { block, comment };
  }

  takeStructure(): RecordedStructure {
    const store = this.file.number;
    const needed = [...DatasetCore.all()].flatMap(dataset => dataset.blocks.needed(store));
    // Names the last block that is known here: later ones are not judged.
    needed.push({ block: this.dataset.lastBlock, first: 0, end: 0 });
    return { structure: JSON.stringify(writeStructure(this.dataset)), needed };
  }
}
