import { action, observable, observableRef } from 'mobx';
import { z } from 'zod';
import type { Dataset } from './dataset';
import type { DatasetRegion } from './dataset-types';
import { SignalSet } from './signal-set';
import { SubjectDescriptor, SubjectDescriptorSchema } from './subject-descriptor';

/** Stored numbers: never change one. */
export enum SubjectSetModelVersions {
  UpgradeToNoRefs = 2,
  UseReadWrite = 3,
  Latest = 3,
}

const names = z.object({ array: z.array(z.string()) }).optional();
const fields = {
  recordingId: z.string(),
  subject: SubjectDescriptorSchema.optional(),
  _channels: names,
  _regions: names,
};

export const SubjectSetSchema = z.discriminatedUnion('version', [
  z.object({ state: z.object(fields), version: z.literal(SubjectSetModelVersions.UpgradeToNoRefs) }),
  z.object({ ...fields, version: z.literal(SubjectSetModelVersions.UseReadWrite) }),
]);

export type StoredSubjectSet = z.infer<typeof SubjectSetSchema>;

export interface PlainSubjectSet {
  recordingId: string;
  subject?: SubjectDescriptor;
  /** Names of signals. */
  channels?: readonly string[];
  /** Names of tags that regions carry. */
  regions?: readonly string[];
}

/** A recording to look at, or a part of it: one subject, some signals, regions with certain tags. */
export class SubjectSet implements PlainSubjectSet {
  @observable accessor recordingId = '';
  @observableRef accessor subject: SubjectDescriptor | undefined;
  @observableRef accessor channels: readonly string[] | undefined;
  @observableRef accessor regions: readonly string[] | undefined;

  /** A set made from another one is a copy. */
  constructor(from: PlainSubjectSet) {
    this.setFromObj(from);
  }

  static read(record: StoredSubjectSet): SubjectSet {
    const { recordingId, subject, _channels, _regions } = 'state' in record ? record.state : record;
    return new SubjectSet({
      recordingId,
      subject: subject && SubjectDescriptor.read(subject),
      channels: _channels?.array,
      regions: _regions?.array,
    });
  }

  write(): StoredSubjectSet {
    const { recordingId, subject, channels, regions } = this;
    return {
      recordingId,
      subject: subject?.write(),
      _channels: channels && { array: [...channels] },
      _regions: regions && { array: [...regions] },
      version: SubjectSetModelVersions.Latest,
    };
  }

  @action setFromObj({ recordingId, subject, channels, regions }: PlainSubjectSet): void {
    this.recordingId = recordingId;
    this.subject = subject && SubjectDescriptor.from(subject);
    this.channels = channels && [...channels];
    this.regions = regions && [...regions];
  }

  getSignalSet(dataset: Dataset): SignalSet {
    const { subject, channels } = this;
    if (!channels) return SignalSet.create(dataset, subject);
    const named = dataset.subjects
      .getSubjectChannels(subject?.name)
      .filter(({ displayName }) => channels.includes(displayName));
    return SignalSet.create(
      dataset,
      named.map(({ id }) => id),
    );
  }

  getAllRegions(dataset: Dataset): DatasetRegion[] {
    const { regions } = this;
    const { ids } = this.getSignalSet(dataset);
    return dataset.regions.allRegions.filter(
      region =>
        (!regions || region.tags.some(({ name }) => regions.includes(name))) && region.signalSet.intersects(ids),
    );
  }

  /** Names the recording alone once it has the subject no more. */
  getDisplayName(dataset: Dataset): string {
    const subject = this.subject && dataset.subjects.items.find(one => one.equals(this.subject));
    return [dataset.metadata.name, subject?.displayName, this.channels?.join(', ')].filter(Boolean).join(' - ');
  }
}
