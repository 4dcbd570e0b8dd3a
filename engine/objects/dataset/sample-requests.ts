import { kCalculatedStore } from 'engine/protocol/calculation-messages';
import { QelDataFlags, QelEnumHRESULTs, QelFindYRangeFlags } from 'engine/protocol/enums';
import { kFindExtremes, kReadAround } from 'engine/protocol/sample-messages';
import type { Cb } from 'engine/protocol/types';
import type { Level } from 'engine/samples/levels';
import { getConnection } from '../current-connection';
import { turns } from '../turns';
import { prefixValue, type UnitSysImpl } from '../units/unit';
import { availableItems, type Block, type ChannelData, defaultYRange, unitIn } from './block';
import type { ItemReader } from './item-reader';

/** Less than that part of a value is not shown beside a scale either. */
const kRounding = 1e-5;
/** Samples on each side of a value asked for that come along, for the pointer's next steps. */
const kReach = 500;

export interface PixelAnswer {
  itemsReturned: number;
  blockChannelIsFilling: number;
  samplesInBlockChannel: number;
}

/**
 * Fills the caller's bytes with items in the unit shown, just before the callback. Lengths and status are those of that
 * moment: samples of which the page has not heard yet are left for the next request.
 */
export function requestPixels(
  reader: ItemReader,
  data: ChannelData,
  unit: () => UnitSysImpl,
  firstItem: number,
  count: number,
  level: Level,
  byteWindow: Uint8Array,
  callback: Cb<PixelAnswer>,
): void {
  const answer = (items: Float32Array, hitDiscarded: boolean) => {
    const wanted = Math.min(items.length, byteWindow.byteLength / 4, availableItems(data, level) - firstItem);
    const itemsReturned = Math.max(0, Math.floor(wanted));
    copyConverted(items.subarray(0, itemsReturned), unit(), byteWindow);
    const isFinished = data.isFilling ? 0 : QelEnumHRESULTs.kSFalse;
    callback(null, {
      itemsReturned,
      blockChannelIsFilling: isFinished | (hitDiscarded ? QelEnumHRESULTs.kQelHRHitDiscardedData : 0),
      samplesInBlockChannel: data.samples,
    });
  };
  const { local } = data;
  if (local) {
    const items = new Float32Array(Math.max(0, Math.min(count, local.itemCount(level) - firstItem)));
    const { hitDiscarded } = local.read(level, firstItem, items.length, items);
    turns.add(() => answer(items, hitDiscarded));
    return;
  }
  const isLive = data.isFilling && data.piece.store !== kCalculatedStore;
  reader.read({ piece: data.piece, level, first: firstItem, count }, isLive, (error, items, hitDiscarded) =>
    items ? answer(items, hitDiscarded) : callback(error),
  );
}

/** The extremes over a range of blocks, in the unit that the last of them shows. */
export function requestYRange(
  ranges: { block: Block; data: ChannelData; from: number; to: number }[],
  flags: number,
  callback: Cb<{ min: number; max: number }>,
): void {
  const finish = (extremes: readonly { min: number; max: number }[]) => {
    const found = { min: Number.POSITIVE_INFINITY, max: Number.NEGATIVE_INFINITY };
    extremes.forEach(({ min, max }, i) => {
      const range = ranges[i];
      if (!range || Number.isNaN(min)) return;
      const { factor, offset } = unitIn(range.block, range.data).line();
      const ends = [min * factor + offset, max * factor + offset];
      found.min = Math.min(found.min, ...ends);
      found.max = Math.max(found.max, ...ends);
    });
    const last = ranges.at(-1);
    if (found.min > found.max || !last) {
      callback(null, { min: Number.NaN, max: Number.NaN });
      return;
    }
    const least = flags & QelFindYRangeFlags.kQelYRangeAutoscaleNoiseLimit ? leastHeight(last, found) : 0;
    const lacking = Math.max(0, least - (found.max - found.min)) / 2;
    callback(null, { min: found.min - lacking, max: found.max + lacking });
  };

  if (ranges.every(({ data }) => data.local)) {
    const extremes = ranges.map(({ data, from, to }) => data.local?.extremes(from, to) ?? { min: NaN, max: NaN });
    turns.add(() => finish(extremes));
    return;
  }
  const questions = ranges.map(({ data, from, to }) => ({ piece: data.piece, from, to }));
  getConnection().request(kFindExtremes, { ranges: questions }, (error, extremes) =>
    extremes ? finish(extremes) : callback(error),
  );
}

