import { kDefaultCyclePreset } from 'engine/functions/cycles/presets';
import { findRangeClass } from 'engine/functions/ranges/calculate-range';
import type { RangeClass } from 'engine/functions/ranges/range-classes';
import { unitOfDifference } from 'engine/functions/units';
import type { RangeAnswer } from 'engine/protocol/calculation-messages';
import {
  RangeCalcCallbackFlags as Flags,
  QelRangeCalcFlags,
  RangeCalcCreateFlags,
  RangeCalcManagerIndices,
  UnitPrefix,
} from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type { Cb, RangeCalcCallback, RangeCalcSys } from 'engine/protocol/types';
import { kPrefixNames } from 'engine/protocol/unit-prefixes';
import type { Channel } from '../dataset/channels';
import type { DatasetCore } from '../dataset/dataset-core';
import { Handle } from '../handle';
import { turns } from '../turns';
import { prefixValue } from '../units/unit';
import { type AskedRange, OpenRanges } from './open-ranges';
import type { CycleSettings, RangeTopic, TickRange } from './range-question';

const kWorking = 'working';

export interface RangeOptions {
  manager: number;
  className: string;
  callback: RangeCalcCallback;
  dataChannelId: string | undefined;
  /** An engine id or the name shown, for a channel whose own id is not known yet. */
  recordedChannelId: string;
  subject: string;
  rangeFlags: number;
  createFlags: number;
}

/** Its answer would have changed with the next data. */
interface EarlyRange {
  range: AskedRange;
  /** Ticks of the filling block. */
  askAgainAt: number;
}

/** Before so much more has been recorded, nothing new is worked out. */
const kNewsSeconds = 0.5;

/**
 * One thing worked out of ranges of one channel. The selection has one range at a time and hears "working" first; a table
 * has any number of them open, each answered once. When something that results depend on has changed, the callback is told
 * so and asks again: nothing is computed unasked, but what is still open is answered with new values.
 *
 * Who does not want to hear of a block's growth gets no passing values either: a range is answered when its data are all
 * there, as those of a calculated signal are some seconds later. Until then "working" is told of it.
 */
export class RangeCalculation extends Handle<DatasetCore> implements RangeCalcSys {
  private readonly kind: RangeClass;
  private cycles: CycleSettings = { preset: kDefaultCyclePreset.name, value: kDefaultCyclePreset.value };
  private readonly open = new OpenRanges(
    () => this.topic(),
    (range, answer, topic) => this.finish(range, answer, topic),
  );
  /** The selection: told of its progress, and only the newest one is finished. */
  private selected: AskedRange | undefined;
  private early: EarlyRange[] = [];
  /** Why results are void, to be told in the next turn. */
  private reasons = 0;
  /** Some result was worked out that the filling block can still change. */
  private isIncomplete = false;
  /** Recorded seconds of the filling block at the last notice. */
  private noticedAt = 0;
  private foundChannel = false;

  constructor(
    private readonly dataset: DatasetCore,
    private readonly options: RangeOptions,
  ) {
    super(dataset, 'RangeCalc', options.className);
    this.kind = findRangeClass(options.className);
    this.foundChannel = this.channel() !== undefined;
    dataset.rangeCalculations.add(this);
  }

  setRange(startBlock: number, startOffset: number, endBlock: number, endOffset: number): void {
    if (this.isReleased) return;
    const range = { startBlock, startOffset, endBlock, endOffset, clientState: undefined };
    this.selected = range;
    turns.add(() => {
      if (this.selected === range) this.tell(kWorking, Flags.kRangeCalcClearAll);
    });
    this.open.clear();
    this.open.add(range);
  }

  queueSetRange(
    startBlock: number,
    startOffset: number,
    endBlock: number,
    endOffset: number,
    clientState: unknown,
  ): void {
    if (!this.isReleased) this.open.add({ startBlock, startOffset, endBlock, endOffset, clientState });
  }

