/*
 * Describes a subject by its name and, in the oldest data, its tags. The values sit in a separate
 * state object, and the descriptor reads them through getters. An unset name is marked by a fixed
 * text instead of undefined, which both the display name and the comparison take into account.
 */
import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { objectNoRefs, objectOrRef } from 'libs/persistence/references';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import { list } from 'libs/serialiser/prop-types';

/**
 * Also the stored value of an unset name, so changing this text would make old unset names look
 * like real ones.
 */
const kNotSet = 'not set';

@persistableClass('SubjectDescriptorState')
export class LegacySerialiserSubjectDescriptorState extends Persistable {
  @varnSerializable() accessor name = kNotSet;
  /** Of the oldest format; later ones keep a recording's tags in its metadata. */
  @varnSerializable(list(objectOrRef())) accessor _tags: object[] | undefined;
}

/** One subject. The current reader takes it at version 2. */
@persistableClass('SubjectDescriptor', [], [{ version: 1 }, { version: 2, upgrade: () => {} }])
export class LegacySerialiserSubjectDescriptor extends Persistable {
  @varnSerializable(objectNoRefs()) accessor state = new LegacySerialiserSubjectDescriptorState();

  /**
   * Copies the name but not the tags. Without an argument the result is an unset descriptor.
   */
  static from(other?: LegacySerialiserSubjectDescriptor): LegacySerialiserSubjectDescriptor {
    const descriptor = new LegacySerialiserSubjectDescriptor();
    if (other) descriptor.state.name = other.name;
    return descriptor;
  }

  get name(): string {
    return this.state.name;
  }

  get displayName(): string {
    return this.name === kNotSet || !this.name ? 'No subject' : this.name;
  }

  get tags(): object[] | undefined {
    return this.state._tags;
  }

  nameMatches(name: string): boolean {
    return name.toLowerCase() === this.name.toLowerCase();
  }

  /**
   * No descriptor counts as equal to an unset one. Otherwise the names are compared without regard
   * to case, so 'Rat 1' equals 'rat 1'.
   */
  equals(other?: LegacySerialiserSubjectDescriptor): boolean {
    return other ? this.nameMatches(other.name) : this.name === kNotSet;
  }
}
