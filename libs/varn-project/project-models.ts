import type { Deserialize } from 'libs/persistence/load';
import { isPersistable } from 'libs/persistence/persistable';
import { getProjectPluginReadWrite } from 'libs/persistence/read-write';
import { type Serialize, varnPreSerialize } from 'libs/persistence/save';
import { getServicesAccess } from 'libs/service-api/services';
import {
  doHandleError,
  getErrorObject,
  type HowToHandle,
  handleError,
  handleErrorAsync,
  kProjectErrorNotificationId,
} from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { action, computed, observableShallow, reaction } from 'mobx';
import { z } from 'zod';
import { kDeviceRecordingId } from './known-models';
import type { ActionPhase, ProjectEvent, RecordingAction } from './project-events';
import type { FullProject } from './project-interfaces';
import type { ProjectModel, ProjectModelProvider } from './project-model';

/** Stored numbers: never change one. */
export enum ProjectModelsVersions {
  RemoveObjectOrRef = 2,
  RemoveReadouts = 3,
  Latest = 3,
}

const kReadoutsId = 'Project Readouts';

export const ProjectModelsSchema = z.object({
  version: z.number(),
  _persistedItems: z.array(z.object({ id: z.string(), model: z.unknown() })),
});

export type StoredProjectModels = z.infer<typeof ProjectModelsSchema>;

export interface ModelEntry {
  /** That of the provider. */
  readonly id: string;
  /** Absent when its class is not in this program, or only an older one. */
  readonly model?: ProjectModel;
  /** Of an absent model: what the next save writes. */
  readonly unreadRecord?: unknown;
}

type Present = ModelEntry & { readonly model: ProjectModel };

/**
 * The models of a project in the order in which they were made. Each hook reaches every model once: when one fails, the
 * user is told which feature is in trouble, and the others go on.
 */
export class ProjectModels {
  @observableShallow accessor items: ModelEntry[] = [];
  /** Of models that could not be made. Whoever opens the project again tries again. */
  private readonly failedIds = new Set<string>();
  private stopFollowingServices: (() => void) | undefined;

  constructor(private readonly servicesAccess = getServicesAccess()) {}

  static read(project: FullProject, record: StoredProjectModels, deserialize: Deserialize): ProjectModels {
    const models = new ProjectModels(project.servicesAccess);
    const hasReadouts = record.version <= ProjectModelsVersions.RemoveObjectOrRef;
    models.items = record._persistedItems
      .filter(({ id }) => !(hasReadouts && id === kReadoutsId))
      .map(({ id, model }) => readEntry(id, model, project, deserialize));
    return models;
  }

  /**
   * Fails when a model cannot be written: a project without the model's state must not take the place of the one in the
   * file.
   */
  write(serialize: Serialize): StoredProjectModels {
    return {
      version: ProjectModelsVersions.Latest,
      _persistedItems: this.stored.map(entry => ({ id: entry.id, model: writeEntry(entry, serialize) })),
    };
  }

  async preSerialize(): Promise<void> {
    for (const { model } of this.present) if (isPersistable(model)) await varnPreSerialize(model);
  }

  /** For a new project. It also gets the models of services that are defined while it is open. */
  onCreate(project: FullProject): void {
    this.refreshFromServices(project);
    for (const entry of this.present) create(entry, project);
    this.stopFollowingServices?.();
    this.stopFollowingServices = reaction(
      () => this.newProviders,
      () => this.addAnyNewProjectModels(project),
    );
  }

  onLoad(project: FullProject): void {
    for (const { id, model } of this.present) {
      handleError(
        () => model.onLoad?.(project),
        trouble(`The '${id}' feature not loaded`, `loading the project model ${id}`),
      );
    }
  }

  onZorbelLoadComplete(project: FullProject): void {
    for (const { id, model } of this.present) {
      handleError(
        () => model.onZorbelLoadComplete?.(project),
        trouble(`The '${id}' feature not loaded`, `calling onZorbelLoadComplete on the project model ${id}`),
      );
    }
  }

  /** All get the same event, so that one can mark it for those after it. */
  onEvent(event: ProjectEvent, project: FullProject): void {
    for (const { id, model } of this.present)
      handleError(() => model.onEvent?.(event, project), eventTrouble(id, event));
  }

  /** One model after the other. */
  async onEventAsync(event: ProjectEvent, project: FullProject): Promise<void> {
    for (const { id, model } of this.present) {
      if (model.onEventAsync)
        await handleErrorAsync(() => model.onEventAsync?.(event, project), eventTrouble(id, event));
    }
  }

  onAction(userAction: RecordingAction, phase: ActionPhase, project: FullProject): void {
    const priority = ({ model }: Present) => model.onActionPriority ?? 0;
    for (const { id, model } of this.present.toSorted((a, b) => priority(b) - priority(a))) {
      handleError(
        () => model.onAction?.(userAction, phase, project),
        trouble(
          `An error occurred in the '${id}' feature`,
          `sending an action to the project model ${id}, action: ${userAction.type}`,
        ),
      );
    }
  }