/** Below it there is only noise, or the rounding of 32-bit floats. */
function leastHeight({ block, data }: { block: Block; data: ChannelData }, { min, max }: { min: number; max: number }) {
  const whole = defaultYRange(unitIn(block, data), data.range);
  const height = whole.max - whole.min;
  // Nothing but 0 leaves no other measure than the whole range.
  return height * data.range.noise || Math.max(Math.abs(min), Math.abs(max)) * kRounding || height;
}

/** The samples around one place, by channel. */
interface Near {
  block: Block;
  channels: Map<string, { start: number; samples: Float32Array }>;
}

/** The pointer moves on and leaves the delta reference where it is. Each may lie between two that were asked for. */
const kPlacesKept = 4;

/** Single values for readouts and the pointer: mostly from what the page has, else by one question for all channels. */
export class ValueReader {
  /** The one used last comes first. */
  private near: Near[] = [];
  /** Tells the question with which the drive is late. Nothing else is asked for meanwhile. */
  private late: object | undefined;

  /** `onLate` hears of the channels that have values now which were late. */
  constructor(private readonly onLate: (ids: string[]) => void) {}

  /** The last sample until there, but none in place of one that is still to come. `others` are the channels that will be asked for at the same place. */
  read(flags: number, block: Block, data: ChannelData, offset: number, others: () => ChannelData[]): number {
    const position = offset * data.samplesPerTick + data.sampleAtTickZero;
    const sample = Math.min(Math.floor(position + 1e-9), data.samples - 1);
    if (sample < 0 || (data.isLate && position >= data.samples)) return Number.NaN;
    const unit = unitIn(block, data);
    const { factor, offset: shift } = unit.line();
    const shown = this.value(block, data, sample, others) * factor + shift;
    return flags & QelDataFlags.kQelDataScaleToPrefixedUnits ? shown : shown * prefixValue(unit.shownPrefix);
  }

  /** Some that were asked for are still to come. */
  get isLate(): boolean {
    return this.late !== undefined;
  }

  /** Data has changed. */
  forget(): void {
    this.near = [];
    this.late = undefined;
  }

  private value(block: Block, data: ChannelData, sample: number, others: () => ChannelData[]): number {
    if (data.local) return data.local.sample(sample);
    if (sample === data.samples - 1 && data.newest !== undefined) return data.newest;
    const known = this.find(block, data.setup.id, sample);
    if (known !== undefined || this.late) return known ?? Number.NaN;

    const seconds = sample / data.samplesPerTick;
    const channels = [data, ...others().filter(({ local, setup }) => !local && setup.id !== data.setup.id)];
    const places = channels.map(channel => ({
      piece: channel.piece,
      sample: channel === data ? sample : Math.max(0, Math.round(seconds * channel.samplesPerTick)),
    }));
    const ids = channels.map(({ setup }) => setup.id);
    const take = ({ starts, samples }: { starts: number[]; samples: Float32Array[] }) => {
      const found = ids.map(
        (id, i) => [id, { start: starts[i] ?? 0, samples: samples[i] ?? new Float32Array(0) }] as const,
      );
      this.near = [{ block, channels: new Map(found) }, ...this.near.slice(0, kPlacesKept - 1)];
    };
    const question = { places, reach: kReach };
    const answer = getConnection().ask(kReadAround, question);
    if (answer.samples.length > 0) {
      take(answer);
      return this.find(block, data.setup.id, sample) ?? Number.NaN;
    }
    this.late = question;
    getConnection().request(kReadAround, question, (_, found) => {
      if (this.late !== question) return; // the data has changed since
      this.late = undefined;
      if (!found) return;
      take(found);
      this.onLate(ids);
    });
    return Number.NaN;
  }

  private find(block: Block, id: string, sample: number): number | undefined {
    for (const near of this.near) {
      const channel = near.block === block ? near.channels.get(id) : undefined;
      const value = channel?.samples[sample - channel.start];
      if (value === undefined) continue;
      if (near !== this.near[0]) this.near = [near, ...this.near.filter(other => other !== near)];
      return value;
    }
    return undefined;
  }
}

function copyConverted(items: Float32Array, unit: UnitSysImpl, into: Uint8Array): void {
  const { factor, offset } = unit.line();
  const isAligned = into.byteOffset % 4 === 0;
  const target = isAligned
    ? new Float32Array(into.buffer as ArrayBuffer, into.byteOffset, items.length)
    : new Float32Array(items.length);
  if (factor === 1 && offset === 0) target.set(items);
  else for (let i = 0; i < items.length; i++) target[i] = (items[i] as number) * factor + offset;
  if (!isAligned) into.set(new Uint8Array(target.buffer));
}
