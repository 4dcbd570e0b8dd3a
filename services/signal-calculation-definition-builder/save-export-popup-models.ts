/** The popups that keep a copy of the calculation that is being built: in the project's library, or in a file. */
import { getPath } from 'libs/file-utility/path';
import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { getSanitizedClassName } from 'libs/signal-calculation-graph/calculation-function-string-sanitize';
import { calculationGraphToJS, kReservedNames } from 'libs/signal-calculation-graph/save-calculation-graph';
import { ModalProjectUndoHistory } from 'libs/undohistory/modal-undo-history';
import { ToggleShowing } from 'libs/utility/toggle-showing';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { action, actionBound, observable, runInAction } from 'mobx';
import { kCalculationFileFilters } from 'services/saved-custom-calcs/saved-custom-calcs-interfaces';
import type { SavedCustomCalcsProjectModel } from 'services/saved-custom-calcs/saved-custom-calcs-project-model';
import { findUsedSavedCalculations } from 'services/saved-custom-calcs/used-saved-calculations';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { getShell } from 'shell/page/current-shell';
import { getExportedContent, type UsedCalculation } from './calculation-file';

/**
 * What both popups share: the name as typed and as usable, the description, the reasons not to go
 * on, and an undo history that lasts from open to close.
 */
abstract class SaveExportCalcPopupModelBase extends ToggleShowing {
  /** As typed, but for characters that no calculation can have in its name. */
  @observable private accessor typedName = '';
  @observable accessor description = '';
  /**
   * Present just while the popup is open.
   */
  private history: ModalProjectUndoHistory | undefined;

  constructor(protected readonly calculation: SignalCalculation) {
    super();
  }

  protected get definition(): CalculationDefinition {
    return this.calculation.definition;
  }
  /** One that a calculation can have. */
  get name(): string {
    // Derived at each reading and never stored, so it cannot fall out of step with what was typed.
    return getSanitizedClassName(this.typedName);
  }
  /** Unusual spaces are easily pasted and never seen: they stay until the user has been told. */
  get shownName(): string {
    return this.typedName;
  }
  get anyWarning(): string | undefined {
    // The two differ when the sanitizer still changes something that updateName has let through.
    return this.shownName === this.name ? undefined : 'Invalid characters will be replaced with an underscrore';
  }
  /** The button waits, and nothing is said about it. */
  get blockOnEmptyName(): boolean {
    return this.name === '';
  }
  /**
   * The first reason found is the one shown. Subclasses ask this getter before they add a reason
   * of their own.
   */
  get anyError(): string | undefined {
    if (this.calculation.outputSignals.length === 0) return 'Cannot save a calculation that has no valid outputs.';
    if (!kReservedNames.includes(this.name) && this.name !== 'module') return undefined;
    return 'This word has a meaning of its own in calculations. Choose another name.';
  }

  @action updateName(text: string): void {
    // Replaces while the user types: "a-b" becomes "a_b", and "2x" becomes "_2x", as a name cannot
    // start with a digit. White space other than the plain space passes here.
    this.typedName = text.replace(/[^A-Za-z0-9_\s]| /g, '_').replace(/^(?=[0-9])/, '_');
  }
  @action updateDescription(text: string): void {
    this.description = text;
  }

  /** What is done here stays done, also when the calculation itself is then dropped. */
  @actionBound override open(): void {
    super.open();
    this.history ??= new ModalProjectUndoHistory();
    this.history.start();
  }
  @actionBound override close(): void {
    // Closing a popup that was never opened finds no history and skips this. The next opening
    // makes a new one.
    this.history?.discard();
    this.history = undefined;
    super.close();
  }
}

export class SaveCalcPopupModel extends SaveExportCalcPopupModelBase {
  constructor(
    private readonly library: SavedCustomCalcsProjectModel,
    calculation: SignalCalculation,
  ) {
    super(calculation);
  }

