import type { UnitPrefix } from 'engine/protocol/enums';
import type { ChannelSetup, RecordedChannel } from 'engine/protocol/records';
import type { ChannelIdRecord, NameOrder, UnitSys } from 'engine/protocol/types';
import type { DeviceInput, InputToPlace } from '../sampled-dataset';
import { UnitSysImpl } from '../units/unit';
import type { Block, ChannelData, Range } from './block';
import { uniqueName } from './unique-name';

/** What is kept of a channel, whether or not anything feeds it now. */
export interface KeptChannel {
  readonly id: string;
  /** What the user asked for; kept beside the name given, to be tried again when it is free. '' = none. */
  wantedName: string;
  /** Unique within the subject. */
  name: string;
  /** What its device or calculation calls it. */
  defaultName: string;
  subject: string;
  /** Of two channels that ask for the same name, the lower one has it. */
  precedence: number;
  /** The same for when all have one subject, or for when each has its own: for whichever is not so now. */
  otherPrecedence: number;
  /**
   * For data to come, by the kind of input and the base unit for which each was made (`conversionKey`). Only that of the present
   * ones is in force.
   */
  conversions: Map<string, UnitSysImpl>;
  /** The inputs that fed it since its last data came, the last one at the end. They may be put back. */
  feeders: readonly string[];
  /** What the last one was. */
  lastKind: string | undefined;
  /** That input is there, or is expected back: after loading until there are devices. */
  isFed: boolean;
  /** A calculation takes it: so it was when it was stored, as long as calculations are still to come. */
  isSource: boolean;
  /** The precedence that it has with its default name. */
  defaultPrecedence: number;
  /** Its precedence at first, which tells it from channels that had its number before. */
  origin: number;
}

export interface KeptChannels {
  slots: number;
  recorded: KeptChannel[];
  /** Those that gave their numbers to other inputs. */
  former: KeptChannel[];
  calculated: KeptChannel[];
}

/** One channel across all blocks. */
export interface Channel extends KeptChannel {
  /** The device input that feeds it. */
  input: DeviceInput | undefined;
  /** Absent for a recorded channel. */
  calculated: CalculatedChannel | undefined;
}

/** What a calculation adds to a channel that it makes. */
export interface CalculatedChannel {
  /** That of its sources, when they agree. */
  readonly subject: string;
  readonly hasEvents: boolean;
  /** Made for the engine's own use: no list shows it. */
  readonly isHidden: boolean;
  /** What it will be like in the next block. */
  readonly toCome: { samplesPerTick: number; baseUnit: string; basePrefix: UnitPrefix; range: Range };
  inBlock(block: Block): ChannelData | undefined;
  /** Throws while the first values are being computed. */
  requireValues(block: Block | undefined): void;
}

/** The data of a dataset, as far as its channels depend on them. */
export interface DataOfChannels {
  /** The highest slot with data, plus one. */
  readonly slotsWithData: number;
  /** As what the channel was recorded, block by block. */
  recordedAs(id: string): readonly RecordedChannel[];
  /** Whether a calculation takes the channel. */
  isSource(id: string): boolean;
}

/**
 * The channels of a dataset: recorded slots, whose ids are the texts of their numbers, and calculated channels. There are as
 * many slots as the devices fill or any block has data for.
 *
 * Nobody else decides which input feeds which slot. As long as data or a calculation hang on a slot, it belongs to the input
 * that fed it last, which gets it back whichever way it comes; in its absence only an input of the same kind takes its place.
 * Slots on which nothing hangs are free. A device that is given other hardware goes on in its slots.
 *
 * A name stays as long as its channel asks for it, also read from a file: devices that come take names that are free. What a
 * user gives up or asks for is settled among those who ask for the same, by who did so first.
 */
export class Channels {
  /** Names that are shown have changed. */
  onRenamed: (ids: string[]) => void = () => {};
  private readonly byId = new Map<string, Channel>();
  /** Channels that gave their numbers to other inputs; they come back with their own. */
  private readonly former: KeptChannel[] = [];
  /** Calculated channels that are not made now: after loading their calculations make them anew, under the same names. */
  private readonly awaited = new Map<string, KeptChannel>();
  private inputs: readonly (DeviceInput | undefined)[] | undefined;
  private madeSlots = 0;

