/*
 * Measures how long an undoable action and its undo take when each is also stored. The history
 * hands its lines to a callback that writes them to two files and commits both, so this work falls
 * within the measured time. All actions run first, then as many undos, and the figures are medians
 * of the two series.
 */
import { createRootStorage } from 'engine/objects/storage/root-storage';
import { QelStorageSysMode } from 'engine/protocol/enums';
import { startEngine } from 'engine/testing/start-engine';
import { Notebook } from 'libs/undohistory/testing/notebook';
import { RecordedHistory } from 'libs/undohistory/testing/recorded-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { type Figure, median } from './figure';

const kActions = 300;

/** An action on a recording, done, written to the files of project and recording, and committed in both. */
export default async function measure(): Promise<Figure[]> {
  const engine = startEngine();
  const files = ['project', 'recording'].map(name => {
    const storage = createRootStorage(`${engine.folder}/${name}`, QelStorageSysMode.kQelStgWritableDefault);
    return { storage, stream: storage.openStream('incremental') };
  });
  const history = new RecordedHistory(line => {
    // Both streams get the line before either storage is committed, so each commit covers the line
    // just written.
    for (const { stream } of files) stream.write(`${line}\n`, null, () => {});
    for (const { storage } of files) storage.commit();
  });
  setProjectUndoHistory(history);

  const notebook = new Notebook();
  const timesOf = (step: () => unknown) =>
    Array.from({ length: kActions }, () => {
      const start = performance.now();
      step();
      return performance.now() - start;
    });
  // The growing number of notes gives each note its own text.
  const done = timesOf(() => notebook.uaAdd(`note ${notebook.notes.length}`));
  // Needs the finished series above: its 300 actions are what these 300 undos take back.
  const undone = timesOf(() => history.undo());

  // Streams are released before the storage they were opened from, and both before the engine
  // stops.
  for (const { stream, storage } of files) {
    stream.release();
    storage.release();
  }
  await engine.stop();
  // The first 50 of the 300 times are left out as warm-up, so each median is taken over 250.
  return [
    { name: 'undoable-action', value: median(done.slice(50)), unit: 'ms', budget: 5 },
    { name: 'undo', value: median(undone.slice(50)), unit: 'ms', budget: 5 },
  ];
}
