import type { Expression } from 'engine/functions/calls/expression';
import { QelEnumDataType, RangeCalcCallbackFlags, SysEventType } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type { SysEventData } from 'engine/protocol/event-data';
import type { ChannelIdRecord } from 'engine/protocol/types';
import type { Channel } from '../dataset/channels';
import type { DatasetCore } from '../dataset/dataset-core';
import { uniqueName } from '../dataset/unique-name';
import { turns } from '../turns';
import { CalculatedSignal } from './calculated-signal';

/** One output of a calculation that is to become a channel. */
export interface Output {
  expression: Expression;
  defaultName: string;
  outputType: number;
}

export interface OutputKind {
  /** Nobody has asked for its values. */
  isOnDemand?: boolean;
  /** It is no signal of the dataset, and is not stored. */
  isPassing?: boolean;
}

/** The calculated channels of one dataset. Whoever has made them last owns them, and frees them again. */
export class CalculatedChannels {
  /** Names of such channels in the dataset from which this one was cloned: there they have these ids. */
  idsInOrigin: ReadonlyMap<string, string> = new Map();
  private readonly signals = new Map<string, CalculatedSignal>();
  private readonly owners = new Map<string, object>();
  private readonly searches = new Map<string, { id: string; users: Set<object> }>();
  private lastSearch = 0;
  private readonly released: { ids: readonly string[]; owner: object }[] = [];
  /** More of these has been computed; told together. */
  private readonly appended = new Map<string, (() => void)[]>();

  constructor(private readonly dataset: DatasetCore) {}

  /** Makes the channel, or gives an existing one this calculation, and answers its id and its names. */
  commit(record: ChannelIdRecord, output: Output, owner: object, kind: OutputKind = {}): ChannelIdRecord {
    const { channels } = this.dataset;
    // Names of calculations that have gone are free for new ones at once.
    if (!record.id) this.removeReleased();
    const wantedName = record._userName ?? '';
    const calcName = this.uniqueCalcName(record.id, record._calcName || output.defaultName);
    const id = this.idFor(record.id, wantedName || calcName);
    const signal = this.signals.get(id) ?? new CalculatedSignal(this.dataset, id, kind.isPassing && 'passing');
    signal.use(output.expression, (output.outputType & QelEnumDataType.Event) !== 0, kind.isOnDemand);
    this.signals.set(id, signal);
    this.owners.set(id, owner);
    const channel = channels.addCalculated(id, calcName, signal, wantedName);
    return { id, _userName: wantedName && channel.name, _calcName: calcName };
  }

  /** The hidden channel with the events that a search finds in a signal, shared by all who use the same search. */
  eventChannel(source: string, { preset, value }: { preset: string; value: number }, user: object): string {
    const search = JSON.stringify([source, preset, value]);
    let found = this.searches.get(search);
    if (!found) {
      const id = `events${++this.lastSearch}`;
      const nodes = [{ signal: source }, { value: 'Count' }, { value: preset }, { value }];
      const signal = new CalculatedSignal(this.dataset, id, 'hidden');
      signal.use({ nodes: [...nodes, { fn: 'CyclicMeasurement', args: [0, 1, 2, 3] }], result: 4 }, true);
      this.signals.set(id, signal);
      this.dataset.channels.addCalculated(id, id, signal);
      signal.refresh(this.dataset.blocks.blocks);
      found = { id, users: new Set() };
      this.searches.set(search, found);
    }
    // One whose settings have changed leaves the events of the former ones.
    if (!found.users.has(user)) this.releaseEvents(user);
    found.users.add(user);
    return found.id;
  }

  releaseEvents(user: object): void {
    for (const [search, { id, users }] of this.searches) {
      if (!users.delete(user) || users.size > 0) continue;
      this.searches.delete(search);
      this.remove([id]);
    }
  }

  /** Computes the new channels, and whatever is made from them, in every block. */
  computeFrom(ids: readonly string[]): void {
    this.dataset.rangeCalculations.channelsChanged();
    const changed = this.refresh(ids);
    if (changed.length > 0) this.dataset.raiseDataChanged(changed);
  }

