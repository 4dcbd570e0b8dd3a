import { BlocksViewScrollbar } from 'libs/blocks-view/blocks-view-scrollbar';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { kChartViewPropertiesTitle } from 'libs/localisation/common-text-constants';
import type { Deserialize } from 'libs/persistence/load';
import { registerRecordingPlugin } from 'libs/persistence/read-write';
import { getServices } from 'libs/service-api/services';
import { runUserAction } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import { ChannelDescriptors } from 'libs/varn-channels/channel-descriptors';
import { AutoScaleAction, SetDefaultScaleAction, SetYRangeAction } from 'libs/varn-channels/channel-scale-actions';
import type { LaneUserActionHandler } from 'libs/varn-channels/channels-interfaces';
import type { DisplayConfig } from 'libs/varn-channels/display-config';
import {
  OverviewChannelsModel,
  StandardChannelsModel,
  type StoredStandardChannels,
} from 'libs/varn-channels/interactivity/standard-channels-model';
import type { Dimensions, LayoutRules } from 'libs/varn-layout/layout-rules';
import { kChartViewPanelIndex } from 'libs/varn-layout/project-layout';
import type { ResizablePanelBase } from 'libs/varn-layout/resizable-panel-base';
import { getProject } from 'libs/varn-project/project-access';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectView } from 'libs/varn-project/views';
import type { Recording } from 'libs/varn-recordings/recording';
import type { SamplingEventsListener } from 'libs/varn-recordings/recording-interfaces';
import { Selection } from 'libs/varn-selection/selection';
import { kActiveChartViewPropertiesId } from 'libs/varn-state/ui-store';
import { action, compareStructural, computedStruct, observableRef, reaction, runInAction } from 'mobx';
import { getProjectAnnotationsModel } from 'services/annotation/annotation-interfaces';
import type { AnnotationsProjectModel } from 'services/annotation/annotations-project-model';
import type { Recordings } from 'services/device-recording/recordings';
import { recordingsOf } from 'services/device-recording/recordings-of';
import {
  ChartViewPersistable,
  type ChartViewPersistState,
  kChartViewModelTypeId,
  parseChartView,
} from './chart-view-persistable';
import { getChartViewAccess } from './models/chart-view-access';
import { kChartViewId } from './models/chart-view-interfaces';
import { kOverviewHeight } from './pane/chart-pane-constants';
import { TimeAxisModel } from './pane/components/time-axis/models/index';
import { RecordingsPickerModel } from './recordings-picker-model';
import { withServiceViewPlugins } from './with-service-view-plugins';

export interface ChartViewModelOptions {
  /** Whose lanes and channels the new view shows. */
  existing?: ChartViewImpl;
  /** The first channels are those signals of the file that have data. */
  populateChannelsForImportFile: boolean;
  includeRecordingsPicker: boolean;
}

export const kDefaultChartViewModelOptions: Readonly<ChartViewModelOptions> = {
  populateChannelsForImportFile: false,
  includeRecordingsPicker: false,
};

let sChartViewId = 1;

class ChartViewBase extends ChartViewPersistable implements ProjectView, SamplingEventsListener {
  readonly type = kChartViewId;
  readonly key = `Chart View ${sChartViewId++}`;
  readonly propertiesId = kActiveChartViewPropertiesId;
  readonly propertiesTitle = kChartViewPropertiesTitle;
  readonly supportsRecording = true;
  readonly options: ChartViewModelOptions;
  /** The strip that shows the whole recording. */
  readonly overview: OverviewChannelsModel;
  readonly userActionsHandler: LaneUserActionHandler;
  @observableRef accessor recording: Recording | undefined;
  recordingsRef: Recordings | undefined;
  scrollbar: BlocksViewScrollbar | undefined;
  @observableRef accessor timeAxis: TimeAxisModel | undefined;
  recordingsPicker: RecordingsPickerModel | undefined;
  annotationAccess: AnnotationsProjectModel | undefined;
  setContinuousAutoscale: (isOn: boolean) => void = () => {};
  getContinuousAutoscale: () => boolean = () => false;
  private autorunDisposer: (() => void) | undefined;

  constructor(subjectSet: SubjectSet, options: Partial<ChartViewModelOptions> = {}) {
    super();
    this.userActionsHandler = makeUserActionHandler(this);
    this.options = { ...kDefaultChartViewModelOptions, ...options };
    this.subjectSetRef = subjectSet;
    this.overview = this.makeOverviewChannels();
    if (options.existing) this.state = options.existing.sharedState;
  }

  get sharedState(): ChartViewPersistState {
    return this.state;
  }
  /** Heights are set without a step of the history. */
  get changesWithoutActions(): readonly object[] {
    const { heightsSetByHand = {}, channelDescriptorAtMaximumHeightId: maximised } =
      this.state._main?.layoutInteractivity.state ?? {};
    return Object.keys(heightsSetByHand).length > 0 || maximised ? [{ heightsSetByHand, maximised }] : [];
  }