  setCyclicMeasurementsPreset(preset: string, minPeakHeight: number, cb: Cb): void {
    this.setCycles({ preset, value: minPeakHeight }, cb);
  }

  setCyclicMeasurementsMinPeakHeight(height: number, cb: Cb): void {
    this.setCycles({ ...this.cycles, value: height }, cb);
  }

  getCyclicMeasurementsPreset(): string {
    return this.cycles.preset;
  }

  getCyclicMeasurementsMinPeakHeight(): number {
    return this.cycles.value;
  }

  getEventChannel(): string | undefined {
    const channel = this.hasCycles ? this.channel() : undefined;
    return channel && this.core.calculations.eventChannel(channel.id, this.cycles, this);
  }

  override release(): void {
    if (this.isReleased) return;
    this.open.clear();
    this.early = [];
    this.dataset.calculations.releaseEvents(this);
    this.dataset.rangeCalculations.remove(this);
    super.release();
  }

  /** What results depend on has changed; `ids` are the channels concerned, absent for all. */
  changed(reason: number, ids?: readonly string[]): void {
    const channel = this.channel();
    if (!this.dependsOn(reason) || (ids && !(channel && ids.includes(channel.id)))) return;
    this.notify(reason);
  }

  /** The channel may exist now, or not any more. */
  channelsChanged(): void {
    const isFound = this.channel() !== undefined;
    if (isFound === this.foundChannel) return;
    this.foundChannel = isFound;
    this.notify(Flags.kRangeCalcChangedChannel);
  }

  /** The filling block has grown to this length, or ended with it. */
  grown(block: number, seconds: number, isEnded: boolean): void {
    if (this.kind.source === 'comments') return;
    this.askEarlyAgain(
      ({ askAgainAt }) => askAgainAt <= (this.dataset.fillingBlock?.ticks ?? Number.POSITIVE_INFINITY),
    );
    const isConcerned = this.isIncomplete || touches(this.selected, block);
    if (seconds < this.noticedAt) this.noticedAt = 0;
    // One that is worked out slower than it changes would never be finished.
    const isDue = !this.isPatient && (this.isTable || this.open.isEmpty) && seconds - this.noticedAt >= kNewsSeconds;
    if (!isConcerned || !(isEnded || isDue)) return;
    this.noticedAt = seconds;
    this.isIncomplete = false;
    this.notify(Flags.kRangeCalcChangedData);
  }

  private get isTable(): boolean {
    return this.options.manager === RangeCalcManagerIndices.kProjectTableRangeCalcs;
  }

  private get isPatient(): boolean {
    return (this.options.createFlags & RangeCalcCreateFlags.kRangeCalcNoInvalidateIfInSamplingRecord) !== 0;
  }

  private get hasCycles(): boolean {
    return this.kind.source === 'cycles';
  }

  private get usesDelta(): boolean {
    return (this.options.rangeFlags & QelRangeCalcFlags.kRangeCalcDontApplyMarkerInCalc) === 0;
  }

  private channel(): Channel | undefined {
    const { dataChannelId, recordedChannelId, subject } = this.options;
    const { channels } = this.dataset;
    if (dataChannelId) return channels.find(dataChannelId);
    const isMeant = (channel: Channel) => channel.name === recordedChannelId && channels.subjectOf(channel) === subject;
    return channels.find(recordedChannelId) ?? [...channels.all].find(isMeant);
  }

  private dependsOn(reason: number): boolean {
    if (reason === Flags.kRangeCalcCommentChange) return this.kind.source === 'comments';
    if (reason === Flags.kRangeCalcMarkerChange) return this.kind.isRelative && this.usesDelta;
    return reason !== Flags.kRangeCalcUnitsChange || this.kind.source !== 'comments';
  }

  private notify(reason: number): void {
    if (this.reasons === 0) turns.add(() => this.tellReasons());
    this.reasons |= reason;
    this.open.askAgain();
    this.askEarlyAgain(() => true);
  }

