import { SysEventType } from 'engine/protocol/enums';
import { ScrollOrigin } from 'libs/blocks-view/scroll-origin';
import type { ScrollableBlocksViewBase } from 'libs/blocks-view/scrollable-blocks-view-base';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { DeltaStart as DatasetPart } from 'libs/chart-dataset/dataset-parts';
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { type DeletedRange, shiftPoint } from 'libs/chart-dataset/deleted-range';
import type { SysEventObserver } from 'libs/chart-dataset/recording-device-manager';
import {
  type TickPosition,
  TickPositionHelpers,
  type TickPositionRecord,
  writeTickPosition,
} from 'libs/chart-dataset/types';
import { runUserAction, userAction } from 'libs/undohistory/index';
import { navigationAction } from 'libs/undohistory/navigation-history';
import type { ChannelDescriptor } from 'libs/varn-channels/channel-descriptor';
import { getChartView } from 'libs/varn-channels/chart-view-access';
import { tickPosInMonitoringBlock } from 'libs/varn-channels/recorded-data';
import { TickPositionSchema } from 'libs/zorbel-sys/zorbel-types';
import { action, compareShallow, observable, observableRef, reaction, runInAction } from 'mobx';
import { z } from 'zod';
import { ClearDeltaAction, SetDeltaPositionAction } from './delta-actions';
import { getWholeTickInData, tickPositionFrom } from './tick-positions';

/** Stored numbers: never change one. */
export enum DeltaStartVersions {
  /** The members are in a member "state". */
  First = 1,
  Latest = 2,
}

const MembersSchema = z.object({ position: TickPositionSchema.optional(), channelId: z.string().optional() });
const DeltaStartSchema = z.union([
  z.object({ version: z.literal(DeltaStartVersions.First), state: MembersSchema }),
  MembersSchema.extend({ version: z.literal(DeltaStartVersions.Latest) }),
]);

type DeltaPlace = Pick<DeltaStart, 'position' | 'channelId' | 'channel'>;

interface ScrolledView {
  blocksView: ScrollableBlocksViewBase;
  leftEdge: number;
}

/** Channels are known by their places, so this names none. */
const kRemovedChannelId = 'removed';

/**
 * The delta reference of a recording: the point from which values and times are measured as differences, in one channel or in
 * all. It tells the engine, whose results for the covered signals are relative from then on. Without a position there is none.
 */
export class DeltaStart implements DatasetPart {
  static read(record: unknown): DeltaStart {
    const stored = DeltaStartSchema.parse(record);
    const { position, channelId } = stored.version === DeltaStartVersions.First ? stored.state : stored;
    return new DeltaStart(position, channelId);
  }

  @observableRef private accessor place: TickPosition | undefined;
  /** As given or stored; counts until the channel itself is known. */
  @observable private accessor givenChannelId: string | undefined;
  /** Other channels may come and go before it, which changes its id. */
  @observableRef private accessor descriptor: ChannelDescriptor | undefined;
  @observableRef private accessor dataset: Dataset | undefined;
  @observableRef private accessor recording: RecordingOfDataset | undefined;
  /** Since it was changed on a block that is not kept: where it was before, and will be again. */
  private lasting: DeltaPlace | undefined;
  private stopFollowing = () => {};

  constructor(position?: TickPositionRecord, channelId?: string) {
    this.place = tickPositionFrom(position);
    this.givenChannelId = channelId;
  }

  write() {
    const { position, channelId } = this.lastingPlace;
    return { version: DeltaStartVersions.Latest, channelId, position: position && writeTickPosition(position) };
  }

  get position(): TickPosition | undefined {
    return this.place;
  }
  /** Absent when the delta holds for all channels. */
  get channelId(): string | undefined {
    if (!this.descriptor) return this.givenChannelId;
    return this.channel?.id ?? kRemovedChannelId;
  }
  get channel(): ChannelDescriptor | undefined {
    const { descriptor, givenChannelId } = this;
    const channels = getChartView(this.recording)?.channelDescriptors.all ?? [];
    if (!descriptor) return givenChannelId === undefined ? undefined : channels.find(({ id }) => id === givenChannelId);
    if (channels.includes(descriptor)) return descriptor;
    // When a removal is undone, a copy stands in its place.
    return channels.find(({ id, signalIds }) => id === descriptor.id && isSameList(signalIds, descriptor.signalIds));
  }
  set channel(channel: ChannelDescriptor | undefined) {
    this.descriptor = channel;
    this.givenChannelId = channel?.id;
  }

  // Life

  setDependencies(dataset: Dataset): void {
    this.dispose();
    this.dataset = dataset;
    dataset.registerSysEventObserver(this.onSysEvent);
    const stopReaction = reaction(
      () => [this.position, this.channelId === undefined, this.channel, ...this.coveredIds],
      () => {
        this.rememberChannel();
        this.updateZorbel();
      },
      { equals: compareShallow },
    );
    this.stopFollowing = () => {
      dataset.unregisterSysEventObserver(this.onSysEvent);
      stopReaction();
    };
    // One that was read waits for the channels that it covers.
    dataset.completeEffects(SysEventType.kOnSetupChannels).then(
      () => this.dataset === dataset && !dataset.disposed && this.position && this.updateZorbel(),
      error => console.warn('The delta reference was not set again', error),
    );
  }
  /** Without it the delta can be neither changed by the user nor tied to a channel. */
  @action registerChannel(recording: RecordingOfDataset): void {
    this.recording = recording;
    this.rememberChannel();
  }
  @action private rememberChannel(): void {
    this.descriptor = this.channel ?? this.descriptor;
  }
  dispose(): void {
    this.stopFollowing();
    this.stopFollowing = () => {};
  }