  constructor(
    private slots: number,
    private readonly data: DataOfChannels,
  ) {}

  get slotCount(): number {
    return Math.max(this.slots, this.data.slotsWithData);
  }

  get all(): IterableIterator<Channel> {
    this.makeSlots();
    return this.byId.values();
  }

  find(id: string): Channel | undefined {
    const slot = slotOf(id);
    if (slot !== undefined && slot >= this.slotCount) {
      const channel = this.byId.get(id);
      return channel?.calculated && channel;
    }
    if (slot !== undefined) this.makeSlots();
    return this.byId.get(id);
  }

  slot(index: number): Channel | undefined {
    return index < this.slotCount ? this.find(String(index)) : undefined;
  }

  /** Also a slot that waits for its device out of sight: what is made from it keeps its name and subject. */
  findSource(id: string): Channel | undefined {
    return this.find(id) ?? this.byId.get(id);
  }

  /** None for a slot that is only there because a later one is: nothing feeds it, and nothing hangs on it. */
  idRecord(index: number): ChannelIdRecord | undefined {
    const channel = this.slot(index);
    if (!channel || !this.isShown(channel)) return undefined;
    return { id: channel.id, _userName: channel.wantedName && channel.name, _calcName: channel.defaultName };
  }

  subjectOf(channel: KeptChannel & Partial<Channel>): string {
    return channel.calculated?.subject ?? channel.subject;
  }

  // Names

  /** Answers the name really given; '' takes the user's name away. */
  rename(channel: Channel, name: string): string {
    if (name !== channel.wantedName) {
      const former = channel.name;
      channel.wantedName = name;
      putPrecedence(channel, name ? this.lastPrecedence + 1 : channel.defaultPrecedence);
      this.settleRivals(former, askedName(channel));
    }
    return channel.name;
  }

  /** Whoever comes to a subject leaves the names to those that are there; so do the channels made from it. */
  setSubject(channel: Channel, subject: string): string {
    const before = this.named().map(one => ({ one, subject: this.subjectOf(one) }));
    channel.subject = subject;
    const moved = before.filter(entry => this.subjectOf(entry.one) !== entry.subject).map(({ one }) => one);
    const { lastPrecedence } = this;
    for (const [place, one] of moved.entries()) one.precedence = lastPrecedence + 1 + place;
    if (moved.length > 0) this.settleRivals(...moved.flatMap(one => [one.name, askedName(one)]));
    return channel.name;
  }

  /**
   * Put back by an undo, it gives all their names back, except those that others have now who are not in it. Without the names
   * themselves they are settled anew in this order.
   */
  get nameOrder(): NameOrder {
    const named = this.named();
    return {
      order: Object.fromEntries(named.map(({ id, precedence }) => [id, precedence])),
      otherOrder: Object.fromEntries(named.map(({ id, otherPrecedence }) => [id, otherPrecedence])),
      names: Object.fromEntries(named.map(({ id, name }) => [id, name])),
    };
  }
  set nameOrder({ order, otherOrder = {}, names }: NameOrder) {
    for (const channel of this.named()) {
      channel.precedence = order[channel.id] ?? channel.precedence;
      channel.otherPrecedence = otherOrder[channel.id] ?? channel.otherPrecedence;
    }
    const isNew = ({ id }: KeptChannel) => names !== undefined && !(id in names);
    this.giveNames(({ id, name }) => names && (names[id] ?? name), isNew);
  }

  /** A name has become free, and another one is asked for: whoever asks for one of them chooses anew. */
  private settleRivals(...names: string[]): void {
    this.giveNames(one => (names.some(name => isMadeFrom(askedName(one), name)) ? undefined : one.name));
  }

  /** To be called when the data have changed under which names are kept. */
  settleNames(): void {
    this.giveNames(({ name }) => name);
  }

