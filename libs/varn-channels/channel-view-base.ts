import type { Dataset } from 'libs/chart-dataset/dataset';
import { subjectDescriptorsAreEqual } from 'libs/chart-dataset/dataset-interfaces';
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { kMixedSubjectsText, SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { getEmptyChannelColor } from 'libs/color/channel-colors';
import type { RGB } from 'libs/color/utility';
import { objectNoRefs, Persistable, varnSerializable } from 'libs/persistence/index';
import { computed, observable, observableRef } from 'mobx';
import type { ChannelDescriptor } from './channel-descriptor';
import type { ChannelDescriptorList } from './channel-descriptors-interfaces';
import { ChannelViewData } from './channel-view-data';
import { ChannelViewState } from './channel-view-state';
import type { Channels } from './channels';
import { kLaneSettingsPropertiesId, kShortChannelModePixels } from './channels-constants';
import type {
  ChannelsOptions,
  ChannelViewDependencies,
  LaneBlocksView,
  LaneUserActionHandler,
} from './channels-interfaces';

/** The lanes among which a lane stands. */
export interface LaneStack {
  readonly lanes: readonly ChannelViewBase[];
  readonly options: Pick<ChannelsOptions, 'laneBorderSizePix'>;
}

export class ChannelViewPersistable extends Persistable {
  @varnSerializable(objectNoRefs()) @observableRef accessor state = new ChannelViewState();

  /** In pixels; absent until the lanes are laid out. */
  get height(): number | undefined {
    return this.state.height;
  }
  /** The id of the channel that the lane shows, which is the lane's place in the collection. */
  get descriptorId(): string {
    return this.state.descriptorId;
  }
}

/**
 * One lane: the channel that it shows, what follows from the channel's signals, and its place in the stack. It finds its
 * channel anew at each read, so a channel that is gone leaves an empty lane.
 */
export class ChannelViewBase extends ChannelViewPersistable {
  readonly propertiesId = kLaneSettingsPropertiesId;
  readonly propertiesTitle = 'Channel Properties';
  readonly data = new ChannelViewData();
  options: { header: ChannelsOptions['laneHeaders'] } = { header: 'full' };

  /** From the top of the first lane, with the gaps between subjects. */
  @observable accessor topPixel = 0;
  /** Without borders. */
  @observable accessor internalTopPixel = 0;
  @observable accessor internalHeight = 0;
  /** Of the area with the traces. */
  @observable accessor internalDataHeight = 0;

  @observableRef private accessor dependencies: ChannelViewDependencies | undefined;

  constructor(descriptor?: Pick<ChannelDescriptor, 'id'>, _options?: ChannelsOptions) {
    super();
    if (descriptor) this.setDescriptorId(descriptor.id);
  }

  setDependencies(dependencies: ChannelViewDependencies): void {
    this.dependencies = dependencies;
  }
  private get deps(): ChannelViewDependencies {
    if (!this.dependencies) throw new Error('The lane is used before it belongs to a chart');
    return this.dependencies;
  }
  get blocksView(): LaneBlocksView {
    return this.deps.blocksView;
  }
  get channelsRef(): Channels {
    return this.deps.channels;
  }
  get descriptorsRef(): ChannelDescriptorList {
    return this.deps.descriptors;
  }
  get userActionHandler(): LaneUserActionHandler {
    return this.deps.userActionHandler;
  }
  get dataset(): Dataset {
    return this.channelsRef.dataset;
  }

  setDescriptorId(id: string): void {
    this.state.descriptorId = id;
  }
  dispose(): void {}

  // The channel

  get descriptor(): ChannelDescriptor | undefined {
    return this.descriptorsRef.get(this.descriptorId);
  }
  /** Those that the dataset holds. */
  @computed get signals(): readonly Signal[] {
    return this.descriptor?.signals(this.dataset) ?? [];
  }
  get signalIds(): readonly SignalId[] {
    return this.descriptor?.signalIds ?? [];
  }
  get empty(): boolean {
    return this.signals.length === 0;
  }
  hasSignal(id: SignalId): boolean {
    return this.signals.some(signal => signal.id.equals(id));
  }
  hasSignalId(id: SignalId): boolean {
    return this.signalIds.some(other => other.equals(id));
  }

  @computed get subject(): SubjectDescriptor {
    const { subjects } = this.dataset;
    if (!subjects.multiSubject) return subjects.allChannelsSubject;
    const [first, ...others] = this.signals;
    if (!first) return new SubjectDescriptor();
    const isShared = others.every(({ subject }) => subjectDescriptorsAreEqual(subject, first.subject));
    return isShared ? first.subject : new SubjectDescriptor(kMixedSubjectsText);
  }
  /** That of the only signal. */
  get color(): RGB {
    const [first, second] = this.signals;
    return first && !second ? first.color : getEmptyChannelColor();
  }

  hasData(blockIndex: number): boolean {
    return this.signals.some(({ id }) => this.dataset.getBlockChannel(blockIndex, id) !== undefined);
  }
  get hasDataInBlockContainingUnitsAtLeft(): boolean {
    const { scrollable, hasData } = this.blocksView;
    return this.empty || !scrollable ? hasData : this.hasData(scrollable.blockContainingUnitsAtLeft);
  }
  scaleChanged(blockIndex: number): boolean {
    const block = this.dataset.getBlock(blockIndex);
    return block !== undefined && this.signals.some(({ id }) => this.dataset.scaleChangedWithBlock(block, id));
  }

  // The place in the stack. Only the layout of the lanes changes it.

  /** Worked out at each call, since lanes move. */
  index({ lanes }: Pick<LaneStack, 'lanes'>): number {
    return lanes.indexOf(this);
  }
  /** Of the part that holds data, with one border. */
  get dataHeight(): number {
    return this.height ?? 0;
  }
  get shortChannelMode(): boolean {
    return this.dataHeight <= kShortChannelModePixels;
  }

  setHeight(height: number, stack: LaneStack): void {
    this.state.height = height;
    this.updateInternalHeight(stack);
  }
  setTopPixel(topPixel: number, stack: LaneStack): void {
    this.topPixel = topPixel;
    this.updateInternalHeight(stack);
  }

  updateInternalHeight(stack: LaneStack): void {
    this.internalHeight = this.calcInternalHeight(stack);
    this.internalDataHeight = this.calcInternalDataHeight(stack);
    this.internalTopPixel = this.calcInternalTopPixel(stack);
  }
  calcInternalTopPixel(stack: LaneStack): number {
    return this.topPixel + (this.startsSubject(stack) ? stack.options.laneBorderSizePix : 0);
  }
  calcInternalHeight(stack: LaneStack): number {
    return this.calcInternal(stack, this.dataHeight);
  }
  calcInternalDataHeight(stack: LaneStack): number {
    return this.calcInternal(stack, this.dataHeight - stack.options.laneBorderSizePix);
  }
  /** The last lane has no border, and the first of a subject one on each side. */
  calcInternal(stack: LaneStack, height: number): number {
    if (stack.lanes.at(-1) === this) return height;
    return height - (this.startsSubject(stack) ? 2 : 1) * stack.options.laneBorderSizePix;
  }
  /** Behind lanes of another one. */
  private startsSubject(stack: LaneStack): boolean {
    const before = stack.lanes[this.index(stack) - 1];
    return before !== undefined && !subjectDescriptorsAreEqual(before.subject, this.subject);
  }
}
