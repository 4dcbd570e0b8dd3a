import { QelStorageSysMode as Mode, QelLockBytesFlags } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type { Cb, RootStorageSys, StreamSys } from 'engine/protocol/types';
import { getConnection } from '../current-connection';
import { Handle } from '../handle';
import { FileCore } from './file-core';
import { Stream } from './stream';

/** The named streams of a file. With `isTransacted` nothing is in the file before `commit`, else every write is at once. */
export class RootStorage extends Handle<FileCore> implements RootStorageSys {
  constructor(
    core: FileCore,
    id: string,
    private readonly isTransacted: boolean,
  ) {
    super(core, 'Storage', id);
  }

  /** The storage belongs to this file. */
  get file(): FileCore {
    return this.core;
  }

  get path(): string {
    return this.core.path;
  }

  get isBeside(): boolean {
    return !this.isReleased && this.core.isBeside;
  }

  get isReadOnly(): boolean {
    return this.core.isReadOnly;
  }

  get hasUncommitted(): boolean {
    return !this.isReleased && this.core.hasUncommitted;
  }

  get isWithoutFile(): boolean {
    return !this.isReleased && this.core.isWithoutFile;
  }

  existsSync(streamName: string): boolean {
    return this.core.exists(streamName);
  }

  openStream(streamName: string, _mode?: number): StreamSys {
    return this.stream(streamName, false);
  }

  createStream(streamName: string, _mode?: number): StreamSys {
    return this.stream(streamName, true);
  }

  commit(cb?: (error?: ZorbelError | null) => void): void {
    if (cb && this.isReleased) {
      getConnection().turns.add(() => cb(new ZorbelError('The storage is used after release.', 'RELEASED')));
    } else {
      FileCore.commit([this.core], cb);
    }
  }

  private stream(name: string, isEmptied: boolean): StreamSys {
    const { core } = this;
    core.openStream(name, isEmptied, !this.isTransacted);
    return new Stream(core, name, !this.isTransacted);
  }
}

/**
 * What was written to them so far, in this order, as far as none fails. Nobody waits for the drive. Those that were released were
 * committed then.
 */
export function commitStorages(storages: readonly RootStorageSys[], callback: Cb): void {
  const open = (storages as readonly RootStorage[]).filter(({ isReleased }) => !isReleased);
  const cores = open.map(({ file }) => file);
  FileCore.commit(cores, callback);
}

/** `folder` is the project's; without one the path is absolute. `place` is that of a file which lies beside the path. */
export function openRootStorage(path: string, mode: number, options = 0, folder?: string, place?: string): RootStorage {
  if (options !== QelLockBytesFlags.kQelLB_Default || mode & Mode.kQelStgDeleteOnRelease) {
    throw new ZorbelError('The engine cannot open files in this way.', 'EREFUSED');
  }
  const isReadOnly = (mode & (Mode.kQelStgWrite | Mode.kQelStgReadWrite)) === 0;
  const how = mode & Mode.kQelStgCreate ? 'either' : 'open';
  return new RootStorage(
    FileCore.openPath(place ?? path, how, { folder, isReadOnly, knownPath: place && path }),
    path,
    (mode & Mode.kQelStgTransacted) !== 0,
  );
}

/** Makes the file; fails when it is there. */
export function createRootStorage(path: string, mode: number): RootStorage {
  return new RootStorage(FileCore.openPath(path, 'create'), path, (mode & Mode.kQelStgTransacted) !== 0);
}
