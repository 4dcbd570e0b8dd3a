/*
 * Keeps stimulator models on the recordings of a project, as extensions, and hosts the one view
 * that shows the model of the active recording. Project actions reach onAction, which makes,
 * renews or disposes a model as its recording comes or goes. onEvent waits until the project is
 * complete and only then lets the models begin, so nothing starts during loading. The getters
 * further down derive from the opened recordings what is stimulating now and what "Start" would
 * stimulate. The project's own record holds nothing but a type id, and importing the module
 * registers how it is read and written.
 */
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { getPath } from 'libs/file-utility/path';
import { kStimulatorViewTitle } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { registerProjectPlugin } from 'libs/persistence/read-write';
import { isExtensible } from 'libs/service-api/api-base';
import { doHandleError, handleErrorAsync } from 'libs/varn-errors/handle-error';
import type { LayoutRules } from 'libs/varn-layout/layout-rules';
import { kStimulatorViewPanelIndex } from 'libs/varn-layout/project-layout';
import type { ResizablePanelBase } from 'libs/varn-layout/resizable-panel-base';
import type { ActionPhase, ProjectEvent, RecordingAction } from 'libs/varn-project/project-events';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModel } from 'libs/varn-project/project-model';
import { SingleViewHost } from 'libs/varn-project/single-view-host';
import type { ProjectView } from 'libs/varn-project/views';
import { findUserOfUnits, getActiveRecording } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { stopUnshownStimuli } from 'libs/zorbel';
import { settle } from 'libs/zorbel/settle';
import { action } from 'mobx';
import { type ComponentType, createElement } from 'react';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import { recordingsOf } from 'services/device-recording/recordings-of';
import { z } from 'zod';
import { StimulatorView } from './components/stimulator-view-later';
import { kStimulatorError } from './stimulator-devices';
import { StimulatorModel } from './stimulator-model';
import type { StimulatorProtocol } from './stimulator-protocol';
import { whileNextStimulusIsUnseen } from './util/stimulator-action';
import {
  findStimulatorModel,
  getStimulatorModel,
  hasUnreadableStimulator,
  kStimulatorModelExtensionId,
  kUnreadableStimulator,
} from './util/stimulator-model-access';
import { kStimulatorViewIdentifier, kStimulatorViewKey } from './util/stimulator-types-and-utilities';

/** Stored: never change it. */
const kTypeId = 'StimulatorProjectModel';
const StimulatorProjectSchema = z.object({ _typeId_: z.literal(kTypeId) });

export const kStimulatorSettingsTitle = localise('stimulator-view.properties.title', 'Stimulator Settings');

/** Shows the stimulator of whatever recording is the active one. */
export class StimulatorViewModel implements ProjectView {
  /**
   * One identifier serves as type, as key and as the id in the default layout rules. The layout
   * getter searches by it too, so changing it in one place alone would leave the view without its
   * layout.
   */
  readonly type = kStimulatorViewIdentifier;
  readonly key = kStimulatorViewIdentifier;
  readonly propertiesId = kStimulatorViewKey;
  readonly propertiesTitle = kStimulatorSettingsTitle;

  constructor(readonly project: FullProject) {}

  /**
   * Asked anew at each access, so the view follows a change of the active recording without being
   * made again.
   */
  get recording(): Recording | undefined {
    return getActiveRecording(this.project);
  }
  get layout(): ResizablePanelBase | undefined {
    return this.project.views.getLayoutById(kStimulatorViewIdentifier);
  }
  getDefaultLayoutRules(): Partial<LayoutRules> {
    return { w: 'stretch', h: 'stretch', order: kStimulatorViewPanelIndex, id: kStimulatorViewIdentifier };
  }
}

/**
 * The stimulator of a project: its view, and a stimulator model for each recording. A recording that leaves the project keeps its
 * model, disposed, from which a new one is made when it comes back.
 */
export class StimulatorProjectModel extends SingleViewHost implements ProjectModel {
  readonly _typeId_ = kTypeId;
  readonly name = kStimulatorViewTitle;
  readonly viewType = kStimulatorViewIdentifier;
  private component: ComponentType | undefined;
  /** Nothing is done again any more that was done before a crash. */
  private isProjectReady = false;

  constructor(readonly project: FullProject) {
    super();
  }

  /**
   * Handed to the plugin registry as a bare function, so it names the class and does not use
   * "this". The parse throws on a record with another type id.
   */
  static read(project: FullProject, record: unknown): StimulatorProjectModel {
    StimulatorProjectSchema.parse(record);
    return new StimulatorProjectModel(project);
  }
  write(): z.infer<typeof StimulatorProjectSchema> {
    return { _typeId_: kTypeId };
  }

  // The view

