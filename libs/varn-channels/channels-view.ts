import type { Dataset } from 'libs/chart-dataset/dataset';
import { subjectDescriptorsAreEqual } from 'libs/chart-dataset/dataset-interfaces';
import type { SubjectSet } from 'libs/chart-dataset/subject-set';
import { manageReaction } from 'libs/utility/reaction-pauser';
import { action, compareShallow, observableRef, reaction } from 'mobx';
import type { ChannelView } from './channel-view';
import type { Channels } from './channels';
import { type ChannelsCollection, OverviewChannelsCollection } from './channels-collection';

/** After reactions that give the signals their subjects. */
const kRebuildPriority = 2;
const kNotBuilt: readonly ChannelView[] = [];

/**
 * The lanes that a chart shows: all of its collection, or those of the subject, signals or regions that the user looks at. It
 * follows their changes until it is disposed.
 */
export class ChannelsView {
  @observableRef accessor lanes: readonly ChannelView[] = kNotBuilt;
  private dataset: Dataset | undefined;
  private subjectSet: SubjectSet | undefined;
  private lanesHeight = 0;
  subjectsGapYPix = 0;
  private lanesChangedReactionDisposer: (() => void) | undefined;
  private subjectsChangeReactionDisposer: (() => void) | undefined;

  constructor(
    readonly collectionRef: Pick<ChannelsCollection, 'items'>,
    readonly channelsRef: Pick<Channels, 'id' | 'layoutInteractivity' | 'resizeLanes'>,
  ) {}

  private get isOverview(): boolean {
    return this.collectionRef instanceof OverviewChannelsCollection;
  }

  update(dataset: Dataset, subjectSet?: SubjectSet): void {
    this.dataset = dataset;
    this.subjectSet = subjectSet;
    this.setupReactions();
  }
  /** In pixels. Nothing is laid out. */
  updateViewParams(lanesHeight: number, subjectsGapYPix: number): void {
    this.lanesHeight = lanesHeight;
    this.subjectsGapYPix = subjectsGapYPix;
  }

  @action buildLanes(): void {
    const { items } = this.collectionRef;
    const shown = items.filter(lane => this.shows(lane));
    // The overview has lanes for the first channels only: beside others they still show where in the recording one is.
    const lanes = this.isOverview && shown.length === 0 ? items : shown;
    const { layoutInteractivity: layout } = this.channelsRef;
    const { channelAtMaximumHeight: maximised } = layout;
    // Beside a maximised lane the others stay as they are.
    if (maximised && compareShallow(lanes, this.lanes)) return;

    if (maximised) maximised.state.height = layout.preMaxChannelHeight || maximised.height;
    const wasBuilt = this.lanes !== kNotBuilt;
    const hasOwnHeights = this.keepHeightsAmongAll(lanes);
    this.lanes = lanes;
    const stillMaximised = layout.channelAtMaximumHeight;
    // As it was read, it has the height of the window.
    if (stillMaximised && (wasBuilt || hasOwnHeights)) layout.preMaxChannelHeight = stillMaximised.height ?? 0;
    if (hasOwnHeights) layout.areLanesUnplaced = true;
    if (this.lanesHeight) this.channelsRef.resizeLanes();
  }
  /** The whole, and each part that is shown anew, begins with what the lanes have among all. Answers whether it does. */
  private keepHeightsAmongAll(lanes: readonly ChannelView[]): boolean {
    const { items } = this.collectionRef;
    // For which the heights are. Who looks at a part may change it.
    const { previousVisibleChannelsHeight: visible } = this.channelsRef.layoutInteractivity;
    const isPart = lanes.length < items.length;
    const isKnown = ({ state }: ChannelView) => state.shareAmongAll !== undefined;
    const isOther = (lane: ChannelView) => isKnown(lane) && !this.lanes.includes(lane);
    const begins = isPart ? this.lanes !== kNotBuilt && lanes.some(isOther) : items.some(isKnown);
    for (const { state } of items) {
      if (begins) state.height = Math.round((state.shareAmongAll ?? 0) * visible) || undefined;
      if (!isPart) state.shareAmongAll = undefined;
      else state.shareAmongAll ??= visible && state.height ? state.height / visible : 0;
    }
    return begins;
  }
  /** An added one has no signals yet, and so is of no subject. */
  get showsAddedLanes(): boolean {
    const { subject, channels, regions } = this.subjectSet ?? {};
    return !channels && !regions && !(subject && this.dataset?.subjects.multiSubject);
  }
  private shows(lane: ChannelView): boolean {
    const { subject, channels, regions } = this.subjectSet ?? {};
    if (subject && !subjectDescriptorsAreEqual(lane.subject, subject)) return false;
    if (channels && !laneHasAnyChannel(lane, channels)) return false;
    return !regions || (this.dataset !== undefined && laneHasRegion(lane, regions, this.dataset.regions));
  }

  setupReactions(): void {
    this.disposeReactions();
    const { dataset, subjectSet } = this;
    this.lanesChangedReactionDisposer = reaction(
      () => this.collectionRef.items.map(({ subject, signals }) => [subject, signals]),
      () => this.requestRebuild('lanesChangedReactionDisposer'),
    );
    this.subjectsChangeReactionDisposer = reaction(
      () => [
        subjectSet?.recordingId,
        subjectSet?.subject,
        subjectSet?.channels,
        subjectSet?.regions,
        dataset?.subjects.tagsCommonToAllSubjects,
        dataset?.signals.all.map(({ subject }) => subject),
      ],
      () => this.requestRebuild('subjectsChangeReactionDisposer'),
      // Within an action it looks for the first time when all is over, and what has changed until then would go unseen.
      { fireImmediately: true },
    );
    this.buildLanes();
  }
  /** While devices are added, all changes together need one rebuild. */
  private requestRebuild(cause: string): void {
    // The chart and its overview must not take each other's place in the queue.
    const view = `${this.isOverview ? 'overview' : 'chart'} ${this.channelsRef.id}`;
    manageReaction({
      name: `channels view ${this.constructor.name} ${view} ${cause}`,
      func: () => {
        if (this.lanesChangedReactionDisposer) this.buildLanes();
      },
      priority: kRebuildPriority,
    });
  }
  disposeReactions(): void {
    this.lanesChangedReactionDisposer?.();
    this.subjectsChangeReactionDisposer?.();
    this.lanesChangedReactionDisposer = undefined;
    this.subjectsChangeReactionDisposer = undefined;
  }
  dispose(): void {
    this.disposeReactions();
  }
}

/** By the names that users see, which is how subject sets name signals. */
export const laneHasAnyChannel = ({ signals }: Pick<ChannelView, 'signals'>, names: readonly string[]): boolean =>
  signals.some(({ displayName }) => names.includes(displayName));

/** One of its signals lies in a region that has one of the tags. */
export const laneHasRegion = (
  { signals }: Pick<ChannelView, 'signals'>,
  tagNames: readonly string[],
  { allRegions }: Pick<Dataset['regions'], 'allRegions'>,
): boolean =>
  allRegions.some(
    region =>
      region.tagsIncludingType.some(({ name }) => tagNames.includes(name)) &&
      signals.some(({ displayName }) => region.hasMatching(displayName)),
  );