  /** A block that was only monitored takes along what was done to the delta on it. */
  private readonly onSysEvent: SysEventObserver = (_error, type) => {
    const { dataset, position, recording, lasting } = this;
    if (type !== SysEventType.kOnRecordEnd || !dataset || !recording) return;
    this.lasting = undefined;
    if (lasting) {
      runInAction(() => {
        this.place = lasting.position;
        this.channel = lasting.channel;
      });
    } else if (position && position.blockIndex >= dataset.getNumberOfBlocks()) this.clear();
  };
  get isOnMonitoredData(): boolean {
    const { dataset, position } = this;
    return dataset !== undefined && position !== undefined && tickPosInMonitoringBlock(position, dataset);
  }

  // The engine

  /** The engine's ids of the channel's signals. */
  private get coveredIds(): string[] {
    const { channel, dataset } = this;
    return channel && dataset ? channel.signals(dataset).flatMap(({ id }) => id.zorbelId ?? []) : [];
  }
  private updateZorbel(): void {
    const { position, channelId, coveredIds } = this;
    const datasetSys = this.dataset?.datasetSysSafe;
    // To the engine no ids mean all signals.
    const coversNothing = channelId !== undefined && coveredIds.length === 0;
    if (!position || coversNothing) datasetSys?.clearDelta();
    else datasetSys?.setDelta(coveredIds, position.blockIndex, position.offsetInBlock);
  }

  // Changes

  /** An invalid position removes the delta. */
  @action setPosition(position: TickPositionRecord, channel: ChannelDescriptor | undefined): void {
    const isPassing = this.dataset !== undefined && tickPosInMonitoringBlock(position, this.dataset);
    this.lasting = isPassing ? this.lastingPlace : undefined;
    this.place = TickPositionHelpers.isValid(position) ? tickPositionFrom(position) : undefined;
    this.channel = channel;
  }
  @action adjustForDeletedData(deleted: DeletedRange, blockLengthsBefore: readonly number[]): void {
    const { position } = this;
    if (!position) return;
    const moved = shiftPoint(position, blockLengthsBefore, deleted);
    if (moved) this.place = moved;
    else this.clear();
  }
  @action restore(record: unknown): void {
    const { place, givenChannelId } = DeltaStart.read(record);
    this.place = place;
    this.descriptor = undefined;
    this.givenChannelId = givenChannelId;
    this.rememberChannel();
  }
  @action clear(): void {
    if (!this.isOnMonitoredData) this.lasting = undefined;
    this.place = undefined;
    this.channel = undefined;
  }
  private get lastingPlace(): DeltaPlace {
    const { position, channelId, channel } = this.lasting ?? this;
    return { position, channelId, channel };
  }

  /** The nearest data count. Where there are none at all, nothing is done. */
  uaSetPosition(position: TickPositionRecord, channel?: ChannelDescriptor): Promise<void> | undefined {
    const { recording } = this;
    if (!recording) throw new Error('Cannot set delta position, there is no recording');
    const inData = getWholeTickInData(position, recording.dataset);
    if (!inData) return undefined;
    const isPassing = tickPosInMonitoringBlock(inData, recording.dataset);
    const { position: previousPosition, channel: previousChannel } = isPassing ? this : this.lastingPlace;
    const inputs = { position: inData, channel, previousPosition, previousChannel };
    return runUserAction(() => new SetDeltaPositionAction({ recording, inputs }));
  }
  @userAction uaClear() {
    const { recording, position: previousPosition, channel: previousChannel } = this;
    if (!recording) throw new Error('Cannot clear delta position, there is no recording');
    return new ClearDeltaAction({ recording, inputs: { previousPosition, previousChannel } });
  }

  /** Brings the delta to the middle of the chart. */
  @navigationAction<DeltaStart, [], ScrolledView | undefined>({
    do() {
      const blocksView = getChartView(this.recording)?.main.blocksView.scrollable as
        | ScrollableBlocksViewBase
        | undefined;
      if (!this.position || !blocksView) return undefined;
      const leftEdge = blocksView.leftEdgeVirtualPixel;
      const middle = blocksView.tickPosToVirtualPix(this.position);
      blocksView.setLeftEdge(middle - blocksView.width / 2, ScrollOrigin.UserDriven);
      return { blocksView, leftEdge };
    },
    undo(scrolled) {
      scrolled?.blocksView.setLeftEdge(scrolled.leftEdge, ScrollOrigin.UserDriven);
    },
  })
  focus(): void {}
}

const isSameList = (ids: ChannelDescriptor['signalIds'], others: ChannelDescriptor['signalIds']): boolean =>
  ids.length === others.length && ids.every((id, index) => id.equals(others[index]));
