import { ScrollOrigin } from 'libs/blocks-view/scroll-origin';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { SubjectSet, SubjectSetSchema } from 'libs/chart-dataset/subject-set';
import { TickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';
import { supplyCurrentModels } from 'libs/legacy-serialiser/current-models';
import type { Deserialize } from 'libs/persistence/load';
import { registerProjectPlugin } from 'libs/persistence/read-write';
import type { Serialize } from 'libs/persistence/save';
import { notifyServices } from 'libs/service-api/service-api';
import { ServiceEvents } from 'libs/service-api/service-api-interfaces';
import { navigationUserAction } from 'libs/undohistory/navigation-history';
import { untrackedUserAction } from 'libs/undohistory/untracked-user-action';
import { getAnnotationStore, type LaneAnnotation } from 'libs/varn-channels/annotations/annotation-store';
import { type DisplayConfig, DisplayConfigSchema, kDefaultDisplayConfig } from 'libs/varn-channels/display-config';
import type { ChartAccess } from 'libs/varn-project/known-models';
import { findOpenRecording } from 'libs/varn-project/open-recording';
import { getProject } from 'libs/varn-project/project-access';
import type { ActionPhase, ProjectEvent, RecordingAction } from 'libs/varn-project/project-events';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { SingleViewHost } from 'libs/varn-project/single-view-host';
import type { Recording } from 'libs/varn-recordings/recording';
import { Selection } from 'libs/varn-selection/selection';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { action, observableRef, runInAction, when } from 'mobx';
import type { ComponentType } from 'react';
import { recordingsOf } from 'services/device-recording/recordings-of';
import { z } from 'zod';
import {
  NavigateToAnnotationAction,
  NavigateToRegionAction,
  SetDisplayConfigAction,
  SwitchToSubjectAction,
} from './chart-navigation-actions';
import { createChartViewComponent } from './chart-view';
import { ChartViewImpl } from './chart-view-impl';
import { followNamesInChart } from './follow-names';
import { StepsInSight } from './follow-steps';
import { getChartViewAccess } from './models/chart-view-access';
import { kChartViewId } from './models/chart-view-interfaces';
import { getUsableChartView, OpenedChartViews } from './opened-chart-views';

/** Stored: never change it. */
const kTypeId = 'ChartProjectModel';

/** Stored numbers: never change one. */
export enum ChartProjectModelVersions {
  PersistConcreteObjects = 1,
}

const ChartProjectModelSchema = z.object({
  _typeId_: z.literal(kTypeId),
  version: z.literal(ChartProjectModelVersions.PersistConcreteObjects),
  activeSubjectSet: SubjectSetSchema.optional(),
  openedViews: z.unknown(),
  displayConfig: DisplayConfigSchema.optional(),
});

export interface ChartAnnotation extends LaneAnnotation {
  readonly dataset: Dataset;
  readonly displayName: string;
}
export interface ChartRegion {
  readonly dataset: Dataset;
  readonly leftTickPos: TickPositionRecord;
  readonly rightTickPos: TickPositionRecord;
}
interface PlacesRegions {
  /** From top to bottom. */
  getPositioningForRegion(region: ChartRegion): readonly { readonly top?: number }[];
}

/**
 * The chart of a project: which recording it shows, and where in it the user is. It gives a chart view to each recording that
 * comes into the project, and to any other when it is first shown.
 */
export class ChartProjectModel extends SingleViewHost implements ChartAccess {
  readonly _typeId_ = kTypeId;
  readonly name = kChartViewId;
  readonly viewType = kChartViewId;
  readonly onActionPriority = 1;
  /** The same for all recordings. */
  @observableRef accessor displayConfig: DisplayConfig = kDefaultDisplayConfig;
  /** What the chart shows, or would show. */
  @observableRef accessor activeSubjectSet: SubjectSet | undefined;
  openedViews = new OpenedChartViews();
  private _project: FullProject | undefined;
  private component: ComponentType | undefined;
  private isNew = false;
  private stopFollowingNames: (() => void) | undefined;
  private stepsInSight: StepsInSight | undefined;

  constructor(readonly uiStore = getUIStore()) {
    super();
    this.uaNavigateToSubjectSet = this.uaNavigateToSubjectSet.bind(this);
  }

  static read(_project: FullProject, record: unknown, deserialize: Deserialize): ChartProjectModel {
    const { activeSubjectSet, openedViews, displayConfig } = ChartProjectModelSchema.parse(record);
    const model = new ChartProjectModel();
    runInAction(() => {
      if (activeSubjectSet) model.activeSubjectSet = SubjectSet.read(activeSubjectSet);
      if (displayConfig) model.displayConfig = displayConfig;
    });
    model.openedViews = deserialize<OpenedChartViews>(openedViews);
    return model;
  }
  write(serialize: Serialize): object {
    return {
      version: ChartProjectModelVersions.PersistConcreteObjects,
      activeSubjectSet: this.activeSubjectSet?.write(),
      openedViews: serialize(this.openedViews),
      displayConfig: this.displayConfig,
      _typeId_: kTypeId,
    };
  }

  get project(): FullProject {
    if (!this._project) throw new Error();
    return this._project;
  }
  /** The one that is shown. */
  get chartView(): ChartViewImpl | undefined {
    return this.view as ChartViewImpl | undefined;
  }
  get canToggleViewVisible(): boolean {
    return this.activeSubjectSet !== undefined;
  }

  // Life

  override onCreate(project: FullProject): void {
    this.isNew = true;
    this.openedViews = new OpenedChartViews();
    this.openedViews.onCreate(project);
    super.onCreate(project);
  }
  override onLoad(project: FullProject): void {
    this._project = project;
    super.onLoad(project);
    this.openedViews.onLoad(project);
    this.stopFollowingNames?.();
    this.stopFollowingNames = followNamesInChart(this);
    this.stepsInSight ??= new StepsInSight(this);
  }
  onZorbelLoadComplete(project: FullProject): void {
    this._project = project;
    if (this.isNew || this.activeSubjectSet) this.chooseOpenRecording(project);
    this.chartView?.resume();
    this.updateChartViewDisplayConfig(this.chartView);
  }
  /**
   * The recording that was shown may not have opened. A project that was stored without this model has chosen none, and may have shown
   * its chart all the same.
   */
  @action private chooseOpenRecording({ recordings }: FullProject): void {
    const chosen = this.activeSubjectSet?.recordingId ?? '';
    if (recordings.get(chosen)) return;
    const open = findOpenRecording(recordings.recordingHolders, recordings.getIndexOfRecording(chosen));
    if (open) this.activeSubjectSet = new SubjectSet({ recordingId: open.recordingId });
  }
  dispose(): void {
    this.stopFollowingNames?.();
    this.stepsInSight?.dispose();
    const { chartView } = this;
    this.closeView();
    chartView?.dispose();
  }

  // Showing the view

  createViewModel(): ChartViewImpl {
    const { activeSubjectSet } = this;
    if (!activeSubjectSet) throw new Error('Cannot create a Chart view when there is no active subject set.');
    const recording = recordingsOf(this.project).get(activeSubjectSet.recordingId);
    if (!recording) throw new Error('Cannot find recording');
    const existing = getUsableChartView(recording);
    const chartView = this.createViewModelForSubjectSet(activeSubjectSet, recording);
    // One that was made for this showing does not follow its recording yet.
    if (chartView !== existing) chartView.resume();
    return chartView;
  }
  /** The same one for all recordings, so that the window keeps what it has drawn around the lanes. */
  createViewComponent(): ComponentType {
    this.component ??= createChartViewComponent(this);
    return this.component;
  }
  override onViewBecameVisible(makeActive: boolean): void {
    if (!makeActive) return;
    this.uiStore?.showActiveChartViewPropertiesInSidebar?.();
    notifyServices(ServiceEvents.kActiveChartViewChanged, this.project);
  }
  override onViewClosed(): void {
    notifyServices(ServiceEvents.kActiveChartViewClosed, this.project);
  }
  setView(): never {
    throw new Error('this should not be hit');
  }

  // Chart views

  createViewModelForSubjectSet(
    subjectSet: SubjectSet,
    recording: Recording,
    populateChannelsForImportFile = false,
  ): ChartViewImpl {
    const { project, openedViews } = this;
    const existing = getUsableChartView(recording);
    if (!existing) {
      // The view starts with the signals that there are. To be told of them later would show each twice.
      if (!populateChannelsForImportFile) recording.dataset.sendDelayedEvents();
      const wholeRecording = new SubjectSet({ recordingId: recording.id });
      const chartView = new ChartViewImpl(wholeRecording, { populateChannelsForImportFile });
      chartView.setRecording(recording);
      chartView.onCreate(project);
      chartView.show(subjectSet);
      openedViews.addToRecording(chartView, recording);
      this.updateChartViewDisplayConfig(chartView);
      return chartView;
    }
    if (!openedViews.openedChartViews.includes(existing)) {
      existing.setRecording(recording);
      existing.onLoad(project);
      openedViews.addToOpenedChartViews(existing);
    }
    existing.show(subjectSet);
    existing.resume();
    this.updateChartViewDisplayConfig(existing);
    return existing;
  }

  getOrCreateChartView(
    recording: Recording,
    project: FullProject,
    populateChannelsForImportFile = false,
  ): ChartViewImpl {
    const existing = getUsableChartView(recording);
    if (existing) return existing;
    recording.dataset.signals.syncWithRecordedSysSignals(); // the new view starts with all of them
    const subjectSet = new SubjectSet({ recordingId: recording.id });
    const chartView = this.createViewModelForSubjectSet(subjectSet, recording, populateChannelsForImportFile);
    chartView.setExternalDependencies(project);
    return chartView;
  }

  getViewForDataset(recordingId: string): ChartViewImpl | undefined {
    return getUsableChartView(this.project.recordings.get(recordingId));
  }

  private removeView(recording: Recording): void {
    const chartView = getUsableChartView(recording);
    if (chartView) {
      chartView.suspend();
      this.views.remove(chartView, true);
    }
    if (this.activeSubjectSet?.recordingId === recording.id) this.activeSubjectSet = undefined;
  }

  // What happens in the project

  @action onAction(
    { type, recording: subject, isUnasked }: RecordingAction,
    phase: ActionPhase,
    project: FullProject,
  ): void {
    const recording = subject as Recording;
    const isNew = type === 'ImportFileAction' || type === 'CreateRecordingDefaultSettingsAction';
    const isRemoved = (phase.type === 'undo') !== (type === 'DeleteRecordingAction');
    if (isRemoved) {
      this.removeView(recording);
      return;
    }
    if (isNew) this.addNewView(recording, project, type === 'ImportFileAction');
    else this.addView(recording, project);
    const subjectSet = new SubjectSet({ recordingId: recording.id });
    // A copy of a large file may end long after it was asked for.
    const comesLater = type === 'ImportFileAction' || type === 'AddRecordingToProjectAction';
    if (comesLater) this.follow(subjectSet);
    else if (!isUnasked) this.navigateToSubjectSet(subjectSet);
  }
  private addNewView(recording: Recording, project: FullProject, isImported: boolean): void {
    const subjectSet = new SubjectSet({ recordingId: recording.id });
    this.createViewModelForSubjectSet(subjectSet, recording, isImported).setExternalDependencies(project);
  }
  /** It may have a chart view already, as a copy of another recording does. */
  private addView(recording: Recording, project: FullProject): void {
    const chartView = this.getOrCreateChartView(recording, project);
    chartView.setRecording(recording);
    chartView.onLoad(project);
  }

  onEvent(event: ProjectEvent): void {
    if (event.type === 'ProjectWillClose') this.openedViews.dispose();
    else if (event.type === 'ActiveItemDidClose') {
      if (!this.chartView || this.chartView === event.data) return;
      this.uiStore?.showActiveChartViewPropertiesInSidebar?.();
      event.handled = true;
    } else if (event.type === 'DatasetIdChanged') this.onDatasetIdChanged(event.data);
    else if (event.type === 'ProjectDidFullyLoad') this.showRunningRecording();
  }
  /** One that has outlived its window has to be seen, with its stimuli, and can be stopped then. */
  private showRunningRecording(): void {
    const running = this.project.recordings.allRecordings.filter(({ isSampling }) => isSampling);
    const shown = running.find(({ id }) => id === this.activeSubjectSet?.recordingId);
    const [first] = running;
    if (!first || (shown && this.viewVisible)) return;
    this.navigateToSubjectSet(new SubjectSet({ recordingId: (shown ?? first).id }));
  }
  @action private onDatasetIdChanged({ oldId, newId }: { oldId: string; newId: string }): void {
    const subjectSets = [this.activeSubjectSet, ...this.openedViews.allChartViews.map(view => view.subjectSetRef)];
    for (const subjectSet of subjectSets) if (subjectSet?.recordingId === oldId) subjectSet.recordingId = newId;
  }

  // Navigation

  @navigationUserAction() uaNavigateToSubjectSet(subjectSet?: SubjectSet) {
    return new SwitchToSubjectAction(this, this.project.recordings, subjectSet);
  }
  @navigationUserAction() uaNavigateToAnnotation(annotation?: ChartAnnotation) {
    return new NavigateToAnnotationAction(this, annotation);
  }
  @navigationUserAction() uaNavigateToRegion(region?: ChartRegion) {
    return new NavigateToRegionAction(this, region);
  }

  @action navigateToSubjectSet(subjectSet?: SubjectSet, makeActive = true): void {
    this.activeSubjectSet = subjectSet;
    this.setViewVisible(subjectSet !== undefined, makeActive);
    notifyServices(ServiceEvents.kActiveChartViewChanged, this.project);
  }
  /**
   * For what was asked for some time ago: another recording that is being sampled, or about to be, stays in the chart, with its
   * "Stop" and its marks.
   */
  private follow(subjectSet: SubjectSet): void {
    const shown = this.viewVisible ? this.chartView?.recording : undefined;
    const isFree = (!shown || shown.idle) && !this.project.recordingInTheMaking;
    if (isFree || shown?.id === subjectSet.recordingId) this.navigateToSubjectSet(subjectSet);
  }
  /** Of the recording that the chart shows. */
  @action showPart(subjectSet: SubjectSet): void {
    this.activeSubjectSet = subjectSet;
    this.chartView?.show(subjectSet);
  }
  @action navigateToAnnotation(annotation?: ChartAnnotation): void {
    if (!annotation) {
      this.setViewVisible(false, false);
      return;
    }
    this.navigateToSubjectSet(new SubjectSet({ recordingId: annotation.dataset.id }));
    this.scrollToAnnotation(annotation);
  }
  @action navigateToRegion(region?: ChartRegion): void {
    this.activeSubjectSet = region && new SubjectSet({ recordingId: region.dataset.id });
    this.setViewVisible(region !== undefined, false);
    if (region) this.scrollZoomToRegion(region);
  }
  /** In the recording that the chart shows. */
  navigateToTickPositionInSubjectSet(_subjectSet: SubjectSet, tickPosition?: TickPosition): void {
    if (!tickPosition) return;
    if (!this.viewVisible) this.setViewVisible(true, true);
    this.zoomScrollToTickPos(tickPosition);
  }

  scrollZoomToRegion(region: ChartRegion): void {
    const { main } = this.chartView ?? {};
    if (!main) return;
    selectPoint(main, region.leftTickPos);
    const { scrollable } = main;
    if (scrollable) {
      onceLaidOut(scrollable, () => scrollable.zoomAndScrollToRange(region.leftTickPos, region.rightTickPos));
    }
    const regions = main.regions as Partial<PlacesRegions> | undefined;
    const top = regions?.getPositioningForRegion?.(region)[0]?.top;
    if (top !== undefined) main.layoutInteractivity.setScrollTop(top);
  }
  /** To the middle of the chart. */
  scrollToAnnotation(annotation: ChartAnnotation): void {
    const { main } = this.chartView ?? {};
    if (!main) return;
    getAnnotationStore(annotation.dataset)?.setActive(annotation);
    selectPoint(main, annotation.tickPos);
    const { scrollable } = main;
    if (!scrollable) return;
    onceLaidOut(scrollable, () => {
      const pixel = scrollable.blockPixelMap.tickPosToVirtualPix(annotation.tickPos);
      scrollable.setLeftEdge(pixel - scrollable.width / 2, ScrollOrigin.UserDriven);
    });
  }
  /** To the left border of the chart. */
  zoomScrollToTickPos(tickPosition: TickPositionRecord): void {
    const scrollable = this.chartView?.main.scrollable;
    scrollable?.setLeftEdge(scrollable.blockPixelMap.tickPosToVirtualPix(tickPosition), ScrollOrigin.UserDriven);
  }

  // What is displayed in the lanes

  @untrackedUserAction uaSetDisplayConfig<Option extends keyof DisplayConfig>(
    option: Option,
    value: DisplayConfig[Option],
  ) {
    return new SetDisplayConfigAction(this, option, value);
  }
  @action setDisplayConfig(config: Partial<DisplayConfig>): void {
    this.displayConfig = { ...this.displayConfig, ...config };
    this.updateChartViewDisplayConfig(this.chartView);
  }
  getDisplayConfig<Option extends keyof DisplayConfig>(option: Option): DisplayConfig[Option] {
    return this.displayConfig[option];
  }
  updateChartViewDisplayConfig(chartView: ChartViewImpl | undefined): void {
    chartView?.setDisplayConfig(this.displayConfig);
  }
}

registerProjectPlugin<FullProject, ChartProjectModel>(kTypeId, {
  read: ChartProjectModel.read,
  write: (model, serialize) => model.write(serialize),
});

supplyCurrentModels({
  getBlocksView: datasetId => {
    const blocksView = getChartViewAccess(getProject())?.getViewForDataset(datasetId)?.main.scrollable;
    if (!blocksView) throw new Error(`The project has no chart view of ${datasetId}`);
    return blocksView;
  },
});

/** In all lanes. */
function selectPoint({ dataset, collection, selections }: ChartViewImpl['main'], place: TickPositionRecord): void {
  const point = TickPosition.from(place);
  selections.selectBeside(new Selection(dataset, collection.descriptorsRef, point, point.clone()));
}

/** A chart that is only now being shown gets its width a moment later, without which nothing has a middle. */
function onceLaidOut(view: { readonly width: number }, place: () => void): void {
  place();
  if (view.width === 0) when(() => view.width > 0, place, { timeout: 2000, onError: () => {} });
}
