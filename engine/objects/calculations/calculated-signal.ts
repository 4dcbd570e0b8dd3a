import type { Expression } from 'engine/functions/calls/expression';
import { ExpressionRun } from 'engine/functions/run/run-expression';
import type { SignalReader } from 'engine/functions/run/signal-reader';
import type { DescribedSignal } from 'engine/protocol/calculation-messages';
import { ZorbelError } from 'engine/protocol/error';
import type { RecordedChannel } from 'engine/protocol/records';
import { type Block, type ChannelData, type Range, rangeOf } from '../dataset/block';
import type { CalculatedChannel } from '../dataset/channels';
import type { DatasetCore } from '../dataset/dataset-core';
import { ComputedData, GapData, type ResultLook } from './computed-data';
import { asReader, describeSignal, describeToCome } from './describe-signal';

interface InBlock {
  data: ComputedData | GapData;
  /** Changes whenever the values or their look do. */
  origin: string;
  /** Some source was off, but not all of them. */
  lacksSource: boolean;
}

interface ShownLook extends Pick<DescribedSignal, 'unit' | 'prefix'> {
  range: Range;
}

/** A calculation that makes a channel: its results in every block of its dataset. */
export class CalculatedSignal implements CalculatedChannel {
  /** Channels from which it is made. */
  sources: readonly string[] = [];
  hasEvents = false;
  /** Nobody has asked for its values: it is only described. */
  private isOnDemand = false;
  private expression: Expression = { nodes: [{ value: undefined }], result: 0 };
  private readonly inBlocks = new Map<Block, InBlock>();
  private isLookingAtSources = false;
  /** What blocks without any value look like; nothing when there are none. */
  private inGaps: CalculatedChannel['toCome'] | undefined;

  constructor(
    private readonly dataset: DatasetCore,
    readonly id: string,
    /** No signal of the dataset, but what a readout shows, or the engine's own. */
    private readonly kind: 'passing' | 'hidden' | false = false,
  ) {}

  /** No list shows it. */
  get isHidden(): boolean {
    return this.kind === 'hidden';
  }
  get isPassing(): boolean {
    return this.kind !== false;
  }

  /** From now on it is made in this way; the next `refresh` computes what that changes. */
  use(expression: Expression, hasEvents: boolean, isOnDemand = false): void {
    this.expression = expression;
    this.hasEvents = hasEvents;
    this.isOnDemand = isOnDemand;
    this.sources = [...new Set(expression.nodes.flatMap(node => ('signal' in node ? node.signal : [])))];
  }

  /** That of its sources, when they agree. */
  get subject(): string {
    const { channels } = this.dataset;
    const subjects = this.lookAtSources(
      () =>
        new Set(this.sources.flatMap(id => channels.findSource(id) ?? []).map(source => channels.subjectOf(source))),
    );
    const [subject, other] = subjects ?? [];
    return other === undefined ? (subject ?? '') : '';
  }

  get toCome(): CalculatedChannel['toCome'] {
    const { secsPerTickToCome: secsPerTick } = this.dataset;
    const signals = new Map<string, DescribedSignal>();
    this.lookAtSources(() => {
      for (const id of this.sources) {
        const signal = this.sourceToCome(id, secsPerTick);
        if (signal) signals.set(id, signal);
      }
    });
    const { look, range, samplesPerTick } = this.look(signals, secsPerTick);
    return { samplesPerTick, baseUnit: look.unit, basePrefix: look.prefix, range };
  }

  private sourceToCome(id: string, secsPerTick: number): DescribedSignal | undefined {
    const { channels } = this.dataset;
    const source = channels.find(id);
    const setup = source && channels.setupToCome(source);
    if (!source || !setup) return undefined;
    const range = 'range' in setup ? setup.range : rangeOf(setup.fullScale);
    const hasEvents = source.calculated?.hasEvents ?? false;
    return describeToCome(channels.unitToCome(source), range, setup.samplesPerTick, secsPerTick, hasEvents);
  }

  get hasFailed(): boolean {
    return [...this.inBlocks.values()].some(({ data }) => data.hasFailed);
  }

  inBlock(block: Block): ChannelData | undefined {
    return this.inBlocks.get(block)?.data ?? this.describe(block);
  }

  /** Computes it anew where its sources have changed since; answers whether that is so anywhere. */
  refresh(blocks: readonly Block[]): boolean {
    let hasChanged = false;
    for (const block of blocks) {
      const before = this.inBlocks.get(block);
      this.describe(block);
      hasChanged ||= before !== undefined && this.inBlocks.get(block) !== before;
    }
    return hasChanged;
  }

  /** What the next data will be like may have changed: answers whether blocks that lack a source look different now. */
  followDataToCome(): boolean {
    const before = this.inGaps;
    if (before) this.inGaps = this.toCome;
    const lacking = [...this.inBlocks].flatMap(([block, { lacksSource }]) => (lacksSource ? block : []));
    return this.refresh(lacking) || JSON.stringify(this.inGaps) !== JSON.stringify(before);
  }

  /** Other blocks are gone. */
  keepOnly(blocks: ReadonlySet<Block>): void {
    for (const [block, { data }] of this.inBlocks) {
      if (blocks.has(block)) continue;
      data.drop();
      this.inBlocks.delete(block);
    }
  }

