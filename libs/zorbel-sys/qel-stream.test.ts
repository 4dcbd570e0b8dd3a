/*
 * Runs the stream helpers against a started engine and a storage file in its folder. Before each
 * test the file is created, released and opened again for writing. Texts are read back through
 * `textIn`, which opens the stream anew, so they come from the storage and not from the stream
 * object that wrote them.
 */
import { createRootFileStorage, openRootFileStorage } from 'engine/objects/zorbel';
import type { RootStorageSys } from 'engine/protocol/types';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { commitPromise, doWithStream, doWithStreamAsync } from './qel-stream';
import { QelStorageSysMode } from './zorbel-storage';

let engine: TestEngine;
let path: string;
let storage: RootStorageSys;
beforeEach(() => {
  engine = startEngine();
  path = `${engine.folder}/a.vtxproj`;
  createRootFileStorage(path, QelStorageSysMode.kQelStgReadWrite).release();
  storage = openRootFileStorage(path, QelStorageSysMode.kQelStgWritableDefault);
});
afterEach(() => engine.stop());

const textIn = (from: RootStorageSys) => doWithStream(from, 'snapshot', stream => stream.readFileSync('utf8'));

it('makes a missing stream, replaces its text, and reads it back after the commit', async () => {
  // Size 0 and not an error, since the first opening creates the stream.
  expect(doWithStream(storage, 'snapshot', stream => stream.getStreamSizeBytes())).toBe(0);
  await doWithStreamAsync(storage, 'snapshot', stream => stream.writeFile('a longer text'));
  // Shorter than the 13 bytes before it, so a write that did not cut the stream would leave a tail
  // behind the 3 bytes of this text.
  await doWithStreamAsync(storage, 'snapshot', stream => stream.writeFile('µV'));
  expect(textIn(storage)).toBe('µV');
  expect(doWithStream(storage, 'snapshot', stream => stream.readFileSync())).toEqual(new TextEncoder().encode('µV'));

  await commitPromise(storage);
  storage.release();
  await expect(commitPromise(storage)).rejects.toThrow('used after release');
  const again = openRootFileStorage(path, QelStorageSysMode.kQelStgReadonlyDefault);
  expect(textIn(again)).toBe('µV');
  again.release();
});

it('completes a write that is still under way when the stream is given back', async () => {
  let written: Promise<void> | undefined;
  // The callback hands the promise out and returns at once, so `doWithStream` releases the stream
  // before the write is awaited.
  doWithStream(storage, 'snapshot', stream => {
    written = stream.writeFile('late');
  });
  await written;
  expect(textIn(storage)).toBe('late');
  storage.release();
});

it('gives the stream back when the work fails', async () => {
  let released = 0;
  const openStream = storage.openStream.bind(storage);
  // The stream must exist beforehand, or `doWithStream` would go through `createStream`, whose
  // streams are not counted here.
  storage.createStream('snapshot').release();
  storage.openStream = name => {
    const stream = openStream(name);
    const release = stream.release.bind(stream);
    stream.release = () => {
      released++;
      release();
    };
    return stream;
  };
  const fail = () => {
    throw new Error('bad text');
  };
  expect(() => doWithStream(storage, 'snapshot', fail)).toThrow('bad text');
  await expect(doWithStreamAsync(storage, 'snapshot', async () => fail())).rejects.toThrow('bad text');
  // One release for the throw, one for the rejection.
  expect(released).toBe(2);
  storage.release();
});
