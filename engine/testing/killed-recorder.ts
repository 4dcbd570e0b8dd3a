/**
 * A program that samples and saves as fast as it can until somebody kills it. It says on its output what is safe by then:
 * a line "samples N" or "commit N" stands there once these are in the file.
 */
import fs from 'node:fs';
import { type DatasetSys, ProjectSys, type RootStorageSys, type SessionResult } from 'engine/objects/zorbel';
import { appendUpTo, beginBlock } from './sample-into';
import { startEngine } from './start-engine';

const [folder = '', id] = process.argv.slice(2);
const engine = startEngine({ folder });
const project = new ProjectSys(folder);
const say = (what: string) => fs.writeSync(1, `${what}\n`);
const kRamp = [{ value: (sample: number) => sample }, { samplesPerTick: 0.1, value: (sample: number) => -sample }];

const result = id
  ? project.openRecordingSync(id)
  : await new Promise<SessionResult>(done => project.createNewRecording((_, made) => made && done(made)));
const dataset = result.recording?.getDatasetSys();
if (!dataset || !result.rootStorage) throw new Error(result.errorMessage);
say(`recording ${result.id}`);
await Promise.all([sample(dataset), save(dataset, result.rootStorage)]);

async function sample(into: DatasetSys): Promise<void> {
  const writer = beginBlock(engine, into, kRamp);
  // Now and then so many at once that they fill rows of a chunk, which then need no other place.
  for (let ticks = 7000; ; ticks += ticks % 5 === 0 ? 27_001 : 7001) {
    appendUpTo(writer, kRamp, ticks);
    engine.parts.files.writeSamples();
    say(`samples ${ticks}`);
    await engine.settle();
  }
}

/** A name in the structure and the same in the snapshot: a file that holds two different ones holds half a save. */
async function save(named: DatasetSys, storage: RootStorageSys): Promise<void> {
  const incremental = storage.openStream('incremental');
  incremental.seek(0, 2);
  const written = (write: (done: () => void) => void) => new Promise<void>(write);
  for (let number = incremental.getStreamSizeBytes() / 10 + 1; ; number++) {
    await written(done => incremental.write(`${String(number).padStart(9, '0')}\n`, null, done));
    if (number % 3 === 0) {
      named.setChannelNameSys('0', `Save ${number}`, 1);
      const snapshot = storage.openStream('snapshot');
      await written(done => snapshot.writeFile(`Save ${number}`, null, done));
      snapshot.release();
    }
    storage.commit();
    say(`commit ${number}`);
  }
}