  get stimulatorViewModel(): StimulatorViewModel | undefined {
    return this.view as StimulatorViewModel | undefined;
  }
  /** It can always be closed, and opened beside whatever the chart can show. */
  get canToggleViewVisible(): boolean {
    return this.viewVisible || (getChartViewAccess(this.project)?.canToggleViewVisible ?? false);
  }
  createViewModel(): StimulatorViewModel {
    return this.stimulatorViewModel ?? new StimulatorViewModel(this.project);
  }
  createViewComponent(): ComponentType {
    // Made once and kept: React takes a new function for a different component, and would unmount
    // the view and lose its state.
    this.component ??= () => createElement(StimulatorView, { host: this });
    return this.component;
  }
  override onViewBecameVisible(makeActive: boolean): void {
    // A view that is opened in the background leaves the properties that the user is looking at
    // alone.
    if (makeActive) showStimulatorProperties();
  }

  // The models of the recordings

  /** The recording's stimulator, or a new one where there is none, or only the ended one. Not while drawing: it changes the recording. */
  @action createStimulatorModelIfNeeded(recording: Recording): StimulatorModel {
    if (!isExtensible(recording)) throw new Error('recording not extensible');
    const existing = recording.hasExtension(kStimulatorModelExtensionId) ? getStimulatorModel(recording) : undefined;
    // Only a model that exists and has not ended is kept. Without one the chain yields undefined,
    // which is not false, so a model is made; an ended one is passed on as the source of the new
    // one.
    const model = existing?.devices.hasEnded === false ? existing : makeStimulator(recording, existing);
    if (model !== existing) {
      // The ended model sits under the same id, so it is taken away before its successor is added.
      recording.removeExtension(kStimulatorModelExtensionId);
      recording.addExtension(kStimulatorModelExtensionId, model);
    }
    // Before the project is ready this is left to onEvent, which begins the models found by then.
    // Afterwards it runs at each call, also for a model that was kept, so begin has to bear being
    // repeated.
    if (this.isProjectReady) model.devices.begin();
    return model;
  }
  hasUnreadableStimulator(recording: Recording): boolean {
    return hasUnreadableStimulator(recording);
  }
  findStimulatorModel(recording: Recording): StimulatorModel | undefined {
    return findStimulatorModel(recording);
  }
  disposeStimulatorModel(recording: Recording): void {
    // The disposed model stays attached to the recording, because the next one is made from what
    // it writes.
    this.findStimulatorModel(recording)?.dispose();
  }

  /** An enabled protocol gets its outputs back with their unit. */
  whyUnitsMustStay(recording: Recording, step: object): string | undefined {
    const isConcerned = this.findStimulatorModel(recording)?.enabledProtocols.length;
    return isConcerned ? whileNextStimulusIsUnseen({ recording }, step) : undefined;
  }

  onAction({ type, recording: subject }: RecordingAction, phase: ActionPhase): void {
    const recording = subject as Recording;
    // Undoing a creation and doing a deletion both take the recording away; doing or redoing a
    // creation and undoing a deletion bring it in. For an undone deletion both sides are true, so
    // the result is false and a model is made.
    const isRemoved = (phase.type === 'undo') !== (type === 'DeleteRecordingAction');
    if (isRemoved) {
      this.disposeStimulatorModel(recording);
      this.closeViewOf(recording);
      return;
    }
    // What it was made after keeps the protocols that cannot be read; a new recording can do without them.
    if (type === 'CreateRecordingAction' && hasUnreadableStimulator(recording)) {
      recording.removeExtension(kStimulatorModelExtensionId);
    }
    // No model is made over an unreadable record, since that would replace it. While the project
    // loads nothing is reported here, as onEvent reports those recordings once loading is
    // complete.
    if (!hasUnreadableStimulator(recording)) this.createStimulatorModelIfNeeded(recording);
    else if (this.isProjectReady) reportUnreadable(recording);
  }
  private closeViewOf({ id }: Recording): void {
    const { stimulatorViewModel } = this;
    if (!stimulatorViewModel) return;
    const { recording: shown } = stimulatorViewModel;
    // The view also closes when no recording is active any more, as the one that was removed may
    // have been the active one.
    if (!shown || shown.id === id) this.closeView();
  }

  onEvent(event: ProjectEvent): void {
    if (event.type === 'ProjectDidFullyLoad' || event.type === 'ProjectDidFullyCreate') {
      // Set before the loop, so that a model made from now on begins at once in
      // createStimulatorModelIfNeeded.
      this.isProjectReady = true;
      const shown = this.recordings.flatMap(recording => this.findStimulatorModel(recording) ?? []);
      for (const { devices } of shown) devices.begin();
      for (const recording of this.recordings) if (hasUnreadableStimulator(recording)) reportUnreadable(recording);
      void this.stopOtherStimuli(shown);
    }
    if (event.type !== 'ActiveItemDidClose' || event.handled || !this.viewVisible) return;
    showStimulatorProperties();
    event.handled = true;
  }

