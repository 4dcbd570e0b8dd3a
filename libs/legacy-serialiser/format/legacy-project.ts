/** The document of an old project folder. It lives only until it is written back in the current form. */
import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { objectNoRefs, objectOrRef } from 'libs/persistence/references';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import { createSimpleSchema } from 'libs/serialiser/model-schema';
import { primitive } from 'libs/serialiser/primitive';
import { list, object } from 'libs/serialiser/prop-types';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { current } from '../current-models';
import { wholeObject } from '../stored-forms';
import type { LegacySerialiserRecording } from './legacy-recording';
import { LegacySerialiserViews } from './legacy-views';

/**
 * data is optional, so a handler has to check for it before it reads the ids, as RecordingsBase
 * does.
 */
export interface ProjectEvent {
  type: string;
  data?: { oldId: string; newId: string };
}

interface ProjectModel {
  onEvent?(event: ProjectEvent, project: unknown): void;
}

const ProjectModelSchema = createSimpleSchema({ id: primitive(), model: objectOrRef() });

@persistableClass('ProjectModels')
export class LegacySerialiserProjectModels extends Persistable {
  @varnSerializable(list(object(ProjectModelSchema)))
  accessor _persistedItems: { id: string; model: ProjectModel }[] = [];

  /**
   * Gives the first model stored under the id, or undefined when there is none. A later item with
   * the same id is not reached here, though onEvent still calls it.
   */
  get(id: string): ProjectModel | undefined {
    return this._persistedItems.find(item => item.id === id)?.model;
  }

  /** A model that fails does not keep the event from the others. */
  onEvent(event: ProjectEvent, project: unknown): void {
    for (const { id, model } of this._persistedItems) {
      // Each call gets its own handleError, so the loop can go on to the next model. A model
      // without onEvent is skipped by the optional call.
      handleError(() => model.onEvent?.(event, project), {
        type: 'notify and log',
        id: kProjectErrorNotificationId,
        title: `An error occurred with the '${id}' feature`,
        errorMessage: error =>
          `Problem encountered when sending an event to the project model ${id}, event: ${event.type}. ` +
          `Error was: ${error}. Continuing.`,
      });
    }
  }
}

@persistableClass('RecordingHolder')
export class LegacySerialiserRecordingHolder extends Persistable {
  @varnSerializable() accessor recordingId = '';
  /** Present once the recording is open. */
  _recording: LegacySerialiserRecording | undefined;
  /**
   * Kept as unknown and passed on unread to the function that prepares the recording.
   */
  private dependencies: unknown;

  setDependencies(dependencies: unknown): void {
    this.dependencies = dependencies;
  }

  /**
   * Call setDependencies first, or undefined is passed on. The work is done by a function obtained
   * through current, and this method does not set _recording itself.
   */
  async initForUpgrade(): Promise<void> {
    await current('prepareRecordingForUpgrade')(this.recordingId, this.dependencies);
  }

  /**
   * Does nothing to a recording that is not open, so a second call after a successful one has no
   * effect. If the recording's own dispose throws, the promise rejects and _recording stays set.
   */
  async dispose(): Promise<void> {
    this._recording?.dispose();
    this._recording = undefined;
  }
}

/** The project model "DeviceRecording". */
@persistableClass('Recordings')
export class RecordingsBase extends Persistable implements ProjectModel {
  @varnSerializable(list(objectNoRefs())) accessor recordingHolders: LegacySerialiserRecordingHolder[] = [];

  /**
   * Covers open recordings only, in the order of their holders. The empty array makes flatMap drop
   * a holder that has none: of three holders with just the second open, the result has one entry.
   */
  get allRecordings(): LegacySerialiserRecording[] {
    return this.recordingHolders.flatMap(({ _recording }) => _recording ?? []);
  }

  onEvent({ type, data }: ProjectEvent): void {
    // Other event types are ignored, as is an id change that comes without its data.
    if (type !== 'DatasetIdChanged' || !data) return;
    // Every holder with the old id is changed, not just the first. With holders 'a', 'b', 'a' and
    // a change from 'a' to 'c', the ids become 'c', 'b', 'c'.
    for (const holder of this.recordingHolders) if (holder.recordingId === data.oldId) holder.recordingId = data.newId;
  }
}

/**
 * Versions 1 to 4 are all accepted and share one layout. Their upgrades are empty, so no value is
 * changed on the way.
 */
const kProjectStateVersions = [1, 2, 3, 4].map(version => ({ version, upgrade: () => {} }));

@persistableClass('ProjectState', [], kProjectStateVersions)
export class LegacySerialiserProjectState extends Persistable {
  @varnSerializable(objectNoRefs()) accessor projectModels = new LegacySerialiserProjectModels();
  @varnSerializable(objectNoRefs()) accessor views = new LegacySerialiserViews();

  // Handed on to the current reader, which would otherwise open the project without them.
  @varnSerializable(wholeObject()) accessor searches: object | undefined;
  @varnSerializable(wholeObject()) accessor groups: object | undefined;
  @varnSerializable(wholeObject()) accessor sidebar: object | undefined;
  @varnSerializable(wholeObject()) accessor uiPersistentStore: object | undefined;
  @varnSerializable() accessor timeDisplayMode: number | undefined;
  @varnSerializable() accessor createdDate: string | undefined;
  @varnSerializable(list()) accessor selectionCalculationClassNames: string[] | undefined;
  @varnSerializable() accessor continuousAutoscale: boolean | undefined;
}

@persistableClass('Project')
export class LegacySerialiserProject extends Persistable {
  @varnSerializable(objectNoRefs()) accessor state = new LegacySerialiserProjectState();

  /**
   * The cast is not checked at run time: it relies on the model stored as 'DeviceRecording' being
   * a RecordingsBase. The result is undefined when the project has no such model.
   */
  get recordings(): RecordingsBase | undefined {
    return this.state.projectModels.get('DeviceRecording') as RecordingsBase | undefined;
  }
  get chartViews(): ProjectModel | undefined {
    return this.state.projectModels.get('Chart');
  }

  onEvent(event: ProjectEvent): void {
    // The recordings come first, so the other models and the views find the new ids in place when
    // they handle the event. The next line sends it to the recordings again as one of the models;
    // after a change from 'a' to 'b' no holder has 'a' any more, so that second pass changes
    // nothing. This direct call is outside handleError, so an error here would stop the rest.
    this.recordings?.onEvent(event);
    this.state.projectModels.onEvent(event, this);
    this.state.views.onEvent(event);
  }

  createSession(): void {}
}

/** The root of the stored document. */
@persistableClass('ProjectHolder')
export class LegacySerialiserProjectHolder extends Persistable {
  @varnSerializable(objectNoRefs()) accessor project = new LegacySerialiserProject();
  @varnSerializable() accessor projectVersion = 0;
}