  requireValues(block: Block | undefined): void {
    const all = [...this.inBlocks.values()];
    if (all.length === 0 || all.some(({ data }) => data.hasValues)) return;
    if (block) this.inBlocks.get(block)?.data.want();
    throw new ZorbelError(`${this.dataset.channels.find(this.id)?.name} is still being calculated.`, 'CALCULATING');
  }

  private describe(block: Block): ChannelData | undefined {
    const leads = new Map<SignalReader, ChannelData>();
    const signals = new Map<string, DescribedSignal>();
    const readers = new Map<string, SignalReader>();
    const absent = new Map<string, DescribedSignal>();
    const isFree = this.lookAtSources(() => {
      for (const id of this.sources) {
        const data = this.dataset.data(block, id);
        if (!data) {
          const signal = this.sourceToCome(id, block.secsPerTick);
          if (signal) absent.set(id, signal);
          continue;
        }
        const signal = describeSignal(block, data, this.dataset.channels.find(id));
        if (data instanceof GapData) {
          absent.set(id, signal);
          continue;
        }
        const reader = asReader(signal);
        signals.set(id, signal);
        readers.set(id, reader);
        leads.set(reader, data);
      }
      return true;
    });
    // A calculation that is made from itself has no values.
    if (!isFree) return undefined;

    // Without those that were off, the unit would be another one than elsewhere.
    const lacksSource = absent.size > 0 && signals.size > 0;
    const complete = lacksSource ? this.look(new Map([...signals, ...absent]), block.secsPerTick) : undefined;
    const shown = complete && { unit: complete.look.unit, prefix: complete.look.prefix, range: complete.range };
    const origin = originText(this.expression, signals, shown);
    const known = this.inBlocks.get(block);
    if (known?.origin === origin && !known.data.hasFailed) {
      if (!this.isOnDemand) known.data.want();
      return known.data;
    }
    known?.data.drop();
    const data = this.make(block, signals, readers, leads, shown);
    this.inBlocks.set(block, { data, origin, lacksSource });
    return data;
  }

  private make(
    block: Block,
    signals: ReadonlyMap<string, DescribedSignal>,
    readers: ReadonlyMap<string, SignalReader>,
    leads: ReadonlyMap<SignalReader, ChannelData>,
    shown: ShownLook | undefined,
  ): ComputedData | GapData {
    const { timing, look, range: ownRange } = this.look(signals, block.secsPerTick, readers);
    const { unit: baseUnit, prefix: basePrefix, range } = shown ?? { ...look, range: ownRange };
    const lead = leads.get(timing as SignalReader);
    // Where its sources were off, it looks as it does elsewhere.
    if (!lead) {
      this.inGaps = this.toCome;
      return new GapData(block, () => this.lookIn(block, { ...(this.inGaps ?? this.toCome), samplesPerTick: 1 }));
    }
    const { samplesPerTick, sampleAtTickZero } = lead;
    const own = { samplesPerTick, baseUnit, basePrefix, range };
    const result: ResultLook = { ...this.lookIn(block, own), sampleAtTickZero };
    const { calculations } = this.dataset;
    return new ComputedData(block, result, lead, this.expression, Object.fromEntries(signals), !this.isOnDemand, {
      grown: apply => calculations.raiseAppended(this.id, apply),
      failed: reason => calculations.raiseFailure(this.id, reason),
    });
  }

  private lookIn(
    { secsPerTick }: Block,
    { samplesPerTick, baseUnit, basePrefix, range }: CalculatedChannel['toCome'],
  ): Pick<ResultLook, 'setup' | 'range'> {
    const setup: RecordedChannel = {
      id: this.id,
      defaultName: '',
      samplesPerTick,
      fullScale: Math.max(Math.abs(range.min), Math.abs(range.max)),
      baseUnit,
      basePrefix,
      settings: { samplesPerSec: Number((samplesPerTick / secsPerTick).toPrecision(14)) },
    };
    return { setup, range };
  }

  /** What comes out of these signals, found without computing anything. */
  private look(
    signals: ReadonlyMap<string, DescribedSignal>,
    secsPerTick: number,
    readers: ReadonlyMap<string, SignalReader> = new Map([...signals].map(([id, signal]) => [id, asReader(signal)])),
  ) {
    const { timing, look } = new ExpressionRun(this.expression, { signal: id => readers.get(id) });
    const range: Range = { min: look.min, max: look.max, noise: look.noise };
    const samplesPerTick = timing.samplesPerSec > 0 ? Number((timing.samplesPerSec * secsPerTick).toPrecision(14)) : 1;
    return { timing, look, range, samplesPerTick };
  }

  /** Nothing when somebody is at it already: then the calculation is made from itself. */
  private lookAtSources<T>(work: () => T): T | undefined {
    if (this.isLookingAtSources) return undefined;
    this.isLookingAtSources = true;
    try {
      return work();
    } finally {
      this.isLookingAtSources = false;
    }
  }
}

/** Without the ends of the pieces: a block that has ended has the samples that it had. */
function originText(
  expression: Expression,
  signals: ReadonlyMap<string, DescribedSignal>,
  shown: ShownLook | undefined,
): string {
  const sources = [...signals].map(([id, signal]) => [id, { ...signal, piece: { ...signal.piece, end: 0 } }]);
  return JSON.stringify([expression, sources, shown]);
}