  private askEarlyAgain(isDue: (early: EarlyRange) => boolean): void {
    const due = this.early.filter(isDue);
    if (due.length === 0) return;
    this.early = this.early.filter(one => !isDue(one));
    for (const { range } of due) this.open.add(range);
  }

  /** Until its end is there, and then the longer, the later its data are. */
  private postpone(range: AskedRange): void {
    const { fillingBlock: block } = this.dataset;
    let askAgainAt = 0;
    if (block) {
      const end = block.tickAt(range.endOffset);
      const late = block.ticks - end;
      askAgainAt = Math.max(end, block.ticks + Math.max(kNewsSeconds / block.secsPerTick, late / 4));
    }
    this.early.push({ range, askAgainAt });
    this.tell(kWorking, 0, range.clientState);
  }

  /** What was on its way went down with the former service, and what was asked since then has failed. */
  serviceReplaced(): void {
    this.notify(Flags.kRangeCalcChangedData);
  }

  private tellReasons(): void {
    const { reasons } = this;
    this.reasons = 0;
    if (this.isReleased) return;
    // A selection that has no range yet has nothing that could be void.
    if (this.isTable) this.tell(kWorking, Flags.kRangeCalcClearColumn | reasons);
    else if (this.selected) this.tell(kWorking, reasons);
  }

  private setCycles(cycles: CycleSettings, cb: Cb): void {
    if (this.isReleased) {
      turns.add(() => cb(new ZorbelError('The range calculation is used after release.', 'RELEASED')));
      return;
    }
    this.cycles = cycles;
    turns.add(() => cb(null));
  }

  private topic(): RangeTopic {
    const { dataset, kind, usesDelta, fillingBlock } = this;
    const cycles = this.hasCycles ? this.cycles : undefined;
    return { kind, dataset, channel: this.channel(), usesDelta, cycles, fillingBlock };
  }

  /** Its place, −1 for none. */
  private get fillingBlock(): number {
    return this.dataset.fillingBlock ? this.dataset.blocks.blocks.length - 1 : -1;
  }

  private finish(range: AskedRange, answer: RangeAnswer, { fillingBlock }: RangeTopic): void {
    const wasFilling = fillingBlock >= 0 && touches(range, fillingBlock);
    const isIncomplete = wasFilling && answer.isOpen === true;
    this.isIncomplete ||= isIncomplete;
    if (isIncomplete && this.isPatient) this.postpone(range);
    else this.answer(answer, range.clientState);
    // The selection's once for whoever waits, once for whoever shows it; a new range in between has its own results.
    if (this.selected === range) this.answer(answer, undefined);
    // Its last samples came while the answer was on its way.
    if (wasFilling && this.fillingBlock !== fillingBlock && !this.isReleased) this.grown(fillingBlock, 0, true);
  }

  private answer({ value, unit, prefix, reference, error }: RangeAnswer, clientState: unknown): void {
    if (this.isReleased) return;
    if (error !== undefined) {
      this.options.callback(new ZorbelError(error, 'CALCULATION'), '', '', UnitPrefix.kNoPrefix, 0, clientState);
      return;
    }
    const name = (kPrefixNames.get(prefix) ?? '') + unit;
    const units = reference === undefined ? name : unitOfDifference(name);
    const scaled = (result: number | string) =>
      typeof result === 'number' && !this.isTable ? result / prefixValue(prefix) : result;
    const shown = typeof value === 'number' && reference !== undefined ? value - reference : value;
    this.options.callback(null, scaled(shown), units, prefix, Flags.kRangeCalcCompleted, clientState, scaled(value));
  }

  private tell(result: string, flags: number, clientState?: unknown): void {
    if (!this.isReleased) this.options.callback(null, result, '', UnitPrefix.kNoPrefix, flags, clientState);
  }
}

function touches(range: TickRange | undefined, block: number): boolean {
  if (!range) return false;
  return range.startBlock <= block && (range.endBlock === -1 || range.endBlock >= block);
}
