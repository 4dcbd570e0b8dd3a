/*
 * Stores a choice of channels and regions for one subject of a recording. Plain values enter
 * through the constructor or setFromObj and are wrapped for storage; the getters unwrap them
 * again. The wrapping keeps apart an absent list and an empty one. Version 1 differs only in how
 * the state is stored, so its upgrade has nothing to convert.
 */
import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { objectNoRefs, objectOrRef } from 'libs/persistence/references';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import { list } from 'libs/serialiser/prop-types';
import { LegacySerialiserSubjectDescriptor } from './legacy-subject-descriptor';

/** A list that may be absent, which a stored list cannot be. */
@persistableClass('PersistedStringArray')
export class LegacySerialiserPersistedStringArray extends Persistable {
  @varnSerializable(list()) accessor array: string[] = [];

  /**
   * undefined stays undefined, while an empty array is truthy and gets a wrapper with an empty
   * list. The array is copied, so later changes to the caller's array do not reach the stored one.
   */
  static from(array: readonly string[] | undefined): LegacySerialiserPersistedStringArray | undefined {
    return array && Object.assign(new LegacySerialiserPersistedStringArray(), { array: [...array] });
  }
}

@persistableClass('SubjectSetModelState')
export class LegacySerialiserSubjectSetModelState extends Persistable {
  @varnSerializable() accessor recordingId = '';
  @varnSerializable(objectNoRefs()) accessor subject: LegacySerialiserSubjectDescriptor | undefined;
  /**
   * An undefined wrapper means that no list was given, which is not the same as a wrapper around
   * an empty list.
   */
  @varnSerializable(objectNoRefs()) accessor _channels: LegacySerialiserPersistedStringArray | undefined;
  @varnSerializable(objectNoRefs()) accessor _regions: LegacySerialiserPersistedStringArray | undefined;

  get regions(): string[] | undefined {
    return this._regions?.array;
  }
  set regions(regions: string[] | undefined) {
    this._regions = LegacySerialiserPersistedStringArray.from(regions);
  }
}

export interface PlainSubjectSet {
  recordingId?: string;
  subject?: LegacySerialiserSubjectDescriptor;
  channels?: string[];
  regions?: string[];
}

export const SubjectSetModelVersions = { First: 1, UpgradeToNoRefs: 2 } as const;

/**
 * In version 1 the state could be an object or a reference to one; from version 2 it is read as an
 * object without references.
 */
export class LegacySerialiserSubjectSetModelV1 extends Persistable {
  @varnSerializable(objectOrRef()) accessor state: LegacySerialiserSubjectSetModelState | undefined;
}

export const persistableSubjectSetModel = () =>
  persistableClass(
    'SubjectSet',
    [],
    [
      { version: SubjectSetModelVersions.First, schema: LegacySerialiserSubjectSetModelV1 },
      { version: SubjectSetModelVersions.UpgradeToNoRefs, upgrade: () => {} },
    ],
  );

/** Some channels and regions of one subject in a recording. */
@persistableSubjectSetModel()
export class LegacySerialiserSubjectSet extends Persistable {
  @varnSerializable(objectNoRefs()) accessor state = new LegacySerialiserSubjectSetModelState();

  constructor(set?: PlainSubjectSet) {
    super();
    // Without an argument the state keeps its defaults: no subject, channels or regions.
    if (set) this.setFromObj(set);
  }

  /**
   * Fields left out are not all treated alike. A missing recordingId or subject keeps the present
   * value, whereas missing channels or regions clear theirs. Passing just { channels: ['x'] }
   * therefore keeps the recording and subject, sets one channel and removes the regions.
   */
  setFromObj({ recordingId, subject, channels, regions }: PlainSubjectSet): void {
    if (recordingId) this.state.recordingId = recordingId;
    // Stores a new descriptor with the same name, so renaming the caller's one later does not
    // change this set. Tags are not carried over.
    if (subject) this.state.subject = LegacySerialiserSubjectDescriptor.from(subject);
    this.state._channels = LegacySerialiserPersistedStringArray.from(channels);
    this.state.regions = regions;
  }

  get recordingId(): string {
    return this.state.recordingId;
  }
  get subject(): LegacySerialiserSubjectDescriptor | undefined {
    return this.state.subject;
  }
  get channels(): string[] | undefined {
    return this.state._channels?.array;
  }
  get regions(): string[] | undefined {
    return this.state.regions;
  }
  set regions(regions: string[] | undefined) {
    this.state.regions = regions;
  }
}
