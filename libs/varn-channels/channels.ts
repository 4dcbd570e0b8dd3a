import { SysEventType } from 'engine/protocol/enums';
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { ScrollableBlocksViewBase } from 'libs/blocks-view/scrollable-blocks-view-base';
import type { Dataset, DatasetEvent } from 'libs/chart-dataset/dataset';
import { subjectDescriptorsAreEqual } from 'libs/chart-dataset/dataset-interfaces';
import type { DatasetAnnotations } from 'libs/chart-dataset/dataset-parts';
import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import type { SubjectSet } from 'libs/chart-dataset/subject-set';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import { isEventSource, type ModelEvent } from 'libs/event-listeners/event-listeners';
import { useExtensionsFromServices, withExtensions } from 'libs/service-api/api-mixins';
import { partitionRange } from 'libs/varn-algorithms/partition-range';
import { getProject } from 'libs/varn-project/project-access';
import type { Selection } from 'libs/varn-selection/selection';
import type { AnyUIStore } from 'libs/varn-state/ui-store-access';
import { isSignalsData } from 'libs/zorbel-sys/zorbel-types';
import { action, computed, observable, observableRef, untracked } from 'mobx';
import { fitWhenUnitsAgree } from './agreed-units-fit';
import { AllLanesAutoscale } from './all-lanes-autoscale';
import type { ChannelDescriptor } from './channel-descriptor';
import type { ChannelDescriptorList, ChannelDescriptorsEvent } from './channel-descriptors-interfaces';
import { ChannelView } from './channel-view';
import type { ChannelsCollection } from './channels-collection';
import { kAllLanes, kLaneHeaderWidth, kLaneHeaderWidthWithScaleOnly, kSubjectStripWidth } from './channels-constants';
import type {
  ChannelsOptions,
  LanesAnnotations,
  LanesData,
  LanesEvents,
  LanesRegions,
  LanesY,
  LaneUserActionHandler,
} from './channels-interfaces';
import { kDefaultChannelsOptions } from './channels-options';
import { ChannelsPersistable } from './channels-persistable';
import { ChannelsView } from './channels-view';
import { type DisplayConfig, kDefaultDisplayConfig } from './display-config';
import { isScaleHeld } from './kept-scale';
import { ChannelsLayoutInteractivity } from './layout/channels-layout-interactivity';
import { hasMixedUnits, MixedUnitsFit } from './mixed-units-fit';
import { keepSelectedChannels } from './selected-channels';
import { LanesSelections } from './selections/lanes-selections';
import { shownPartOf } from './selections/shown-selection';
import { finishAnimations } from './transform-animation';

const kHeaderWidths = { full: kLaneHeaderWidth, 'scale only': kLaneHeaderWidthWithScaleOnly, none: 0 };

let nextId = 1;

/** What the extension mixins derive from; `Channels` is the class to use. */
class ChannelsModel extends ChannelsPersistable {
  /** Tells the models of a window apart. */
  readonly id = nextId++;
  options: ChannelsOptions = kDefaultChannelsOptions;
  @observableRef accessor displayConfig: DisplayConfig = kDefaultDisplayConfig;
  /** Of the lanes area, in pixels. */
  @observable accessor widthPixels = 0;
  @observableRef accessor view: ChannelsView | undefined;
  /** Which lanes of the collection are shown; all without it. */
  subjectSetRef: SubjectSet | undefined;
  userActionHandler: LaneUserActionHandler = () => undefined;

  @observableRef accessor hoveredLane: ChannelView | undefined;
  @observable accessor isMouseOver = false;
  /** The lane whose signals are explained beside it. */
  @observable accessor signalsPanelChannelIndex: number | undefined;
  isDisposed = false;

  events: LanesEvents | undefined;
  data: LanesData | undefined;
  declare readonly regions?: LanesRegions;
  declare readonly uiStore?: AnyUIStore | undefined;

  /** Once a tick length was asked for, each change of the width fits it in again. */
  sizeToInitiallyFit = false;
  sizeToFitTickLength = -1;

  @observableRef private accessor boundDataset: Dataset | undefined;
  private lanesSelections: LanesSelections | undefined;
  private stopListening: (() => void) | undefined;
  private readonly allLanesAutoscale = new AllLanesAutoscale(this);
  private readonly mixedUnitsFit = new MixedUnitsFit();

  constructor(subjectSet?: SubjectSet) {
    super();
    this.subjectSetRef = subjectSet;
  }

