import type { DatasetSys } from 'engine/protocol/types';
import { observable } from 'mobx';
import { BlockChannel } from './block-channel';
import type { DatasetSysHolder } from './dataset-sys-holder';
import type { SignalId } from './signal-id';

/**
 * One sampling run, or the prototype of the next one, with the channels that the engine has in it. A signal without an engine
 * id, or without a channel here, is no error: there is nothing to be found of it.
 */
export class Block {
  /** By engine id, in the order of addition. */
  readonly channels = observable.map<string, BlockChannel>(undefined, { deep: false });
  @observable accessor isFilling = false;

  constructor(
    holder: DatasetSysHolder,
    readonly blockIndex: number,
    signalIds: readonly SignalId[],
    isFilling = false,
  ) {
    this.isFilling = isFilling;
    for (const signalId of signalIds) this.appendChannelIfMissing(holder, signalId);
  }

  /** The block that begins now, with the channels of this prototype. */
  cloneForSampling(
    holder: DatasetSysHolder,
    blockIndex: number,
    signalIdOf: (zorbelId: string) => SignalId | undefined,
  ): Block {
    const signalIds = [...this.channels.keys()].flatMap(zorbelId => signalIdOf(zorbelId) ?? []);
    return new Block(holder, blockIndex, signalIds);
  }

  release(): void {
    for (const channel of this.channels.values()) channel.release();
    this.channels.clear();
  }

  get numberOfChannels(): number {
    return this.channels.size;
  }

  getBlockChannel(_datasetSys: DatasetSys | undefined, { zorbelId }: SignalId): BlockChannel | undefined {
    return zorbelId === undefined ? undefined : this.channels.get(zorbelId);
  }

  getBlockChannelIfAnyIsInCache(
    signalId: SignalId,
    rangeStartPix: number,
    rangeLengthPix: number,
    ticksPerPixel: number,
  ): BlockChannel | undefined {
    const channel = this.getBlockChannel(undefined, signalId);
    return channel?.anyIsInCache(rangeStartPix, rangeLengthPix, ticksPerPixel) ? channel : undefined;
  }

  getBlockChannelItemsNeeded(signalId: SignalId, rangeStartPix: number, ticksPerPixel: number): number {
    return this.getBlockChannel(undefined, signalId)?.newItemsNeeded(rangeStartPix, ticksPerPixel) ?? 0;
  }

  setIsFilling(): void {
    for (const channel of this.channels.values()) channel.setIsFilling(true);
    this.isFilling = true;
  }
  clearIsFilling(): void {
    for (const channel of this.channels.values()) channel.setIsFilling(false);
    this.isFilling = false;
  }

  /** Nothing when the signal has its channel already, or the engine has none for it yet: it is asked again the next time. */
  createBlockChannel(datasetSys: DatasetSys, signalId: SignalId): BlockChannel | undefined {
    const { zorbelId } = signalId;
    if (zorbelId === undefined || this.channels.has(zorbelId)) return undefined;
    const channelSys = datasetSys.getBlockChannelSys(this.blockIndex, zorbelId);
    if (!channelSys) return undefined;
    const channel = new BlockChannel(channelSys, this.blockIndex, signalId, this.isFilling);
    this.channels.set(zorbelId, channel);
    return channel;
  }

  appendChannelIfMissing(holder: DatasetSysHolder, signalId: SignalId): void {
    if (signalId.zorbelId === undefined || this.channels.has(signalId.zorbelId)) return;
    const { sys } = holder;
    if (sys) this.createBlockChannel(sys, signalId);
  }

  removeChannel({ zorbelId }: SignalId): void {
    if (zorbelId === undefined) return;
    this.channels.get(zorbelId)?.release();
    this.channels.delete(zorbelId);
  }
}
