/** The person or animal from which signals are recorded, known by name alone. */
import { localise } from 'libs/localisation/localise';
import { normaliseName } from 'libs/utility/alike-names';
import { observable } from 'mobx';
import { z } from 'zod';

export const kSubjectPrefix = localise('subject-descriptor.subjectprefix.text', 'Subject:');
export const kNoSubjectText = localise('subject-descriptor.no-subject', 'No subject');
export const kMixedSubjectsText = localise('subject-descriptor.mixed-subjects', 'Mixed subjects');

/** Stored numbers: never change one. */
export enum SubjectDescriptorVersions {
  UpgradeState = 2,
  UseReadWrite = 3,
  RemoveNotSet = 4,
  Latest = 4,
}

const kOldNoSubject = 'not set';

export const SubjectDescriptorSchema = z.discriminatedUnion('version', [
  z.object({
    state: z.object({ name: z.string() }),
    version: z.literal(SubjectDescriptorVersions.UpgradeState),
  }),
  z.object({ name: z.string(), version: z.literal(SubjectDescriptorVersions.UseReadWrite) }),
  z.object({ name: z.string(), version: z.literal(SubjectDescriptorVersions.RemoveNotSet) }),
]);

export type StoredSubjectDescriptor = z.infer<typeof SubjectDescriptorSchema>;

/** Blanks count; capitals do not, nor whether an accent is a character of its own. */
export const subjectNameMatches = (a: string, b: string): boolean => normaliseName(a) === normaliseName(b);

/** The name is in lower case; the empty one stands for no subject. Several signals may share a descriptor. */
export class SubjectDescriptor {
  @observable private accessor storedName: string;

  constructor(name = '') {
    this.storedName = normaliseName(name);
  }

  static from(other: SubjectDescriptor | undefined): SubjectDescriptor {
    return new SubjectDescriptor(other?.name);
  }

  static read(record: StoredSubjectDescriptor): SubjectDescriptor {
    const name = 'state' in record ? record.state.name : record.name;
    const isOld = record.version < SubjectDescriptorVersions.RemoveNotSet;
    return new SubjectDescriptor(isOld && name === kOldNoSubject ? '' : name);
  }

  get name(): string {
    return this.storedName;
  }
  set name(name: string) {
    this.storedName = normaliseName(name);
  }

  get hasSubject(): boolean {
    return this.name !== '';
  }

  get displayName(): string {
    if (!this.hasSubject) return kNoSubjectText;
    return this.nameMatches(kMixedSubjectsText) ? kMixedSubjectsText : this.name;
  }
  get prefixedDisplayName(): string {
    return this.hasSubject ? `${kSubjectPrefix} ${this.displayName}` : kNoSubjectText;
  }
  get inputFieldName(): string {
    return this.name;
  }

  nameMatches(name: string): boolean {
    return subjectNameMatches(this.name, name);
  }
  /** No descriptor is equal to one without a name. */
  equals(other: SubjectDescriptor | undefined): boolean {
    return other ? this.nameMatches(other.name) : !this.hasSubject;
  }

  write(): StoredSubjectDescriptor {
    return { name: this.name, version: SubjectDescriptorVersions.Latest };
  }
}