  // Parts, which concrete models make

  makeCollection(): ChannelsCollection {
    throw new Error();
  }
  makeBlocksView(_dataset: Dataset): BlocksView {
    throw new Error();
  }
  /** Lays the lanes out in the visible height. */
  resizeLanes(): void {
    throw new Error();
  }
  makeLayoutInteractivity(): ChannelsLayoutInteractivity {
    return new ChannelsLayoutInteractivity();
  }
  makeSelections(): LanesSelections {
    return new LanesSelections(this.asChannels, this.uiStore);
  }
  makeAnnotations(_annotations: DatasetAnnotations): LanesAnnotations | undefined {
    return undefined;
  }
  makeRegions(): LanesRegions | undefined {
    return undefined;
  }
  makeData(): LanesData | undefined {
    return undefined;
  }
  makeEvents(_descriptors: ChannelDescriptorList): LanesEvents | undefined {
    return undefined;
  }
  makeView(collection: ChannelsCollection): ChannelsView {
    return new ChannelsView(collection, this.asChannels);
  }
  makeLane(
    descriptors: ChannelDescriptorList,
    descriptor: ChannelDescriptor,
    blocksView: BlocksView,
    channelsOptions?: ChannelsOptions,
  ): ChannelView {
    const lane = new ChannelView(descriptor, channelsOptions);
    const { asChannels: channels, userActionHandler } = this;
    lane.setDependencies({ blocksView, channels, descriptors, userActionHandler });
    return lane;
  }
  /** For concrete models: everything is in place. */
  init(): void {}

  // Life

  /** Before any other use, and again when the lanes are to show other data; the parts that there are stay. */
  @action setDependencies(
    dataset: Dataset,
    descriptors: ChannelDescriptorList,
    userActionHandler: LaneUserActionHandler,
    subjectSet?: SubjectSet,
  ): void {
    this.stopListening?.();
    this.boundDataset = dataset;
    this.subjectSetRef = subjectSet ?? this.subjectSetRef;
    this.userActionHandler = userActionHandler;
    const lanes = this.asChannels;
    if (!this.created) {
      const annotations = dataset.annotations.unwrapOrUndefined();
      this.onCreate(
        this.makeCollection(),
        this.makeBlocksView(dataset),
        annotations && this.makeAnnotations(annotations),
      );
    }
    const { blocksView, collection } = this;
    this.lanesSelections = this.makeSelections();
    this.layoutInteractivity.setExternalDependencies(lanes);
    blocksView.init(dataset, { blockHeaderTypesFunc: () => dataset.blockHeaderTypes });
    this.annotations?.setDependencies(lanes);
    this.events ??= this.makeEvents(descriptors);
    collection.setDependencies({
      descriptors,
      blocksView,
      channels: lanes,
      channelsView: this.view,
      userActionHandler,
      makeChannel: descriptor => this.makeLane(descriptors, descriptor, blocksView),
    });
    // A new recording has the lanes of another one.
    if (dataset.getNumberOfBlocks() === 0) for (const lane of collection.items) lane.channelViewYState.forgetFits();
    // The settings of another recording bring its selection along without a place.
    if (this.selection && this.selection.startTickPos.blockIndex < 0) this.clearSelection();
    this.selection?.setDependencies(dataset, descriptors);
    this.updateLanesView();
    this.data ??= this.makeData();
    this.data?.init(); // again for another dataset, whose data it must hear of
    this.listenTo(dataset, descriptors, blocksView.scrollable);
    this.init();
  }

  private listenTo(
    dataset: Dataset,
    descriptors: ChannelDescriptorList,
    scrollable: ScrollableBlocksViewBase | undefined,
  ): void {
    dataset.registerSysEventObserver(this.onSysEvent);
    dataset.register(this.onDatasetEvent);
    scrollable?.registerScrollableEvents(this.onEvent);
    if (isEventSource(descriptors)) descriptors.register(this.onChannelsChanged);
    const stopFollowingUnits = fitWhenUnitsAgree(() => this.lanes);
    this.stopListening = () => {
      stopFollowingUnits();
      dataset.unregisterSysEventObserver(this.onSysEvent);
      dataset.unregister(this.onDatasetEvent);
      scrollable?.unregisterScrollableEvents(this.onEvent);
      if (isEventSource(descriptors)) descriptors.unregister(this.onChannelsChanged);
    };
  }

