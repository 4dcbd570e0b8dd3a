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
import { action, compareShallow, observableRef, reaction } from 'mobx';
import { z } from 'zod';
import { ClearDeltaAction, SetDeltaPositionAction } from './delta-actions';
import { getWholeTickInData, tickPositionFrom } from './tick-positions';

/** Stored numbers: never change one. */
export enum DeltaStartVersions {
  /** The members are in a member "state". */
  First = 1,
  Latest = 2,
}

const MembersSchema = z.object({
  position: TickPositionSchema.optional(),
  channelId: z.string().optional(),
  channelKey: z.string().optional(),
});
const DeltaStartSchema = z.union([
  z.object({ version: z.literal(DeltaStartVersions.First), state: MembersSchema }),
  MembersSchema.extend({ version: z.literal(DeltaStartVersions.Latest) }),
]);

/** A channel by its place, or by its key, which finds it again when its removal is undone. */
export interface DeltaChannel {
  id: string;
  key?: string | undefined;
}
interface DeltaPlace {
  position: TickPosition | undefined;
  /** All channels when absent. */
  channel: DeltaChannel | undefined;
}

interface ScrolledView {
  blocksView: ScrollableBlocksViewBase;
  leftEdge: number;
}

/**
 * The delta reference of a recording: the point from which values and times are measured as differences, in one channel or in
 * all. It tells the engine, whose results for the covered signals are relative from then on. Without a position there is none.
 */
export class DeltaStart implements DatasetPart {
  static read(record: unknown): DeltaStart {
    const stored = DeltaStartSchema.parse(record);
    const { position, channelId, channelKey } = stored.version === DeltaStartVersions.First ? stored.state : stored;
    return new DeltaStart(position, channelId, channelKey);
  }

  @observableRef private accessor place: TickPosition | undefined;
  /** Other channels may come and go before it, which changes its id, so it has the key as soon as the channels are known. */
  @observableRef private accessor tie: DeltaChannel | undefined;
  @observableRef private accessor dataset: Dataset | undefined;
  @observableRef private accessor recording: RecordingOfDataset | undefined;
  /** Since it was changed on a block that is not kept: where it was before, and will be again. */
  private lasting: DeltaPlace | undefined;
  private stopFollowing = () => {};

  constructor(position?: TickPositionRecord, channelId?: string, channelKey?: string) {
    this.place = tickPositionFrom(position);
    this.tie = channelId === undefined ? undefined : { id: channelId, key: channelKey };
  }

  write() {
    const { position, channel } = this.stored(this.lastingPlace);
    return {
      version: DeltaStartVersions.Latest,
      channelId: channel?.id,
      channelKey: channel?.key,
      position: position && writeTickPosition(position),
    };
  }
  /** Only a channel that is not in the chart is stored by its key. */
  private stored({ position, channel }: DeltaPlace): DeltaPlace {
    const inChart = this.find(channel);
    return { position, channel: inChart ? { id: inChart.id } : channel };
  }

  get position(): TickPosition | undefined {
    return this.place;
  }
  /** Absent when the delta holds for all channels. */
  get channelId(): string | undefined {
    return this.channel?.id ?? this.tie?.id;
  }
  /** None while it is removed. */
  get channel(): ChannelDescriptor | undefined {
    return this.find(this.tie);
  }
  private find(channel: DeltaChannel | undefined): ChannelDescriptor | undefined {
    const channels = getChartView(this.recording)?.channelDescriptors;
    if (!channel || !channels) return undefined;
    return channel.key === undefined ? channels.get(channel.id) : channels.all.find(({ key }) => key === channel.key);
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
    const { channel } = this;
    if (channel) this.tie = { id: channel.id, key: channel.key };
  }
  @action private put({ position, channel }: DeltaPlace): void {
    this.place = position;
    this.tie = channel;
    this.rememberChannel();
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
    if (lasting) this.put(lasting);
    else if (position && position.blockIndex >= dataset.getNumberOfBlocks()) this.clear();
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
  setPosition(position: TickPositionRecord, channel: DeltaChannel | undefined): void {
    const isPassing = this.dataset !== undefined && tickPosInMonitoringBlock(position, this.dataset);
    this.lasting = isPassing ? this.lastingPlace : undefined;
    this.put({ position: TickPositionHelpers.isValid(position) ? tickPositionFrom(position) : undefined, channel });
  }
  @action adjustForDeletedData(deleted: DeletedRange, blockLengthsBefore: readonly number[]): void {
    const { position } = this;
    if (!position) return;
    const moved = shiftPoint(position, blockLengthsBefore, deleted);
    if (moved) this.place = moved;
    else this.clear();
  }
  restore(record: unknown): void {
    this.put(DeltaStart.read(record).present);
  }
  clear(): void {
    if (!this.isOnMonitoredData) this.lasting = undefined;
    this.put({ position: undefined, channel: undefined });
  }
  private get present(): DeltaPlace {
    return { position: this.place, channel: this.tie };
  }
  private get lastingPlace(): DeltaPlace {
    return this.lasting ?? this.present;
  }

  /** The nearest data count. Where there are none at all, nothing is done. */
  uaSetPosition(position: TickPositionRecord, channel?: ChannelDescriptor): Promise<void> | undefined {
    const { recording } = this;
    if (!recording) throw new Error('Cannot set delta position, there is no recording');
    const inData = getWholeTickInData(position, recording.dataset);
    if (!inData) return undefined;
    const isPassing = tickPosInMonitoringBlock(inData, recording.dataset);
    const previous = this.stored(isPassing ? this.present : this.lastingPlace);
    const inputs = {
      position: inData,
      channel,
      previousPosition: previous.position,
      previousChannel: previous.channel,
    };
    return runUserAction(() => new SetDeltaPositionAction({ recording, inputs }));
  }
  @userAction uaClear() {
    const { recording } = this;
    if (!recording) throw new Error('Cannot clear delta position, there is no recording');
    const { position, channel } = this.stored(this.present);
    return new ClearDeltaAction({ recording, inputs: { previousPosition: position, previousChannel: channel } });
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
