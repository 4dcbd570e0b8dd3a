import { singleExecution } from 'libs/utility/single-execution';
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