  suspend(): void {
    this.data?.suspend();
  }
  resume(): void {
    this.lookAgain();
    this.data?.resume();
  }
  dispose(): void {
    this.isDisposed = true;
    this.stopListening?.();
    this.allLanesAutoscale.cancel();
    this.mixedUnitsFit.cancel();
    this.view?.dispose();
    this.data?.dispose();
    this.events?.dispose?.();
    this.state.collection?.dispose();
    this.state.blocksView?.dispose();
  }

  get dataset(): Dataset {
    if (!this.boundDataset) throw new Error('The lanes are used before they have a dataset');
    return this.boundDataset;
  }
  get selections(): LanesSelections {
    if (!this.lanesSelections) throw new Error('The lanes are used before they have a dataset');
    return this.lanesSelections;
  }
  get scrollable(): ScrollableBlocksViewBase | undefined {
    return this.state.blocksView?.scrollable;
  }
  /** The receiver of what a recording tells while it samples. */
  get recordingUpdates(): this {
    return this;
  }
  get actions(): this {
    return this;
  }
  private get asChannels(): Channels {
    return this as unknown as Channels;
  }

  // Lanes. Heights are in pixels from the top of the first lane.

  /** Those shown. */
  get lanes(): readonly ChannelView[] {
    return this.view?.lanes ?? [];
  }
  get channelViews(): readonly ChannelView[] {
    return this.lanes;
  }

  @action updateLanesView(): void {
    this.view?.dispose();
    this.view = this.makeView(this.collection);
    this.resizeLanes();
    this.view.update(this.dataset, this.subjectSetRef);
  }

  dataLaneAt(y: number): ChannelView | undefined {
    return this.lanes.find(({ topPixel, dataHeight }) => topPixel <= y && y <= topPixel + dataHeight);
  }
  /** Gaps belong to the lane above them. */
  laneInfoAtY(y: LanesY): { topPixel: number; index: number; lane: ChannelView | undefined } | typeof kAllLanes {
    if (y === kAllLanes) return kAllLanes;
    const { lanes } = this;
    const index = Math.max(
      0,
      lanes.findLastIndex(({ topPixel }) => topPixel < y),
    );
    return { topPixel: index === 0 ? 0 : (lanes[index]?.topPixel ?? 0), index, lane: lanes[index] };
  }
  laneIndexAtY(y: LanesY): number | typeof kAllLanes {
    const info = this.laneInfoAtY(y);
    return info === kAllLanes ? info : info.index;
  }
  laneAtY(y: LanesY): ChannelView | undefined | typeof kAllLanes {
    const info = this.laneInfoAtY(y);
    return info === kAllLanes ? info : info.lane;
  }
  get hasAShortChannel(): boolean {
    return this.lanes.some(({ shortChannelMode }) => shortChannelMode);
  }

  /** Runs of lanes that show the same subject. */
  get partitionedChannelsBySubject(): { subject: SubjectDescriptor; channels: ChannelView[] }[] {
    const runs = partitionRange(this.lanes, (lane, previous) =>
      subjectDescriptorsAreEqual(lane.subject, previous.subject),
    );
    return runs.flatMap(lanes => (lanes[0] ? [{ subject: lanes[0].subject, channels: lanes }] : []));
  }

  setSignalsPanelChannelIndex(index: number | undefined): void {
    this.signalsPanelChannelIndex = index;
  }

  // Size

  /** Of what stands left of the traces. */
  get headerWidth(): number {
    return kHeaderWidths[this.options.laneHeaders];
  }
  get headerPlusSubjectStripWidth(): number {
    return this.headerWidth + kSubjectStripWidth;
  }

  @action resize(width: number, height: number): void {
    this.widthPixels = width;
    this.layoutInteractivity.visibleChannelsHeight = height;
    this.blocksView.setWidth(width);
    if (this.sizeToInitiallyFit) this.sizeToFit(this.sizeToFitTickLength);
    this.resizeLanes();
  }
  sizeToFit(tickLength: number): void {
    this.sizeToInitiallyFit = true;
    this.sizeToFitTickLength = tickLength;
    this.blocksView.blockPixelMap.fitInWindow(this.widthPixels, tickLength);
  }

  // Selection

