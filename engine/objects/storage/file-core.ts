import { kCloseFile, kOpenFile } from 'engine/protocol/file-messages';
import { Core } from '../core';
import { getConnection } from '../current-connection';

/** What must be written together with the snapshot of a recording. */
export interface RecordedStructure {
  structure: string;
  needed: { block: number; first: number; end: number }[];
}

/** One open file, shared by its storages and its recording. The last of them closes it, and waits until it is closed. */
export class FileCore extends Core {
  private static readonly open = new Map<number, FileCore>();
  /** Set by the recording that lies in the file. */
  takeStructure: (() => RecordedStructure) | undefined;
  /** All writes go through the page, so it knows the sizes. */
  private readonly sizes = new Map<string, number>();

  private constructor(readonly number: number) {
    super();
  }

  static at(number: number): FileCore {
    const core = FileCore.open.get(number) ?? new FileCore(number);
    FileCore.open.set(number, core);
    return core;
  }

  static openPath(
    path: string,
    how: 'open' | 'create' | 'either',
    { folder, isReadOnly = false }: { folder?: string; isReadOnly?: boolean } = {},
  ): FileCore {
    return FileCore.at(getConnection().ask(kOpenFile, { folder, path, how, isReadOnly }).file);
  }

  size(stream: string): number {
    return this.sizes.get(stream) ?? 0;
  }

  setSize(stream: string, size: number): void {
    this.sizes.set(stream, size);
  }

  protected end(): void {
    FileCore.open.delete(this.number);
    getConnection().ask(kCloseFile, { file: this.number });
  }
}
