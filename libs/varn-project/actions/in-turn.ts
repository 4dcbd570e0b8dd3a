import { PromiseWithResolve } from 'libs/utility/promise';
import { singleExecution } from 'libs/utility/single-execution';
import type { DatasetIdMap } from '../dataset-id-map';
import type { RecordingHolder } from '../recording-interfaces';

const run = singleExecution()(
  function (this: RecordingHolder, work: () => Promise<void>) {
    return work();
  },
  {} as ClassMethodDecoratorContext<RecordingHolder>,
);

/**
 * For what is done with a recording as a whole: it comes one after the other, since a rename waits for its drive. By its turn the
 * recording may have another id, or have left the project.
 */
export const inTurn = (holder: RecordingHolder, work: () => Promise<void>): Promise<void> => run.call(holder, work);

/**
 * For a rename: it also comes after all renames that were asked for before, whichever recordings they are of. A name that a recording has
 * given up is free for the next one then.
 */
export function inTurnOfRenames(
  holder: RecordingHolder,
  datasetPaths: DatasetIdMap,
  work: () => Promise<void>,
): Promise<void> {
  const ownTurn = new PromiseWithResolve();
  const done = datasetPaths.inTurn(() => ownTurn.promise.then(work));
  return inTurn(holder, () => {
    ownTurn.resolve();
    return done;
  });
}
