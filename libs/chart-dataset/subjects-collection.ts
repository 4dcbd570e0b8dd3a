import { z } from 'zod';
import { SubjectDescriptor, SubjectDescriptorSchema } from './subject-descriptor';

/** Stored numbers: never change one. */
export enum SubjectsCollectionVersions {
  First = 1,
  UseReadWrite = 2,
  Latest = 2,
}

const items = z.array(SubjectDescriptorSchema);

export const SubjectsCollectionSchema = z.discriminatedUnion('version', [
  z.object({ state: z.object({ items }), version: z.literal(SubjectsCollectionVersions.First) }),
  z.object({ items, version: z.literal(SubjectsCollectionVersions.UseReadWrite) }),
]);

export type StoredSubjectsCollection = z.infer<typeof SubjectsCollectionSchema>;

/** Has one descriptor for each name, so that all who ask for a subject share it. */
export class SubjectsCollection {
  constructor(readonly items: SubjectDescriptor[] = []) {}

  static read(record: StoredSubjectsCollection): SubjectsCollection {
    const stored = 'state' in record ? record.state.items : record.items;
    return new SubjectsCollection(stored.map(SubjectDescriptor.read));
  }

  get(name: string): SubjectDescriptor | undefined {
    return this.items.find(item => item.nameMatches(name));
  }

  add(name: string): SubjectDescriptor {
    const existing = this.get(name);
    if (existing) return existing;
    const subject = new SubjectDescriptor(name);
    this.items.push(subject);
    return subject;
  }

  write(): StoredSubjectsCollection {
    return { items: this.items.map(item => item.write()), version: SubjectsCollectionVersions.Latest };
  }
}