  dispose(): void {
    this.stopFollowingServices?.();
    for (const { id, model } of this.present) {
      handleError(() => model.dispose?.(), {
        type: 'warn and log',
        errorMessage: message => `The project model ${id} was not disposed: ${message}`,
      });
    }
  }

  /** Those of the highest priority first, then in the order of the services. */
  @computed get availableProviders(): readonly ProjectModelProvider[] {
    return this.servicesAccess.services
      .flatMap(({ models }) => models ?? [])
      .filter(({ modelFactory }) => modelFactory)
      .toSorted((a, b) => (b.priority ?? 0) - (a.priority ?? 0));
  }

  @computed get newProviders(): readonly ProjectModelProvider[] {
    return this.availableProviders.filter(({ id }) => !this.getEntry(id));
  }

  /** Nothing when the project has the model, or when it cannot be made. */
  createModel(project: FullProject, provider: ProjectModelProvider | undefined): Present | undefined {
    if (!provider || this.getEntry(provider.id) || this.failedIds.has(provider.id)) return undefined;
    const { id, modelFactory } = provider;
    const model = handleError(
      () => modelFactory?.(project),
      creationTrouble(id),
      () => void this.failedIds.add(id),
    );
    return model && { id, model };
  }

  /** Makes the models that are missing and leaves the others alone. */
  @action refreshFromServices(project: FullProject): void {
    for (const provider of this.newProviders) {
      const entry = this.createModel(project, provider);
      if (entry) this.items.push(entry);
    }
  }

  /** A stored project gets the models of services that it has never met, and those that are not stored. */
  @action addAnyNewProjectModels(project: FullProject): void {
    for (const provider of this.newProviders) {
      const entry = this.createModel(project, provider);
      if (!entry) continue;
      if (provider.persisted) {
        log(`Upgrading existing project: '${project.path}', adding new service project model: ${entry.id}`);
      }
      this.items.push(entry);
      create(entry, project);
    }
  }

  @action addProjectModel(entry: ModelEntry): void {
    this.items.push(entry);
  }

  getEntry(id: string): ModelEntry | undefined {
    return this.items.find(entry => entry.id === id);
  }

  get(id: string): ProjectModel | undefined {
    return this.getEntry(id)?.model;
  }

  /** What stands in place of models that could not be read. */
  get unreadRecords(): unknown[] {
    return this.items.flatMap(({ model, unreadRecord }) => (model ? [] : [unreadRecord]));
  }

  /** What a save writes. */
  get stored(): ModelEntry[] {
    return this.items.filter(({ model }) => !model || isStored(model));
  }

  /** A copy: hooks may add models. */
  private get present(): Present[] {
    return this.items.filter((entry): entry is Present => entry.model !== undefined);
  }
}

/** What cannot be read, as that of a later version, stays as it was stored. */
function readEntry(id: string, record: unknown, project: FullProject, deserialize: Deserialize): ModelEntry {
  const typeId = (record as ProjectModel | null)?._typeId_;
  const reader = typeId === undefined ? undefined : getProjectPluginReadWrite(typeId);
  try {
    return { id, model: (reader ? reader.read(project, record, deserialize) : deserialize(record)) as ProjectModel };
  } catch (thrown) {
    // A project without its recordings would take their files for strangers.
    if (id === kDeviceRecordingId) throw thrown;
    const error = getErrorObject(thrown);
    log(`The project model ${id} is kept as it was stored, since it could not be read: ${error.message}`);
    doHandleError(error, unreadable(id));
    return { id, unreadRecord: record };
  }
}

export function writeEntry({ id, model, unreadRecord }: ModelEntry, serialize: Serialize): unknown {
  if (!model) return unreadRecord;
  const writer = model._typeId_ === undefined ? undefined : getProjectPluginReadWrite(model._typeId_);
  if (writer) return writer.write(model, serialize);
  try {
    return serialize(model);
  } catch (cause) {
    throw new Error(`The '${id}' feature could not be saved: ${getErrorObject(cause).message}`, { cause });
  }
}

const isStored = (model: ProjectModel): boolean => isPersistable(model) || model._typeId_ !== undefined;

const create = ({ id, model }: Present, project: FullProject): void =>
  void handleError(() => model.onCreate?.(project), creationTrouble(id));

const creationTrouble = (id: string): HowToHandle =>
  trouble(`The '${id}' feature is not working`, `creating the project model ${id}`);

const unreadable = (id: string): HowToHandle => ({
  type: 'notify and log',
  id: kProjectErrorNotificationId,
  title: `The '${id}' feature is missing`,
  errorMessage: () =>
    'What the project has stored for it cannot be read. It stays in the project as it is, and the rest can be used.',
});

const eventTrouble = (id: string, event: ProjectEvent): HowToHandle =>
  trouble(
    `An error occurred with the '${id}' feature`,
    `sending an event to the project model ${id}, event: ${event.type}`,
  );

const trouble = (title: string, when: string): HowToHandle => ({
  type: 'notify and log',
  id: kProjectErrorNotificationId,
  title,
  errorMessage: message => `Problem encountered when ${when}. Error was: ${message}. Continuing.`,
});
