/** The named streams in which a project or a recording keeps its documents. */
import { commitStorages } from 'engine/objects/zorbel';
import type { RootStorageSys, StreamSys } from 'engine/protocol/types';

type Data = string | Uint8Array;

/** One open stream. A write that is under way when it is released is completed. */
export class QelStream {
  constructor(readonly streamSys: StreamSys) {}

  release(): void {
    this.streamSys.release();
  }

  /** Answers how many bytes were read; position null goes on where the last read ended. */
  readSync(buffer: Uint8Array, offset: number, length: number, position: number | null): number {
    return this.streamSys.readSync(buffer, offset, length, position);
  }

  /** The whole stream. */
  readFileSync(encoding: 'utf8' | { encoding: 'utf8'; flag?: string }): string;
  readFileSync(options?: null | { encoding?: null; flag?: string }): Uint8Array;
  readFileSync(options: Parameters<StreamSys['readFileSync']>[0] = null): Data {
    return this.streamSys.readFileSync(options);
  }

  /** Replaces the whole stream; texts are written as UTF-8. */
  writeFile(data: Data, options: unknown = null): Promise<void> {
    return settled(done => this.streamSys.writeFile(data, options, done));
  }

  /** Writes at the current position. */
  write(data: Data, options: unknown = null): Promise<void> {
    return settled(done => this.streamSys.write(data, options, done));
  }

  getStreamSizeBytes(): number {
    return this.streamSys.getStreamSizeBytes();
  }

  seek(offset: number, origin: 0 | 1 | 2): number {
    return this.streamSys.seek(offset, origin);
  }
}

/** Opens the stream, which is made when it is missing, for as long as the work takes. */
export function doWithStream<T>(storage: RootStorageSys, name: string, work: (stream: QelStream) => T): T {
  const stream = openStream(storage, name);
  try {
    return work(stream);
  } finally {
    stream.release();
  }
}

export async function doWithStreamAsync<T>(
  storage: RootStorageSys,
  name: string,
  work: (stream: QelStream) => Promise<T>,
): Promise<T> {
  const stream = openStream(storage, name);
  try {
    return await work(stream);
  } finally {
    stream.release();
  }
}

/** Completes when everything written to the storage so far is safe on disk, all of it together. */
export const commitPromise = (storage: RootStorageSys): Promise<void> => settled(done => storage.commit(done));

/** The same for several, in this order: no file has what belongs behind a change that another one lacks. */
export const commitInOrder = (storages: readonly RootStorageSys[]): Promise<void> =>
  settled(done => commitStorages(storages, done));

function openStream(storage: RootStorageSys, name: string): QelStream {
  return new QelStream(storage.existsSync(name) ? storage.openStream(name) : storage.createStream(name));
}

function settled(start: (done: (error?: unknown) => void) => void): Promise<void> {
  return new Promise((resolve, reject) => start(error => (error ? reject(error) : resolve())));
}
