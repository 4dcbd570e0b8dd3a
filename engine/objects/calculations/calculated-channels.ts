import type { Expression } from 'engine/functions/calls/expression';
import { QelEnumDataType, RangeCalcCallbackFlags, SysEventType } from 'engine/protocol/enums';
import type { ChannelIdRecord } from 'engine/protocol/types';
import type { Channel } from '../dataset/channels';
import type { DatasetCore } from '../dataset/dataset-core';
import { uniqueName } from '../dataset/unique-name';
import { turns } from '../turns';
import type { UnitSysImpl } from '../units/unit';
import { CalculatedSignal } from './calculated-signal';

/** One output of a calculation that is to become a channel. */
export interface Output {
  expression: Expression;
  defaultName: string;
  outputType: number;
}

/** The calculated channels of one dataset. Whoever has made them last owns them, and frees them again. */
export class CalculatedChannels {
  /** Names of such channels in the dataset from which this one was cloned: there they have these ids. */
  idsInOrigin: ReadonlyMap<string, string> = new Map();
  /** Of data to come, as the file has them: it does not hold the channels. */
  storedUnits: ReadonlyMap<string, UnitSysImpl> = new Map();
  private readonly signals = new Map<string, CalculatedSignal>();
  private readonly owners = new Map<string, object>();
  private readonly searches = new Map<string, { id: string; users: Set<object> }>();
  private lastSearch = 0;
  /** More of these has been computed; told together. */
  private readonly appended = new Map<string, (() => void)[]>();

  constructor(private readonly dataset: DatasetCore) {}

  /** Makes the channel, or gives an existing one this calculation, and answers its id and its names. */
  commit(record: ChannelIdRecord, output: Output, owner: object): ChannelIdRecord {
    const { channels } = this.dataset;
    const wantedName = record._userName ?? '';
    const calcName = this.uniqueCalcName(record.id, record._calcName || output.defaultName);
    const id = this.idFor(record.id, wantedName || calcName);
    const signal = this.signals.get(id) ?? new CalculatedSignal(this.dataset, id);
    signal.use(output.expression, (output.outputType & QelEnumDataType.Event) !== 0);
    this.signals.set(id, signal);
    this.owners.set(id, owner);
    const channel = channels.addCalculated(id, calcName, signal);
    channel.unit ??= this.storedUnits.get(id);
    if (wantedName !== channel.wantedName) channels.rename(channel, wantedName);
    return { id, _userName: wantedName && channel.name, _calcName: calcName };
  }

  /** The hidden channel with the events that a search finds in a signal, shared by all who use the same search. */
  eventChannel(source: string, { preset, value }: { preset: string; value: number }, user: object): string {
    const search = JSON.stringify([source, preset, value]);
    let found = this.searches.get(search);
    if (!found) {
      const id = `events${++this.lastSearch}`;
      const nodes = [{ signal: source }, { value: 'Count' }, { value: preset }, { value }];
      const signal = new CalculatedSignal(this.dataset, id, true);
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

  /** Computes anew what is made from these channels; answers those that have other values now. */
  refresh(ids: readonly string[]): string[] {
    const sources = new Set(ids);
    const changed: string[] = [];
    // One that is made from others may stand before them, so this goes on until nothing is added.
    for (let count = 0; count < sources.size; ) {
      count = sources.size;
      for (const { id, sources: own } of this.signals.values()) {
        if (own.some(source => sources.has(source))) sources.add(id);
      }
    }
    const { blocks } = this.dataset.blocks;
    for (const signal of this.signals.values()) {
      if (sources.has(signal.id) && signal.refresh(blocks) && !signal.isHidden) changed.push(signal.id);
    }
    if (changed.length > 0)
      this.dataset.rangeCalculations.changed(RangeCalcCallbackFlags.kRangeCalcChangedData, changed);
    return changed;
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

  /** Also of those that were not made anew since the file was opened. */
  unitsToCome(): Map<string, UnitSysImpl> {
    const units = new Map(this.storedUnits);
    for (const { id, unit, calculated } of this.dataset.channels.all) if (unit && calculated) units.set(id, unit);
    return units;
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
    turns.add(() => this.remove(ids.filter(id => this.owners.get(id) === owner)));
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
    return uniqueName(name, taken => others.some(other => other.name === taken || other.defaultName === taken));
  }
}
