/** The stored form of a project. */
import { callOnDeserializeCompleteOnNewObjects, createDeserialize } from 'libs/persistence/load';
import { type PersistenceContext, PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { readPlugins, writePlugins } from 'libs/persistence/plugin-state';
import { createSerialize } from 'libs/persistence/save';
import { readUserAction, type StoredAction } from 'libs/undohistory/stored-actions';
import { writeUserAction } from 'libs/undohistory/user-action-read';
import {
  getErrorObject,
  type HowToHandle,
  handleError,
  kProjectErrorNotificationId,
} from 'libs/varn-errors/handle-error';
import { Groups, GroupsSchema } from 'libs/varn-groups/groups';
import { log } from 'libs/varn-log/log';
import type { UIPersistentStoreImpl } from 'libs/varn-state/ui-persistent-store';
import { z } from 'zod';
import type { ProjectImpl } from './project-impl';
import { IProjectPlugin } from './project-interfaces';
import { ProjectModels, ProjectModelsSchema } from './project-models';
import { getProjectParts, type ProjectSidebar } from './project-parts';
import type { ProjectSessionUndoHistory } from './project-state';
import type { SearchesModel } from './searches-model';
import { reserveObjectNumbers } from './unread-records';
import { Views, ViewsSchema } from './views';

/** Stored numbers: never change one. */
export enum ProjectStateVersions {
  First = 1,
  SelectionMultipleCalcs = 2,
  RemoveDatasets = 3,
  VerticalSidebarLayout = 4,
  PluginsSupport = 5,
  MoveAnnotationVisibility = 6,
  /**
   * Moves along with the highest number above; `writeProject` puts it into the record.
   */
  Latest = 6,
}

/** What is absent keeps the value of a new project. */
const ProjectSchema = z.object({
  views: ViewsSchema,
  searches: z.looseObject({}).optional(),
  groups: GroupsSchema.optional(),
  timeDisplayMode: z.number().optional(),
  sidebar: z.unknown().optional(),
  uiPersistentStore: z.looseObject({}),
  createdDate: z.string().optional(),
  projectModels: ProjectModelsSchema,
  plugins: z.record(z.string(), z.unknown()).optional(),
  selectionCalculationClassNames: z.array(z.string()).optional(),
  continuousAutoscale: z.boolean().optional(),
  sessionUndoHistory: z.object({ actions: z.array(z.unknown()), indexToDoTo: z.number() }).optional(),
  version: z.number().optional(),
});

/** Until `HoistedState` of the file's versions. */
const EnclosedProjectSchema = z.object({ state: ProjectSchema });

/**
 * Derived from the schema, so that the record written and the record read are checked against one
 * shape.
 */
export type StoredProject = z.infer<typeof ProjectSchema>;

/**
 * Gathers the record from the state, with one context for all parts that are serialized. An error
 * from a model that cannot be written is passed on, so no partial record comes back.
 */
export function writeProject(project: ProjectImpl): StoredProject {
  const { state, projectModels, plugins, unknownPlugins, unreadSidebar } = project;
  const context = new PersistenceContextImpl();
  // These parts go into the record just as they were read, with the object numbers they contain.
  // The numbers have to be reserved before the first `serialize`, or new objects could be given
  // the same ones.
  reserveObjectNumbers([projectModels.unreadRecords, unknownPlugins, unreadSidebar], context);
  const serialize = createSerialize(context);
  return {
    views: state.views.write(),
    searches: serialize(state.searches) as StoredProject['searches'],
    groups: state.groups.write(),
    timeDisplayMode: state.timeDisplayMode,
    sidebar: state.sidebar ? serialize(state.sidebar) : unreadSidebar,
    uiPersistentStore: serialize(state.uiPersistentStore) as StoredProject['uiPersistentStore'],
    createdDate: state.createdDate,
    projectModels: projectModels.write(serialize),
    plugins: writePlugins(plugins, unknownPlugins, serialize),
    selectionCalculationClassNames: [...state.selectionCalculationClassNames],
    continuousAutoscale: state.continuousAutoscale,
    sessionUndoHistory: writeHistory(state.sessionUndoHistory, context),
    version: ProjectStateVersions.Latest,
  };
}

/** Fills a project that was made for it. Fails for what is no project. */
export function readProject(project: ProjectImpl, data: unknown): void {
  // The enclosed form is tried first, without throwing. `{ state: { views, … } }` gives its inner
  // part; a record with `views` at the top has no `state` and goes to the plain schema, whose
  // `parse` throws when that does not fit either.
  const enclosed = EnclosedProjectSchema.safeParse(data);
  const record = enclosed.success ? enclosed.data.state : ProjectSchema.parse(data);
  // Shared by everything read below, and needed again at the end to find the objects that were
  // made.
  const context = new PersistenceContextImpl();
  const deserialize = createDeserialize(context);
  const { state } = project;

  state.views = Views.read(record.views);
  if (record.searches) {
    state.searches = deserialize<SearchesModel>(record.searches);
    state.searches.onProjectRead();
  }
  if (record.groups) state.groups = Groups.read(record.groups);
  if (record.timeDisplayMode !== undefined) state.timeDisplayMode = record.timeDisplayMode;
  // Reading is passed as a function, so that `readSidebar` can leave it out or catch its failure.
  // The raw record goes along for the case where no sidebar can be made.
  readSidebar(project, () => deserialize<ProjectSidebar>(record.sidebar), record.sidebar);
  state.uiPersistentStore = deserialize<UIPersistentStoreImpl>(record.uiPersistentStore);
  state.createdDate = record.createdDate ?? '';
  state.projectModels = ProjectModels.read(project, record.projectModels, deserialize);
  // An empty list is treated like an absent one: the calculations already in the state stay, so
  // the selection does not end up with fewer than `kMinEnabledCalcs`.
  if (record.selectionCalculationClassNames?.length) {
    state.selectionCalculationClassNames = record.selectionCalculationClassNames;
  }
  state.continuousAutoscale = record.continuousAutoscale ?? false;
  if (record.sessionUndoHistory) state.sessionUndoHistory = readHistory(record.sessionUndoHistory, context);
  const { plugins, unknownPlugins } = readPlugins(IProjectPlugin, record.plugins ?? {}, deserialize);
  project.plugins = plugins;
  project.unknownPlugins = unknownPlugins;
  // Has to stay last: objects that complete themselves here can then rely on the state and the
  // plugins being in place.
  callOnDeserializeCompleteOnNewObjects(context);
}

/** The tabs of a sidebar are made anew anyway: a damaged one is not worth the project. */
function readSidebar(project: ProjectImpl, read: () => ProjectSidebar | undefined, record: unknown): void {
  const { makeSidebar } = getProjectParts();
  if (!makeSidebar) {
    // Nothing is deserialized in this case. `writeProject` finds no sidebar in the state and
    // writes this record back.
    project.unreadSidebar = record;
    return;
  }
  // A new sidebar is made both when reading fails and when it yields nothing.
  project.state.sidebar = handleError(read) ?? makeSidebar(project.servicesAccess, project.uiStore);
}

interface StoredHistory {
  actions: unknown[];
  indexToDoTo: number;
}

/**
 * Writes all actions, in order, so the index still fits and is stored unchanged.
 */
const writeHistory = (
  { actions, indexToDoTo }: ProjectSessionUndoHistory,
  context: PersistenceContext,
): StoredHistory => ({ actions: actions.map(action => writeUserAction(action, context)), indexToDoTo });

/** Steps cannot be undone or redone past one that is unknown: only those between the current state and it are kept. */
function readHistory({ actions, indexToDoTo }: StoredHistory, context: PersistenceContext): ProjectSessionUndoHistory {
  // An unreadable action leaves a gap instead of being dropped, so that positions still agree with
  // `indexToDoTo`.
  const read = actions.map((record): StoredAction | undefined => {
    try {
      return readUserAction(record, context);
    } catch (error) {
      log(`deserializing action failed: ${getErrorObject(error).message}`);
      return undefined;
    }
  });
  // Example: of A ? C D ? F with `indexToDoTo` 2, the last gap up to 2 is at 1, so `first` is 2;
  // the next gap is at 4, so `end` is 4. C and D are kept. Without a gap before it, -1 + 1 starts
  // at 0.
  const first = read.findLastIndex((action, index) => !action && index <= indexToDoTo) + 1;
  const end = read.findIndex((action, index) => !action && index > indexToDoTo);
  // The slice holds no gaps any more; the filter is there for the type. A negative `end` means no
  // gap follows, and the slice runs to the last action.
  const kept = read.slice(first, end < 0 ? undefined : end).filter(action => action !== undefined);
  if (kept.length < actions.length) {
    // Thrown just to be reported: `handleError` catches it, and the project goes on opening with
    // the shorter history. In the example above it says 4 of 6.
    handleError(() => {
      throw new Error(
        `${actions.length - kept.length} of ${actions.length} steps cannot be undone or redone any more.`,
      );
    }, kShortenedHistory);
  }
  // Shifted by what was cut off in front: 2 becomes 0 in the example, so C is done and D can be
  // redone. If the current action itself is unreadable, the result is -1 and nothing can be
  // undone.
  return { actions: kept, indexToDoTo: indexToDoTo - first };
}

const kShortenedHistory: HowToHandle = {
  type: 'notify and log',
  id: kProjectErrorNotificationId,
  title: 'Some changes can no longer be undone',
};