  /** Whoever has a name to keep, and asks for it, has it before others choose. */
  private giveNames(
    nameToKeep: (channel: KeptChannel) => string | undefined,
    isFirst: (channel: KeptChannel) => boolean = () => false,
  ): void {
    this.addSlots();
    const named = this.named();
    const given = new Map<KeptChannel, string>();
    const taken = new Set<string>();
    const keyOfName = (channel: KeptChannel, name: string) => JSON.stringify([this.subjectOf(channel), name]);
    const give = (channel: KeptChannel, name: string) => {
      given.set(channel, name);
      taken.add(keyOfName(channel, name));
    };
    for (const channel of named.toSorted((a, b) => Number(isFirst(b)) - Number(isFirst(a)))) {
      if (!channel.calculated && slotOf(channel.id) !== undefined) channel.defaultName = this.defaultNameOf(channel);
      const name = nameToKeep(channel);
      if (name && isMadeFrom(askedName(channel), name) && !taken.has(keyOfName(channel, name))) give(channel, name);
    }
    const renamed: string[] = [];
    for (const channel of named) {
      const isTaken = (name: string) => taken.has(keyOfName(channel, name));
      if (!given.has(channel)) give(channel, uniqueName(askedName(channel), isTaken));
      const name = given.get(channel) ?? '';
      if (name !== channel.name && channel.name !== '') renamed.push(channel.id);
      channel.name = name;
    }
    if (renamed.length > 0) this.onRenamed(renamed);
  }

  /** All whose names count, those first that may choose first. A slot that is not shown waits for its device with its name. */
  private named(): (KeptChannel & Partial<Channel>)[] {
    const awaited = [...this.awaited.values()].filter(({ defaultName }) => defaultName !== '');
    const shown = [...this.byId.values()].filter(channel => this.isShown(channel));
    return [...shown, ...awaited].sort((a, b) => a.precedence - b.precedence);
  }

  private isShown({ id, calculated, isFed }: Channel): boolean {
    return calculated !== undefined || (Number(id) < this.slotCount && (isFed || this.isNeeded(id)));
  }

  private get lastPrecedence(): number {
    const all = [...this.byId.values(), ...this.former, ...this.awaited.values()];
    return Math.max(0, ...all.flatMap(one => [one.precedence, one.otherPrecedence, one.defaultPrecedence, one.origin]));
  }

  /**
   * Data keep the name under which they were recorded. Hardware that was not found yet has only numbers for its inputs: until
   * it is there, the name of before stays.
   */
  private defaultNameOf({ id, defaultName, input }: KeptChannel & Partial<Channel>): string {
    const recorded = this.data.recordedAs(id).map(one => one.defaultName);
    const named = recorded.find(name => !/^Input \d+$/.test(name)) ?? recorded[0];
    const found = input?.isHardwareMissing ? undefined : input?.defaultName;
    return named ?? found ?? (defaultName || input?.defaultName || `Input ${Number(id) + 1}`);
  }

  // Inputs

  /**
   * Which slot each input is to feed; `taken` are those that others feed. One that is put back goes on where it was, unless
   * somebody else has recorded there since.
   */
  placeInputs(inputs: readonly InputToPlace[], taken: Iterable<number> = []): number[] {
    const occupied = new Set(taken);
    const places = new Map<InputToPlace, number>();
    const lastSlot = Math.max(-1, ...[...this.byId.keys()].map(id => slotOf(id) ?? -1));
    const findSlot = (isRight: (slot: number) => boolean) => {
      for (let slot = 0; slot <= lastSlot; slot++) if (!occupied.has(slot) && isRight(slot)) return slot;
      return undefined;
    };
    const place = (choose: (input: InputToPlace) => number | undefined) => {
      for (const input of inputs) {
        const slot = places.has(input) ? undefined : choose(input);
        if (slot === undefined || occupied.has(slot)) continue;
        places.set(input, slot);
        occupied.add(slot);
      }
    };
    place(({ setup, formerSlot: slot }) => (slot !== undefined && this.mayReturn(slot, setup) ? slot : undefined));
    place(({ setup }) => findSlot(slot => this.isNeeded(String(slot)) && this.lastInput(slot) === keyOf(setup)));
    place(({ setup }) => findSlot(slot => this.isNeeded(String(slot)) && this.mayTakeOver(slot, setup)));
    place(() => findSlot(slot => !this.isNeeded(String(slot))) ?? Math.max(lastSlot, ...occupied) + 1);
    return inputs.map(input => places.get(input) as number);
  }

