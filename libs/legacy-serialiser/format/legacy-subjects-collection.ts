/*
 * Holds a list of subject descriptors in a nested state record. The state has two stored versions:
 * the first is read through a schema class of its own, the second through the state class itself.
 */
import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { objectNoRefs, objectOrRef } from 'libs/persistence/references';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import { list, object } from 'libs/serialiser/prop-types';
import { LegacySerialiserSubjectDescriptor } from './legacy-subject-descriptor';

export const SubjectsCollectionStateVersions = { First: 1, RemoveObjectOrRef: 2 } as const;

export class LegacySerialiserSubjectsCollectionStateV1 extends Persistable {
  /**
   * A version 1 entry may be a descriptor in full or a reference to one.
   */
  @varnSerializable(list(objectOrRef())) accessor items: LegacySerialiserSubjectDescriptor[] = [];
}

/**
 * The upgrade step is empty because both versions hold the same member, items, with the same
 * descriptors; only the stored form of an entry differs.
 */
@persistableClass(
  'SubjectsCollectionState',
  [],
  [
    { version: SubjectsCollectionStateVersions.First, schema: LegacySerialiserSubjectsCollectionStateV1 },
    { version: SubjectsCollectionStateVersions.RemoveObjectOrRef, upgrade: () => {} },
  ],
)
export class LegacySerialiserSubjectsCollectionState extends Persistable {
  @varnSerializable(list(object(LegacySerialiserSubjectDescriptor)))
  accessor items: LegacySerialiserSubjectDescriptor[] = [];
}

@persistableClass('SubjectsCollection')
export class LegacySerialiserSubjectsCollection extends Persistable {
  @varnSerializable(objectNoRefs()) accessor state = new LegacySerialiserSubjectsCollectionState();
}