  makeMainChannels(): StandardChannelsModel {
    return new StandardChannelsModel();
  }
  makeOverviewChannels(): OverviewChannelsModel {
    return new OverviewChannelsModel();
  }
  makeRecordingsPicker(project: FullProject): RecordingsPickerModel | undefined {
    const { recordingsRef } = this;
    const chartViews = getChartViewAccess(project);
    if (!recordingsRef || !chartViews) return undefined;
    const { searches, groups } = project;
    return new RecordingsPickerModel(chartViews.uaNavigateToSubjectSet, searches, groups, recordingsRef, chartViews);
  }

  // What it shows

  get dataset(): Dataset {
    return this.requireRecording().dataset;
  }
  private requireRecording(): Recording {
    return requireExists(this.recording, 'The chart view is used before it has its recording');
  }
  get subjectSet(): SubjectSet {
    if (!this.subjectSetRef) throw new Error();
    return this.subjectSetRef;
  }

  @action setRecording(recording: Recording): void {
    this.recording = recording;
    if (this.subjectSetRef) this.subjectSetRef.recordingId = recording.id;
  }
  /** Both stacks of lanes show that part of the recording. */
  show(subjectSet: SubjectSet): void {
    this.subjectSet.setFromObj(subjectSet);
  }
  setExternalDependencies(project: FullProject): void {
    this.recordingsRef = recordingsOf(requireFullProject(project));
  }

  // Beginnings

  /** For a view that has never been stored. */
  @action onCreate(project?: FullProject): void {
    const recording = this.requireRecording();
    const channelDescriptors = new ChannelDescriptors(recording, this.getFirstSignalNames());
    channelDescriptors.onCreate(recording);
    if (channelDescriptors.all.length === 0) channelDescriptors.addEmpty();
    this.state.channelDescriptors = channelDescriptors;
    this.state._main = this.makeMainChannels();
    this.init(recording, project);
  }

  private getFirstSignalNames(): string[] {
    const { dataset } = this;
    if (!this.options.populateChannelsForImportFile) return this.subjectSet.getSignalSet(dataset).names;
    return dataset.signals.recorded.flatMap(({ id, displayName }) => (dataset.channelHasData(id) ? displayName : []));
  }

  /** For one that was read, when its recording is open, and again when it is first shown. */
  @action onLoad(project?: FullProject): void {
    const recording = this.requireRecording();
    this.init(recording, project);
    this.state.channelDescriptors?.onLoad(recording);
  }

  /** It was read, and with it the lanes' view of time. */
  onDeserializeComplete(): void {
    this.scrollbar?.dispose();
    this.scrollbar = new BlocksViewScrollbar(this.main.blocksView);
  }

  init({ dataset }: Recording, project?: FullProject): void {
    if (project) this.setExternalDependencies(project);
    this.state._main ??= this.makeMainChannels();
    const { main, overview, channelDescriptors, userActionsHandler, subjectSetRef } = this;
    main.setDependencies(dataset, channelDescriptors, userActionsHandler, subjectSetRef);
    overview.setDependencies(dataset, channelDescriptors, userActionsHandler, subjectSetRef);
    if (overview.data) overview.data.isOverview = true;
    this.scrollbar ??= new BlocksViewScrollbar(main.blocksView);
    (dataset.deltaStart as Partial<RegistersRecording>).registerChannel?.(this.requireRecording());
    if (!project) return;
    this.timeAxis = new TimeAxisModel(main, project);
    this.annotationAccess = getProjectAnnotationsModel(project);
    if (this.options.includeRecordingsPicker) {
      this.recordingsPicker = this.makeRecordingsPicker(project);
      this.recordingsPicker?.setActiveSubjectSet(subjectSetRef);
    }
    this.getContinuousAutoscale = () => project.continuousAutoscale;
    this.setContinuousAutoscale = action(isOn => {
      project.continuousAutoscale = isOn;
    });
  }

  // Life

  /** It is shown, now or again. */
  resume(): void {
    const recording = this.requireRecording();
    this.setupReactions();
    recording.resume();
    this.updateSamplingRegistration();
    this.main.resume();
    this.overview.resume();
  }
  suspend(): void {
    this.recording?.suspend();
    this.disposeReactions();
    this.removeSamplingRegistration();
    this.state._main?.suspend();
    this.overview.suspend();
  }
  dispose(): void {
    this.suspend();
    this.scrollbar?.dispose();
    this.state._main?.dispose();
    this.overview.dispose();
  }
  /** Ends sampling. */
  stop(): void {
    this.recording?.stop();
  }

  setupReactions(): void {
    this.disposeReactions();
    this.autorunDisposer = reaction(
      () => this.overviewPaneDimensions,
      ({ w, h }) => this.overview.resize(w, h),
      { fireImmediately: true, equals: compareStructural },
    );
    this.updateSamplingRegistration();
    this.refreshViewPlugins();
  }
  disposeReactions(): void {
    this.autorunDisposer?.();
    this.autorunDisposer = undefined;
  }
  refreshViewPlugins(): void {}