  private mayReturn(slot: number, input: ChannelSetup): boolean {
    const { feeders = [] } = this.byId.get(String(slot)) ?? {};
    // Former versions did not note who had fed a slot.
    if (feeders.length === 0 || feeders.includes(keyOf(input))) return true;
    return !this.isNeeded(String(slot)) || this.isOfKind(slot, input);
  }

  /** One that was here before has a place of its own: it replaces nobody else. */
  private mayTakeOver(slot: number, input: ChannelSetup): boolean {
    const key = keyOf(input);
    const hasDataIn = (id: string) => this.data.recordedAs(id).some(one => keyOf(one) === key);
    const wasHere = () =>
      [...this.byId.values(), ...this.former].some(({ id, feeders }) => feeders.includes(key) || hasDataIn(id));
    return this.isOfKind(slot, input) && (hasDataIn(String(slot)) || !wasHere());
  }

  /** Whether the input goes on with what there is. Its own data it knows also while its hardware, which has the names, is missing. */
  private isOfKind(slot: number, input: ChannelSetup): boolean {
    const recorded = this.data.recordedAs(String(slot));
    if (recorded.length === 0) return this.byId.get(String(slot))?.lastKind === kindOf(input);
    return recorded.every(one => keyOf(one) === keyOf(input) || kindOf(one) === kindOf(input));
  }

  private lastInput(slot: number): string | undefined {
    return this.byId.get(String(slot))?.feeders.at(-1);
  }

  /** Data or a calculation hang on the channel. */
  private isNeeded(id: string): boolean {
    return this.data.recordedAs(id).length > 0 || this.isSource(id);
  }

  private isSource(id: string): boolean {
    const isStillToCome = () => [...this.awaited.values()].some(({ defaultName }) => defaultName !== '');
    return this.data.isSource(id) || (this.byId.get(id)?.isSource === true && isStillToCome());
  }

  /** Devices were added, removed or set. */
  setInputs(inputs: readonly (DeviceInput | undefined)[]): void {
    // A recording that was just opened shows its stored slots until its devices are back.
    if (inputs.length === 0 && this.inputs === undefined) return;
    const before = new Map(this.named().map(channel => [channel, askedName(channel)]));
    this.inputs = inputs;
    this.slots = inputs.length;
    this.addSlots();
    for (const channel of [...this.byId.values()]) {
      const slot = slotOf(channel.id);
      if (slot !== undefined) this.feed(channel, inputs[slot]);
    }
    this.putBehind(before);
    this.settleNames();
  }

  private feed(channel: Channel, input: DeviceInput | undefined): void {
    const { id } = channel;
    let fed = channel;
    if (input?.isLacking) {
      // It may be put back, but the signal still belongs to the last one that was there.
      const key = keyOf(input);
      fed.feeders = [key, ...fed.feeders.filter(one => one !== key)];
    } else if (input) {
      const key = keyOf(input);
      const lastInput = channel.feeders.at(-1);
      // Whoever is there already and has other hardware now goes on in its channel.
      if (!channel.isFed && lastInput !== undefined && lastInput !== key) fed = this.replace(channel, key);
      fed.feeders = [...fed.feeders.filter(one => one !== key), key];
      if (!input.isHardwareMissing) fed.lastKind = kindOf(input);
    } else if (channel.input && !this.isNeeded(id)) {
      const predecessor = this.former.findLast(one => one.id === id)?.feeders.at(-1);
      if (predecessor !== undefined) fed = this.replace(channel, predecessor);
    }
    fed.input = input;
    fed.isFed = input !== undefined;
  }

  /** Another input has the number now: with what it had before, else with nothing of its predecessor but what hangs on it. */
  private replace(channel: Channel, key: string): Channel {
    const { id } = channel;
    const place = this.former.findIndex(({ feeders }) => feeders.at(-1) === key);
    const [known] = place < 0 ? [] : this.former.splice(place, 1);
    if (this.isNeeded(id)) {
      this.former.push(copyOf(channel));
      channel.conversions = known?.conversions ?? new Map();
      return channel;
    }
    this.former.push(channel);
    const begun = { ...emptyChannel(id, this.lastPrecedence + 1), ...known, id };
    this.byId.set(id, begun);
    return begun;
  }

