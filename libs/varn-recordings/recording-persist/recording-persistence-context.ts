import { PersistenceContextImpl, type PersistenceContextOptions } from 'libs/persistence/persistence-context';

/** For reading the record of a recording, which does not hold its id. */
export class RecordingPersistenceContextImpl extends PersistenceContextImpl {
  constructor(
    readonly recordingId: string,
    options?: PersistenceContextOptions,
  ) {
    super(options);
  }
}
