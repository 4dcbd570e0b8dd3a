/*
 * Times 300 commits to a new recording's storage, one after another, and reports the median. Each
 * time runs from the write until the commit calls back, so no two commits overlap.
 */
import { ProjectSys, type SessionResult } from 'engine/objects/zorbel';
import { startEngine } from 'engine/testing/start-engine';
import { type Figure, median } from './figure';

/** What one user action writes: a line of some hundred characters, safely on the disk. */
export default async function measure(): Promise<Figure[]> {
  const engine = startEngine();
  const project = new ProjectSys(engine.folder);
  const { rootStorage } = await new Promise<SessionResult>(done =>
    project.createNewRecording((_, made) => made && done(made)),
  );
  if (!rootStorage) throw new Error('The recording was not made.');
  const stream = rootStorage.openStream('incremental');
  const line = `{${'x'.repeat(400)}}\n`;
  const times: number[] = [];
  for (let i = 0; i < 300; i++) {
    const since = performance.now();
    stream.write(line, null, () => {});
    // The write's own callback is ignored; only the commit's ends the wait, and with it the
    // measured time.
    await new Promise<void>(done => rootStorage.commit(() => done()));
    times.push(performance.now() - since);
  }
  await engine.stop();
  return [{ name: 'commit', value: median(times), unit: 'ms', budget: 5 }];
}