  /** Computes anew what is made from these channels, and what has failed; answers those that have other values now. */
  refresh(ids: readonly string[]): string[] {
    const failed = [...this.signals.values()].filter(({ hasFailed }) => hasFailed);
    const sources = new Set([...ids, ...failed.map(({ id }) => id)]);
    const changed: string[] = [];
    // One that is made from others may stand before them, so this goes on until nothing is added.
    for (let count = 0; count < sources.size; ) {
      count = sources.size;
      for (const { id, sources: own } of this.signals.values()) {
        if (own.some(source => sources.has(source))) sources.add(id);
      }
    }
    const { blocks } = this.dataset.blocks;
    // Each behind those that it is made from: it reads their new results.
    const refresh = (id: string) => {
      const signal = sources.delete(id) ? this.signals.get(id) : undefined;
      if (!signal) return;
      signal.sources.forEach(refresh);
      if (signal.refresh(blocks) && !signal.isHidden) changed.push(id);
    };
    for (const id of this.signals.keys()) refresh(id);
    if (changed.length > 0)
      this.dataset.rangeCalculations.changed(RangeCalcCallbackFlags.kRangeCalcChangedData, changed);
    return changed;
  }

  followDataToCome(): void {
    const changed = [...this.signals.values()].filter(signal => signal.followDataToCome()).map(({ id }) => id);
    if (changed.length > 0) this.dataset.raiseDataChanged(changed);
  }

  /** A block has begun, or blocks were cut, removed or brought back. */
  followBlocks(): void {
    const { blocks } = this.dataset.blocks;
    const present = new Set(blocks);
    for (const signal of this.signals.values()) {
      signal.keepOnly(present);
      for (const block of blocks) signal.inBlock(block);
    }
  }

  /** Those that are fed by one of these. */
  dependentsOf(ids: readonly string[]): string[] {
    return [...this.signals.values()]
      .filter(signal => !signal.isHidden && !ids.includes(signal.id))
      .filter(({ sources }) => sources.some(source => ids.includes(source)))
      .map(({ id }) => id);
  }

  /** At the end of the turn, unless another calculation has taken them over by then. */
  release(ids: readonly string[], owner: object): void {
    this.released.push({ ids, owner });
    turns.add(() => this.removeReleased());
  }
  private removeReleased(): void {
    for (const { ids, owner } of this.released.splice(0)) this.remove(ids.filter(id => this.owners.get(id) === owner));
  }

  remove(ids: readonly string[]): void {
    if (ids.length === 0) return;
    for (const id of ids) {
      this.signals.get(id)?.keepOnly(new Set());
      this.signals.delete(id);
      this.owners.delete(id);
      this.dataset.channels.removeCalculated(id);
    }
    this.computeFrom(ids);
  }

  end(): void {
    for (const signal of this.signals.values()) signal.keepOnly(new Set());
    this.signals.clear();
  }

  /** More of a finished block has been computed. */
  raiseAppended(id: string, apply: () => void): void {
    if (this.appended.size === 0) queueMicrotask(() => this.tellAppended());
    const applies = this.appended.get(id);
    if (applies) applies.push(apply);
    else this.appended.set(id, [apply]);
  }

  /** Some of its values will be missing until a calculation is made anew. */
  raiseFailure(id: string, reason: string): void {
    const { events } = this.dataset;
    const error = new ZorbelError(reason, 'CALCULATION');
    const data: SysEventData<SysEventType.kOnBlockDataError> = { type: 'signals data', channelIds: [id] };
    events.add(() => events.handler(error, SysEventType.kOnBlockDataError, data));
  }

  private tellAppended(): void {
    const appended = new Map(this.appended);
    this.appended.clear();
    const channelIds = [...appended.keys()].filter(id => !this.signals.get(id)?.isHidden);
    const apply = () => {
      for (const one of [...appended.values()].flat()) one();
      this.dataset.values.forget();
    };
    if (channelIds.length === 0) this.dataset.afterEvents(apply);
    else
      this.dataset.raise(SysEventType.kOnUpdateChannels, { type: 'signals data', channelIds, appended: true }, apply);
  }

  private idFor(wanted: string, name: string): string {
    const { dataset } = this;
    const given = wanted || (this.idsInOrigin.get(name) ?? '');
    const known = dataset.channels.find(given);
    const isFree = given !== '' && (!known || known.calculated !== undefined) && !/^\d+$/.test(given);
    if (!isFree || (wanted === '' && known)) return `c${dataset.nextCalculated++}`;
    const number = Number(/^c(\d+)$/.exec(given)?.[1] ?? 0);
    dataset.nextCalculated = Math.max(dataset.nextCalculated, number + 1);
    return given;
  }

  private uniqueCalcName(id: string, name: string): string {
    const others = [...this.dataset.channels.all].filter((other: Channel) => other.id !== id);
    return uniqueName(name, taken => others.some(other => other.defaultName === taken));
  }
}