  /** Who comes, or asks for another name because of its new input, may choose a name when those that are there have theirs. */
  private putBehind(before: ReadonlyMap<KeptChannel, string>): void {
    const named = this.named();
    const came = named.filter(channel => {
      if (!channel.calculated && slotOf(channel.id) !== undefined) channel.defaultName = this.defaultNameOf(channel);
      return before.get(channel) !== askedName(channel);
    });
    const stayed = named.filter(channel => !came.includes(channel));
    if (came.length === 0 || stayed.every(({ precedence }) => precedence < (came[0]?.precedence ?? 0))) return;
    const { lastPrecedence } = this;
    for (const [place, channel] of came.entries()) putPrecedence(channel, lastPrecedence + 1 + place, 'by default');
  }

  /** A block has begun. */
  recordingBegins(recorded: readonly ChannelSetup[]): void {
    for (const setup of recorded) {
      const channel = this.byId.get(setup.id);
      if (channel) channel.feeders = [keyOf(setup)];
    }
  }

  // Units of data to come

  /** Only in force for data that come from the kind of input, and in the base unit, for which it was made. */
  setConversion(channel: Channel, unit: UnitSys, kind?: string): void {
    const values = unit.getTwoPointConversionValues();
    const { conversions } = channel;
    const baseUnit = values.unprefixedBaseUnitName;
    const key = conversionKey(baseUnit, kind ?? this.inputKind(channel, baseUnit));
    conversions.delete(key);
    conversions.set(key, UnitSysImpl.from(values));
  }

  /** Of the input that is there now, or of the last one that delivered data in that base unit. */
  inputKind(channel: Channel, baseUnit: string): string | undefined {
    const known = [...this.data.recordedAs(channel.id), this.setupToCome(channel)];
    return inputKindOf(known.findLast(setup => setup?.baseUnit === baseUnit));
  }

  conversionToCome(channel: Channel): UnitSysImpl | undefined {
    const { conversions } = channel;
    if (conversions.size === 0) return undefined;
    const base = this.setupToCome(channel);
    // Until the devices are there, the last one is the best guess.
    if (!base) return [...conversions.values()].at(-1);
    const { baseUnit, basePrefix } = base;
    const conversion =
      conversions.get(conversionKey(baseUnit, inputKindOf(base))) ?? conversions.get(conversionKey(baseUnit));
    return conversion?.withBasePrefix(basePrefix);
  }

  unitToCome(channel: Channel): UnitSysImpl {
    const conversion = this.conversionToCome(channel);
    if (conversion) return conversion;
    const base = this.setupToCome(channel);
    return base ? UnitSysImpl.ofBase(base.baseUnit, base.basePrefix) : new UnitSysImpl();
  }

  /** Without a device, as the data are that there are. */
  setupToCome({ id, calculated, input }: Channel): CalculatedChannel['toCome'] | ChannelSetup | undefined {
    return calculated?.toCome ?? input ?? this.data.recordedAs(id).at(-1);
  }

  /** Those in force. */
  conversionsToCome(): Map<string, UnitSysImpl> {
    const units = new Map<string, UnitSysImpl>();
    for (const channel of this.all) {
      const unit = this.conversionToCome(channel);
      if (unit) units.set(channel.id, unit);
    }
    return units;
  }

  // Stored and cloned channels

  get kept(): KeptChannels {
    const all = [...this.all];
    const calculated = all.filter(channel => channel.calculated && !channel.calculated.isHidden);
    return {
      slots: this.slotCount,
      // Also those that wait for their devices out of sight.
      recorded: [...this.byId.values()]
        .filter(channel => !channel.calculated)
        .map(channel => ({ ...channel, isSource: this.isSource(channel.id) })),
      former: [...this.former],
      calculated: [
        ...calculated.map(channel => ({ ...channel, subject: this.subjectOf(channel) })),
        ...[...this.awaited.values()].filter(one => one.defaultName !== '' || one.conversions.size > 0),
      ],
    };
  }

  /** The slots stay until the devices are connected. Channels keep their names. */
  restore({ slots, recorded, former, calculated }: KeptChannels): void {
    this.slots = slots;
    for (const channel of recorded)
      this.byId.set(channel.id, { ...copyOf(channel), input: undefined, calculated: undefined });
    this.former.push(...former.map(copyOf));
    for (const channel of calculated) this.awaited.set(channel.id, copyOf(channel));
  }