  /**
   * The time selection as the user sees it, for all that is made, copied or read from it. A selection stays when the chart goes on to
   * a part of the recording, as one subject: it then covers those of its lanes that are shown, if any. Who draws or drags it needs
   * the whole one, `selection`.
   */
  @computed get shownSelection(): Selection | undefined {
    return this.selection && shownPartOf(this.selection, this.lanes);
  }
  /** Later selections become the values of the first one, and show in the sidebar. */
  @action setSelection(selection: Selection): void {
    if (!this.selection) {
      this.selection = selection;
      return;
    }
    this.selection.set(selection);
    this.uiStore?.showSelectionPropertiesInSidebar?.();
  }
  clearSelection(): void {
    this.selection = undefined;
  }
  private readonly onDatasetEvent = (event: DatasetEvent): void => {
    const movedFrom = 'movedFrom' in event && event.movedFrom;
    if (!movedFrom) return;
    // It would lie over data that the user never chose.
    if (this.selection?.rightTickPos.isGreaterThan(movedFrom)) this.clearSelection();
    this.scrollable?.stayInData();
  };
  private readonly onChannelsChanged = (event: ModelEvent): void => {
    const { selection } = this;
    if (selection && !keepSelectedChannels(selection, event as ChannelDescriptorsEvent)) this.clearSelection();
  };

  // Sampling

  /** Whatever has happened, and however much of it went by unseen: the lanes show what the recording has now. */
  lookAgain(): void {
    this.blocksView.lookAgain();
    this.selections.onRecordingUpdate();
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
  onRecordingUpdate(): void {
    this.blocksView.onRecordingUpdate();
    this.selections.onRecordingUpdate();
  }
  onRecordingUpdateSlow(): void {
    this.blocksView.onRecordingUpdateSlow();
  }
  onRecordingUpdateVerySlow(): void {
    this.blocksView.onRecordingUpdateVerySlow();
    for (const lane of this.lanesWithMixedUnits) this.mixedUnitsFit.follow(lane);
  }

  // Autoscale

  /** Of all lanes together, by default to what can be seen. Not undoable, and no more often than once in 1.2 seconds. */
  autoscaleAll(left?: TickPositionRecord, right?: TickPositionRecord): void {
    this.allLanesAutoscale.request(left, right);
  }
  /** Ends when the lanes have the scales that were asked for, or their data take too long. */
  async completeAutoscale(): Promise<void> {
    this.allLanesAutoscale.beginNow();
    const fittings = [this.allLanesAutoscale.fitting, ...this.collection.items.map(({ fitting }) => fitting)];
    if (fittings.some(fitting => fitting !== undefined)) {
      let timer: ReturnType<typeof setTimeout> | undefined;
      const patience = new Promise(done => {
        timer = setTimeout(done, kFittingMs);
      });
      await Promise.race([Promise.all(fittings), patience]);
      clearTimeout(timer);
    }
    finishAnimations();
  }
  /** Ends what `autoscaleAll` has begun or has still to do. */
  cancelAutoscaleAll(): void {
    this.allLanesAutoscale.cancel();
  }

  readonly onEvent = ({ type }: ModelEvent): void => {
    if (type !== 'visible data changed') return;
    untracked(() => {
      if (getProject()?.continuousAutoscale) this.autoscaleAll();
    });
  };

  private get lanesWithMixedUnits(): readonly ChannelView[] {
    return this.lanes.filter(hasMixedUnits);
  }

  /** A lane with mixed units has no scale by which to compare new values, so it is fitted to them. */
  private readonly onSysEvent = (_error: unknown, type: SysEventType, data?: object): void => {
    if (type !== SysEventType.kOnUpdateChannels || !isSignalsData(data)) return;
    const { channelIds = [], appended } = data;
    // What is added while sampling is followed.
    if (appended && this.dataset.blocks.at(-1)?.isFilling) return;
    const signals = channelIds.flatMap(id => this.dataset.signals.findByZorbelId(id) ?? []);
    for (const lane of this.lanesWithMixedUnits) {
      if (!signals.some(({ id }) => lane.hasSignal(id))) continue;
      if (appended) this.mixedUnitsFit.request(lane);
      else if (!isScaleHeld(lane)) this.mixedUnitsFit.fit(lane);
    }
  };
}

const kFittingMs = 1000;

/**
 * A stack of lanes over one time axis, as in the chart, its overview and previews. Concrete models make the parts: a collection,
 * a blocks view and a way to lay the lanes out at least. Give it its dataset with `setDependencies` first.
 */
export class Channels extends useExtensionsFromServices(service => service.channelsPaneModelProviders)(
  withExtensions()(ChannelsModel),
) {}
