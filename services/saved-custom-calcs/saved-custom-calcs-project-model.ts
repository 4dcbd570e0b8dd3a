/*
 * Keeps saved calculations in two places: as stored items, and as functions that other
 * calculations can call and that the engine is told of. Adding and removing change both, while
 * items loaded with a project are registered when it initializes. Changes by users go through
 * undoable actions, which call back into add and remove. An import runs as a task that reads the
 * file, performs such an action and reports the outcome. The project must be given by onCreate or
 * onLoad before any of this needs it.
 */
import { list, objectNoRefs, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import {
  findNamesOfUsedCustomFunctions,
  type SavedCalculations,
} from 'libs/signal-calculation-definition/used-saved-calculations';
import {
  belongsToCalculation,
  type VarnCalculationFunction,
} from 'libs/signal-calculation-functions/calculation-function';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import {
  type CalculationFunctionsProvider,
  getCalculationFunctionsCollection,
} from 'libs/signal-calculation-functions/calculation-functions-access';
import { userAction } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import { handleError, handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import type { ActionPhase, ProjectEvent, RecordingAction } from 'libs/varn-project/project-events';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModel } from 'libs/varn-project/project-model';
import type { Recording } from 'libs/varn-recordings/recording';
import { getTaskManager } from 'libs/varn-tasks/varn-task-manager';
import { action, observableShallow } from 'mobx';
import { recordingsOf } from 'services/device-recording/recordings-of';
import type { Path } from 'shell/host/host';
import { ImportCalculationTask } from './import-calculation-task';
import { readCalculationFile } from './read-calculation-file';
import { SavedCalc } from './saved-calc';
import { manageSavedCalculationConflicts } from './saved-calculation-conflicts';
import { AddCustomCalcAction, ImportCustomCalcAction } from './saved-custom-calcs-actions';
import { kSavedCustomCalcsProjectModel, kSavedCustomCalcsService } from './saved-custom-calcs-interfaces';
import { showImportNotification } from './saved-custom-calcs-notifications';

interface Options {
  /** The engine does not learn of them. */
  suppressAddToZorbel?: boolean;
}

/** The library of calculations that a project's users have saved or imported. All calculations can call them by name. */
@persistableClass(kSavedCustomCalcsProjectModel)
export class SavedCustomCalcsProjectModel
  extends Persistable
  implements ProjectModel, SavedCalculations, CalculationFunctionsProvider
{
  readonly name = kSavedCustomCalcsService;
  /** In the order in which they were added. */
  @varnSerializable(list(objectNoRefs())) @observableShallow accessor items: SavedCalc[] = [];
  /**
   * Not stored: it is set anew each time the project is created or loaded.
   */
  private openProject: FullProject | undefined;

  constructor(
    private readonly givenFunctions?: CalculationFunctions,
    private readonly options: Options = {},
  ) {
    super();
  }

  /**
   * Looked up at each access, so the shared collection need not exist yet when a model is
   * constructed.
   */
  get functions(): CalculationFunctions {
    return this.givenFunctions ?? getCalculationFunctionsCollection();
  }
  get project(): FullProject {
    return requireExists(this.openProject, 'The saved calculations belong to no project yet');
  }
  /** One that cannot be read any more is reported, and keeps nothing from the others. */
  get publicFunctions(): readonly VarnCalculationFunction[] {
    // A failing item yields an empty list, which flatMap drops: of three items with one
    // unreadable, two functions remain.
    return this.items.flatMap(item => handleError(() => item.toCalc(), notLoaded(item)) ?? []);
  }

  onCreate(project: FullProject): void {
    this.openProject = project;
  }
  onLoad(project: FullProject): void {
    this.openProject = project;
  }

  /** Before the recordings open, whose calculations may use them. */
  async onEventAsync({ type }: ProjectEvent): Promise<void> {
    if (type !== 'ProjectDidInitialize') return;
    const { functions } = this;
    for (const item of this.items) {
      // Each item has its own error handling, so a broken one does not stop the loop. Awaiting
      // them in turn registers them in the order of the library.
      await handleErrorAsync(async () => {
        const calculation = item.toCalc();
        functions.add(calculation);
        if (!this.options.suppressAddToZorbel) await functions.addToZorbel(calculation);
      }, notLoaded(item));
    }
  }
  /** Only a recording from elsewhere can have been made with other calculations. An undo takes away what it has brought along. */
  onAction({ type, recording }: RecordingAction, phase: ActionPhase): void {
    // The other recording actions go on to the steps below, which differ by phase.
    if (type === 'CreateRecordingAction' || type === 'DeleteRecordingAction') return;
    const { dataset } = recording as Recording;
    const calculations = getSignalCalculations(dataset);
    if (phase.type === 'do') manageSavedCalculationConflicts(recording as Recording);
    // The undo has removed what the recording brought along, so a redo must put it back before its
    // signals can use it.
    if (phase.type === 'redo') calculations.addAnyMissingSavedCalcsToProject();
    if (phase.type !== 'undo') return;
    // Collected from the recordings that are still open. If this one brought along A and B, and
    // another recording uses B, only A is removed.
    const stillUsed = new Set(recordingsOf(this.project).openedRecordings.flatMap(namesOfUsedIn));
    for (const name of calculations.broughtAlong) if (!stillUsed.has(name)) this.remove(name);
  }
  dispose(): void {
    // Only the functions go. The items stay, as they are the stored content of the project.
    for (const { name } of this.items) this.functions.remove(name);
  }

  // The library

  find(name: string): SavedCalc | undefined {
    return this.items.find(item => item.name === name);
  }
  has(name: string): boolean {
    return this.find(name) !== undefined;
  }

  /** Why the name cannot be used. */
  checkForNameClashes(name: string): string | undefined {
    // The library is checked first, because its items are registered as functions too and would
    // otherwise pass the test below as belonging to a calculation.
    if (this.has(name)) return `Cannot re-add custom function. Name: ${name}`;
    const known = this.functions.all.get(name);
    // A function that belongs to a calculation does not block the name; any other known function
    // does.
    if (!known || belongsToCalculation(known)) return undefined;
    return `Cannot add custom function with the same name as a built in function. Name: ${name}`;
  }

  /**
   * Throws for a clash or an unusable text, in both cases before anything has changed. That is why
   * the calculation is made before the item joins the list.
   */
  @action add(name: string, description: string, functionJs: string): void {
    const clash = this.checkForNameClashes(name);
    if (clash) throw new Error(clash);
    const item = SavedCalc.create(name, description, functionJs);
    const calculation = item.toCalc();
    this.items = [...this.items, item];
    this.functions.add(calculation);
    // Not awaited, so that add stays synchronous for the actions that call it. The engine may
    // learn of the calculation later, and a failure there is handled separately and does not take
    // the item back.
    if (!this.options.suppressAddToZorbel) void handleErrorAsync(() => this.functions.addToZorbel(calculation));
  }
  /**
   * Expects the name of a library item: the collection is told to drop the function whether or not
   * an item was found.
   */
  @action remove(name: string): void {
    this.items = this.items.filter(item => item.name !== name);
    this.functions.remove(name);
  }

  /**
   * Only builds the action. The decorator has it carried out, and its do then calls add.
   */
  @userAction uaAdd(name: string, description: string, functionJs: string) {
    return new AddCustomCalcAction(this.project, { name, description, functionJs });
  }
  @userAction uaImport(filePath: Path, importedCalcs: readonly SavedCalc[]) {
    return new ImportCustomCalcAction(this.project, { filePath, importedCalcs });
  }

  // Files

  readAndImport(filePath: Path): void {
    // The task is passed as a factory because constructing it already starts the import.
    getTaskManager().addTask('Import calculation', () => new ImportCalculationTask(filePath, this));
  }
  /** All calculations of the file, or none. The user is told what came of it. */
  async doReadAndImport(filePath: Path): Promise<void> {
    // The reader needs only yes or no, so the reason for a clash is reduced to whether there is
    // one. Names of built-in functions count as taken too.
    const read = readCalculationFile(filePath, name => this.checkForNameClashes(name) !== undefined);
    // Awaited, so success is announced only after the calculations are in the library.
    if (read.type === 'read') await this.uaImport(filePath, read.calculations);
    showImportNotification(read.type === 'read' ? 'succeeded' : read.type);
    // Thrown after the notification, so that the task that called this also ends with an error.
    if (read.type !== 'read') throw new Error(read.message);
  }
}

/**
 * A name appears once for each use, so it can repeat; onAction collects the names in a set.
 */
const namesOfUsedIn = ({ dataset }: Recording): string[] =>
  getSignalCalculations(dataset).all.flatMap(({ definition }) => findNamesOfUsedCustomFunctions(definition));

/**
 * Each read of publicFunctions tries a broken item again. The key with its name keeps the same
 * failure from being reported every time, while another broken item still gets its own report.
 */
const notLoaded = ({ name }: SavedCalc) =>
  ({
    type: 'notify and log',
    id: kProjectErrorNotificationId,
    title: `The saved calculation '${name}' could not be loaded`,
    onceOnly: `saved calculation ${name}`,
  }) as const;
