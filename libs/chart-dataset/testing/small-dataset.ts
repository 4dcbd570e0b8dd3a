/** A dataset in memory, without an engine and devices, for tests of what refers to signals. */
import { Dataset } from '../dataset';
import { DatasetSysHolder } from '../dataset-sys-holder';
import { setRecordingLookup } from '../recording-lookup';
import type { SignalId } from '../signal-id';

/** Each signal as "name" or "name/subject"; with subjects, each signal has its own. */
export function makeSmallDataset(...signals: string[]): Dataset {
  const dataset = new Dataset(DatasetSysHolder.create('', signals.length));
  const { subjects } = dataset;
  subjects.setMultiSubject(signals.some(text => text.includes('/')));
  dataset.signals.all.forEach((signal, index) => {
    const [name = '', subject = ''] = signals[index]?.split('/') ?? [];
    signal.setSubject(subjects.collection.add(subject));
    signal.setName(name);
  });
  dataset.id = 'Recordings/Rat 1.vtxrec';
  return dataset;
}

export const idsOf = ({ signals }: Dataset, ...indices: number[]): SignalId[] =>
  indices.flatMap(index => signals.all[index]?.id ?? []);

/** Makes the dataset that of a recording, so that its actions run. The returned function ends it. */
export const recordInto = (dataset: Dataset): (() => void) =>
  setRecordingLookup(({ id }) => (id === dataset.id ? { id, name: 'Rat 1', dataset } : undefined));