  /**
   * After a crash of the window, what goes on in a project that was not opened again, or in a recording that cannot be read, could be
   * neither seen nor stopped.
   */
  private async stopOtherStimuli(shown: readonly StimulatorModel[]): Promise<void> {
    // These are the recordings whose stimuli may go on. One whose protocols cannot be read has no
    // model, is missing here, and so has its stimuli stopped.
    const ids = shown.map(({ recording }) => recording.id);
    const stopped = await handleErrorAsync(
      () => settle<{ files: string[] }>(done => stopUnshownStimuli(ids, done)),
      kStimulatorError,
    );
    const { basename, dirname, extname } = getPath();
    // When the call fails, the error has been handled already and stopped is undefined, so there
    // is nothing to report.
    for (const file of stopped?.files ?? []) {
      const text = 'The stimuli of “${0}” of the project “${1}” were stopped: nothing shows them any more.';
      // The project is named by the folder two levels above the file: /data/Study/recordings/A.rec
      // gives "A" and "Study".
      const names = [basename(file, extname(file)), basename(dirname(dirname(file)))];
      doHandleError(new Error(localise('stimulator.other-stimuli', text, ...names)), kStimulatorError);
    }
  }

  /** In any recording that samples. */
  get stimulatingProtocols(): { name: string; recording: Recording }[] {
    return this.recordings
      .filter(({ isSampling }) => isSampling)
      .flatMap(recording =>
        (this.findStimulatorModel(recording)?.devices.enabledProtocols ?? [])
          .filter(({ isStimulating }) => isStimulating)
          .map(({ name }) => ({ name, recording })),
      );
  }
  /** What somebody is to feel who presses "Start" now, if that starts anything. */
  get protocolsToStart(): readonly StimulatorProtocol[] {
    const shown = getActiveRecording(this.project);
    // "Start" begins nothing new without an active recording, while that one records or waits for
    // its search, or while another recording has its units.
    if (!shown || shown.isRecording || shown.isWaitingForSearch || findUserOfUnits(shown)) return [];
    return this.findStimulatorModel(shown)?.devices.protocolsToStart ?? [];
  }
  /** In words. Nothing when all would stay silent. */
  get whatStartStimulates(): string | undefined {
    // One output that takes part in the next recording is enough for a protocol to be named; a
    // silent protocol is left out whatever its outputs are.
    const felt = this.protocolsToStart.filter(
      ({ allOutputProxies, silence }) => !silence && allOutputProxies.some(output => output.isInNextRecording),
    );
    if (felt.length === 0) return undefined;
    const names = felt.map(({ name }) => name).join(', ');
    return localise('stimulator-active-outputs.text-before', 'Start will stimulate: ${0}', names);
  }
  isOfShownRecording({ recording }: { recording: Recording }): boolean {
    return recording.id === getActiveRecording(this.project)?.id;
  }
  /** Opens the view in which they can be stopped. */
  showStimulatingProtocols(): void {
    const { stimulatingProtocols } = this;
    const [first] = stimulatingProtocols;
    // Navigates only when the active recording plays nothing itself. If A and B both stimulate and
    // B is active, the view stays with B; if C is active, it goes to A, the first. This comes
    // before the view is opened, which shows the active recording.
    if (first && !stimulatingProtocols.some(one => this.isOfShownRecording(one))) {
      getChartViewAccess(this.project)?.navigateToSubjectSet(new SubjectSet({ recordingId: first.recording.id }));
    }
    this.showStimulator();
  }
  showStimulator(): void {
    if (!this.viewVisible) this.uaSetViewVisible(true);
  }

  dispose(): void {
    for (const recording of this.recordings) this.disposeStimulatorModel(recording);
  }
  private get recordings(): readonly Recording[] {
    return recordingsOf(this.project).openedRecordings;
  }
}

const makeStimulator = (recording: Recording, former: StimulatorModel | undefined): StimulatorModel =>
  former ? StimulatorModel.read(recording, former.write()) : StimulatorModel.create(recording);

const reportUnreadable = ({ name }: Recording): void =>
  doHandleError(new Error(`"${name}": ${kUnreadableStimulator}`), kStimulatorError);

const showStimulatorProperties = (): void => getUIStore()?.activeProperties?.set(kStimulatorViewKey);

registerProjectPlugin<FullProject, StimulatorProjectModel>(kTypeId, {
  read: StimulatorProjectModel.read,
  write: model => model.write(),
});