  // Calculated channels

  addCalculated(id: string, defaultName: string, calculated: CalculatedChannel, wantedName = ''): Channel {
    const known = this.byId.get(id) ?? this.awaited.get(id);
    this.awaited.delete(id);
    const channel: Channel = {
      ...emptyChannel(id, this.lastPrecedence + 1),
      ...known,
      calculated,
      defaultName,
      wantedName,
    };
    const isSame = known && askedName(known) === askedName(channel);
    if (!isSame) putPrecedence(channel, this.lastPrecedence + 1);
    this.byId.set(id, channel);
    if (isSame || !known) this.settleNames();
    else this.settleRivals(known.name);
    return channel;
  }

  /** Its name is free, but it may come back with an undo. */
  removeCalculated(id: string): void {
    const channel = this.byId.get(id);
    if (!channel?.calculated) return;
    this.byId.delete(id);
    if (!channel.calculated.isHidden) this.awaited.set(id, { ...copyOf(channel), wantedName: '', defaultName: '' });
  }

  private makeSlots(): void {
    if (this.addSlots()) this.settleNames();
  }

  private addSlots(): boolean {
    const { slotCount } = this;
    if (slotCount <= this.madeSlots) return false;
    this.madeSlots = slotCount;
    let precedence = this.lastPrecedence;
    for (let slot = 0; slot < slotCount; slot++) {
      const id = String(slot);
      if (this.byId.has(id)) continue;
      const input = this.inputs?.[slot];
      const isFed = input !== undefined || this.inputs === undefined;
      this.byId.set(id, { ...emptyChannel(id, ++precedence), input, isFed });
    }
    return true;
  }
}

/** Stored: never change it. Without an input it stands for every kind, as do those of former files. */
function conversionKey(baseUnit: string, inputKind?: string): string {
  return inputKind === undefined ? baseUnit : `${inputKind} ${baseUnit}`;
}

function inputKindOf(input?: object): string | undefined {
  const settings = input && 'settings' in input ? (input as Pick<ChannelSetup, 'settings'>).settings : undefined;
  return settings && (settings.inputHardware ?? '');
}

function slotOf(id: string): number | undefined {
  return /^\d+$/.test(id) ? Number(id) : undefined;
}

/** Tells an input from all others. */
export function keyOf({ settings }: ChannelSetup): string {
  return `${settings.deviceSerial ?? ''} ${settings.deviceInput ?? ''}`;
}

function kindOf({ defaultName, settings }: ChannelSetup): string {
  return `${defaultName} ${settings.inputHardware ?? ''}`;
}

const askedName = ({ wantedName, defaultName }: KeptChannel): string => wantedName || defaultName;

/** Whether it is the name asked for, or this with the number that made it unique. */
const isMadeFrom = (asked: string, name: string): boolean =>
  name === asked || (name.startsWith(`${asked} (`) && /^\d+\)$/.test(name.slice(asked.length + 2)));

function putPrecedence(channel: KeptChannel, precedence: number, isByDefault?: 'by default'): void {
  channel.precedence = precedence;
  channel.otherPrecedence = precedence;
  if (isByDefault) channel.defaultPrecedence = precedence;
}

function copyOf(channel: KeptChannel): KeptChannel {
  const { id, wantedName, name, defaultName, subject, precedence, otherPrecedence, defaultPrecedence } = channel;
  const { conversions, feeders, lastKind, isFed, isSource, origin } = channel;
  return {
    id,
    wantedName,
    name,
    defaultName,
    subject,
    precedence,
    otherPrecedence,
    defaultPrecedence,
    conversions: new Map(conversions),
    feeders,
    lastKind,
    isFed,
    isSource,
    origin,
  };
}

function emptyChannel(id: string, precedence: number): Channel {
  return {
    id,
    wantedName: '',
    name: '',
    defaultName: '',
    subject: '',
    precedence,
    otherPrecedence: precedence,
    defaultPrecedence: precedence,
    conversions: new Map(),
    feeders: [],
    lastKind: undefined,
    isFed: false,
    isSource: false,
    origin: precedence,
    input: undefined,
    calculated: undefined,
  };
}
