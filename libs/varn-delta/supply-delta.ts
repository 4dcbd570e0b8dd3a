/** Gives datasets their delta reference. To be imported once by a window that opens recordings, before it opens one. */
import { setDatasetParts } from 'libs/chart-dataset/dataset-parts';
import { DeltaStart } from './delta-start';

setDatasetParts({
  deltaStart: { create: () => new DeltaStart(), read: record => DeltaStart.read(record) },
});
