import { objectOrRef, Persistable, persistableClass, varnSerializable } from 'libs/persistence';
import { type PropSchema, SKIP } from 'libs/serialiser/model-schema';
import { action, computed, observable } from 'mobx';

enum Versions {
  First = 1,
  RemoveMetadata = 2,
}

class ActivePropertiesImplV1 extends Persistable {
  @varnSerializable(unneeded(objectOrRef())) accessor metadata: unknown;
  @varnSerializable() accessor _id: string | undefined;
}

/** Which properties view the sidebar shows, and of which recording. Saved with the project. */
@persistableClass(
  'ActiveProperties',
  [],
  [
    { version: Versions.First, schema: ActivePropertiesImplV1 },
    { version: Versions.RemoveMetadata, upgrade: () => {} },
  ],
)
export class ActiveProperties extends Persistable {
  @varnSerializable() @observable accessor _id: string | undefined;
  @varnSerializable() @observable accessor activePropertiesRecordingId: string | undefined;

  @computed get id(): string | undefined {
    return this._id;
  }

  /** Without an id, the sidebar shows no properties. */
  @action set(id?: string): void {
    this._id = id;
  }

  @action setActiveRecording(recordingId?: string): void {
    this.activePropertiesRecordingId = recordingId;
  }
}

/** Reads an object only for others that refer to it. Its class may be gone by now. */
function unneeded(type: PropSchema): PropSchema {
  return {
    ...type,
    deserializer: (json, done, ...rest) => {
      try {
        type.deserializer(json, () => {}, ...rest);
      } catch {
        // nothing refers to it either
      }
      done(undefined, SKIP);
    },
  };
}