  override get anyError(): string | undefined {
    const { all } = this.definition.functions;
    // The lower-case form is looked up too, so "Scale" is refused where "scale" exists.
    const isTaken = all.has(this.name) || all.has(this.name.toLowerCase());
    return super.anyError ?? (isTaken ? 'A calculation with this name already exists.' : undefined);
  }

  /**
   * Does not look at anyError itself: the form blocks the button and the Enter key.
   */
  @actionBound save(): void {
    const { name, description, definition } = this;
    // Name and text are taken before the name is emptied below. The addition is not awaited, so
    // the popup closes at once.
    void this.library.uaAdd(name, description, calculationGraphToJS(name, definition.graph, true, description));
    this.updateName('');
    this.close();
  }
}

export class ExportCalcPopupModel extends SaveExportCalcPopupModelBase {
  /** Since the popup opened. */
  @observable accessor exportedFilePath: Path | undefined;
  /** Why the last export has written nothing. */
  @observable accessor failure: string | undefined;

  override get anyError(): string | undefined {
    // The file holds the used calculations beside this one, so their names must differ.
    const isUsed = this.dependentCustomCalculations.some(({ name }) => name === this.name);
    return super.anyError ?? (isUsed ? 'The calculation uses a saved one of this name.' : undefined);
  }
  /** They go into the file as well. */
  get dependentCustomCalculations(): UsedCalculation[] {
    // Those without source text are left out.
    return findUsedSavedCalculations(this.definition).flatMap(({ name, jsString }) =>
      jsString ? [{ name, functionJs: jsString }] : [],
    );
  }

  /** Some inputs of functions have fixed values, which whoever uses the file cannot change. */
  get considerUsingParameters(): boolean {
    // A node lists just the inputs that are connected. Scale with its value connected and its
    // factor typed has one of two, which makes this true.
    return this.definition.graph.functionNodes.some(({ inputs, state }) => inputs.length !== state.func.inputs.length);
  }

  generateExportContent(): string {
    const { name, description, definition } = this;
    // Empty content means there is nothing to write, and both ways of exporting stop on it.
    if (name === '') return '';
    const text = calculationGraphToJS(name, definition.graph, false, description);
    return getExportedContent(name, text, this.dependentCustomCalculations);
  }

  /**
   * Errors end up in failure, where the popup shows them, so the promise can be left unawaited.
   */
  async export(): Promise<void> {
    try {
      // Made before the dialog opens, so the file gets the calculation as it was when the export
      // began.
      const content = this.generateExportContent();
      if (!content) return;
      const { filePath } = await getShell().dialogs.saveFile({
        defaultPath: `*/${this.name}`,
        filters: kCalculationFileFilters,
      });
      // No path means that the user chose none: earlier results stay as they are.
      if (filePath !== undefined) this.write(filePath, content);
    } catch (error) {
      // After an await the code is no longer inside an action, so the changes need one of their
      // own. The path is cleared so that an earlier success does not stand beside the failure.
      runInAction(() => {
        this.exportedFilePath = undefined;
        this.failure = getErrorObject(error).message;
      });
    }
  }
  /**
   * Takes a given path instead of asking. An error in writing goes to the caller and does not set
   * failure.
   */
  exportToFilePath(filePath: Path): string {
    const content = this.generateExportContent();
    if (content) this.write(filePath, content);
    return content;
  }

  showExportedFileInFolder(): void {
    if (this.exportedFilePath !== undefined) void getHost().reveal(this.exportedFilePath);
  }
  get exportedFileName(): string | undefined {
    return this.exportedFilePath && getPath().basename(this.exportedFilePath);
  }

  @actionBound override close(): void {
    // Forgets the name and the outcome of the last export, so the next opening starts without
    // them.
    this.updateName('');
    this.exportedFilePath = undefined;
    this.failure = undefined;
    super.close();
  }

  @action private write(filePath: Path, content: string): void {
    // Comes first: if it throws, the lines below do not report a success.
    getHost().writeText(filePath, content);
    this.exportedFilePath = filePath;
    this.failure = undefined;
  }
}
