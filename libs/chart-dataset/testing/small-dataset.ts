/** A dataset that is only signals with names and subjects, for tests of what refers to them. */
import { None } from 'libs/utility/maybe';
import { cast } from 'libs/varn-testing/partial-impl';
import type { Dataset } from '../dataset';
import { DatasetMetadata } from '../dataset-metadata';
import { DatasetSubjects } from '../dataset-subjects';
import type { DatasetDeviceManager, DatasetRegion, RecordingOfDataset } from '../dataset-types';
import { setRecordingLookup } from '../recording-lookup';
import type { Signal } from '../signal';
import { SignalId } from '../signal-id';
import { SubjectDescriptor } from '../subject-descriptor';

export class SmallSignal {
  subject = new SubjectDescriptor();
  readonly id: SignalId;

  constructor(
    readonly displayName: string,
    index: number,
  ) {
    this.id = SignalId.fromRecorded(index, displayName);
    this.id.id = String(index);
  }
  setSubject(subject: SubjectDescriptor): void {
    this.subject = subject;
  }
}

export class SmallDataset {
  id = 'Recordings/Rat 1.vtxrec';
  blocks = [{}];
  regions: { allRegions: DatasetRegion[] } = { allRegions: [] };
  annotations = None();
  deviceManagerRef: DatasetDeviceManager | undefined;
  subjects = new DatasetSubjects();
  metadata = new DatasetMetadata();
  readonly signals: SmallSignals;
  refreshCalculatedSignalSubjects(): void {}
  setSubjects(subjectOf: (signal: Signal) => SubjectDescriptor): void {
    for (const signal of this.signals.all) signal.setSubject(subjectOf(cast<Signal>(signal)));
  }

  /** Each as "name" or "name/subject"; with subjects, each signal has its own. */
  constructor(...signals: string[]) {
    this.signals = new SmallSignals(signals.map((text, index) => new SmallSignal(text.split('/')[0] ?? '', index)));
    this.subjects.setDependencies(this.typed);
    this.metadata.setDependencies(this.typed);
    this.subjects.onCreate();
    this.subjects.multiSubject = signals.some(text => text.includes('/'));
    signals.forEach((text, index) => {
      this.signals.all[index]?.setSubject(this.subjects.collection.add(text.split('/')[1] ?? ''));
    });
  }

  get typed(): Dataset {
    return cast<Dataset>(this);
  }
  ids(...indices: number[]): SignalId[] {
    return indices.map(index => cast<SmallSignal>(this.signals.all[index]).id);
  }
  get subjectNames(): string[] {
    return this.signals.all.map(({ subject }) => subject.name);
  }

  /** Makes the dataset that of a recording, so that its actions run. */
  record(): () => void {
    const recording: RecordingOfDataset = { id: this.id, name: 'Rat 1', dataset: this.typed };
    return setRecordingLookup(({ id }) => (id === this.id ? recording : undefined));
  }
}

class SmallSignals {
  constructor(readonly all: SmallSignal[]) {}

  get items() {
    return this.all;
  }
  get recorded() {
    return this.all;
  }
  get(id: SignalId) {
    return this.all.find(signal => signal.id.equals(id));
  }
  findAll(name: string, subject?: SubjectDescriptor) {
    return this.all.filter(one => one.displayName === name && (!subject || subject.equals(one.subject)));
  }
  findSignal(name: string, subjectName: string) {
    return this.all.find(one => one.displayName === name && one.subject.nameMatches(subjectName));
  }
  findByZorbelId(id: string) {
    return this.all.find(signal => signal.id.zorbelId === id);
  }
}