  // Its place

  getDefaultLayoutRules(): Partial<LayoutRules> {
    return { w: 'stretch', h: 'stretch', order: kChartViewPanelIndex, id: kChartViewId };
  }
  get layout(): ResizablePanelBase | undefined {
    return getProject()?.views.getLayoutById(kChartViewId);
  }
  @computedStruct get overviewPaneDimensions(): Dimensions {
    const { layout } = this;
    if (!layout) return { w: 0, h: 0 };
    return { w: layout.dimensions.w - this.main.headerPlusSubjectStripWidth, h: kOverviewHeight };
  }

  setDisplayConfig(config: Partial<DisplayConfig>): void {
    runInAction(() => {
      for (const lanes of [this.main, this.overview]) lanes.displayConfig = { ...lanes.displayConfig, ...config };
    });
  }

  /** The channel is "ALL", the engine's id of a signal, or the name of signals or of a subject. */
  setSelectionAPI(startBlock: number, startOffset: number, endBlock: number, endOffset: number, channel: string): void {
    const { dataset, main } = this;
    const signals = SignalSet.create(dataset);
    signals.setFromZorbelChannelId(channel);
    const { descriptorsRef } = main.collection;
    const channels =
      channel === 'ALL' ? 'ALL' : descriptorsRef.all.filter(({ signalIds }) => signals.intersects(signalIds));
    const start = makeTickPosition(startBlock, startOffset);
    const end = makeTickPosition(endBlock, endOffset);
    main.setSelection(new Selection(dataset, descriptorsRef, start, end, channels));
  }

  // Sampling: the lanes in which the user works come first.

  updateSamplingRegistration(): void {
    this.removeSamplingRegistration();
    this.recording?.addSamplingEventsListener(this);
  }
  removeSamplingRegistration(): void {
    this.recording?.removeSamplingEventsListener(this);
  }

  onRecordingStarted(): void {
    this.lookAgain();
  }
  onRecordEnd(): void {
    this.lookAgain();
  }
  onRecordingStopped(): void {
    this.lookAgain();
  }
  private lookAgain(): void {
    this.main.lookAgain();
    this.overview.lookAgain();
  }
  onRecordingUpdate(): void {
    this.main.onRecordingUpdate();
    this.overview.onRecordingUpdate();
  }
  onRecordingUpdateSlow(): void {
    this.main.onRecordingUpdateSlow();
    this.overview.onRecordingUpdateSlow();
  }
  onRecordingUpdateVerySlow(): void {
    this.main.onRecordingUpdateVerySlow();
    this.overview.onRecordingUpdateVerySlow();
  }
}

interface RegistersRecording {
  registerChannel(recording: Recording): void;
}

/** Changes of a lane's scale are actions of the recording that the view shows at that moment. */
const makeUserActionHandler =
  (chartView: { readonly recording: Recording | undefined }): LaneUserActionHandler =>
  (...[kind, , inputs]) => {
    const { recording } = chartView;
    if (!recording) return undefined;
    switch (kind) {
      case 'set-y-range':
        return runUserAction(() => new SetYRangeAction(recording, inputs));
      case 'set-default-scale':
        return runUserAction(() => new SetDefaultScaleAction(recording, inputs));
      case 'set-auto-scale':
        return runUserAction(() => new AutoScaleAction(recording, inputs));
    }
    return undefined;
  };

/**
 * The chart of one recording, stored with it: its channels, the lanes that show them, the overview and the time axis. It
 * follows the recording while it is shown, that is between `resume` and `suspend`.
 */
export class ChartViewImpl extends withServiceViewPlugins(getServices(), kChartViewId)(ChartViewBase) {
  /** Another view of the same lanes. */
  static fromExisting(existing: ChartViewImpl, subjectSet: SubjectSet): ChartViewImpl {
    return new ChartViewImpl(subjectSet, { existing });
  }

  static read(recording: Recording, record: unknown, deserialize: Deserialize): ChartViewImpl {
    const { _main, subjectSetRef, channelDescriptors } = parseChartView(record);
    const chartView = new ChartViewImpl(SubjectSet.read(subjectSetRef));
    if (_main) chartView.state._main = StandardChannelsModel.read(_main as StoredStandardChannels, deserialize);
    chartView.state.channelDescriptors = ChannelDescriptors.read(recording, channelDescriptors, deserialize);
    if (chartView.state._main?.created) chartView.onDeserializeComplete();
    return chartView;
  }

  override refreshViewPlugins(): void {
    this.refresh();
  }
}

registerRecordingPlugin<Recording, ChartViewImpl>(kChartViewModelTypeId, {
  read: (recording, record, deserialize) => ChartViewImpl.read(recording, record, deserialize),
  write: (chartView, serialize) => chartView.write(serialize),
});
