import type { UnitPrefix } from 'engine/protocol/enums';
import type { ChannelSetup, RecordedChannel } from 'engine/protocol/records';
import type { ChannelIdRecord, NameOrder, UnitSys } from 'engine/protocol/types';
import type { DeviceInput, InputToPlace } from '../sampled-dataset';
import { UnitSysImpl } from '../units/unit';
import type { Block, ChannelData, Range } from './block';
import { askedName, ChannelNames, type NamedChannel, type NameOwners } from './channel-names';

/** What is kept of a channel, whether or not anything feeds it now. */
export interface KeptChannel extends NamedChannel {
  subject: string;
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
  /** It is not stored, and leaves nothing when it goes. */
  readonly isPassing: boolean;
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
  /** The same without blocks that are deleted, which an undo may bring back. */
  shownAs(id: string): readonly RecordedChannel[];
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
 * What deletions took counts there as long as an undo may bring it back, but it shows no channel and gives none its name.
 */
export class Channels implements NameOwners<KeptChannel & Partial<Channel>> {
  readonly names = new ChannelNames<KeptChannel & Partial<Channel>>(this);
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

  /** One that its calculation does not make, such as while the plug-in of a function is missing. */
  findAwaited(id: string): KeptChannel | undefined {
    const channel = this.awaited.get(id);
    return channel?.defaultName ? channel : undefined;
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

  /** Answers the name really given. What is made from the channel comes along. */
  setSubject(channel: Channel, subject: string): string {
    this.names.changeSubjects(() => {
      channel.subject = subject;
    });
    return channel.name;
  }

  get nameOrder(): NameOrder {
    return this.names.order;
  }
  set nameOrder(order: NameOrder) {
    this.addSlots();
    this.names.order = order;
  }

  /** To be called when the data have changed under which names are kept. */
  settleNames(): void {
    this.addSlots();
    this.names.settle();
  }

  /** A slot that is not shown waits for its device with its name. */
  get named(): (KeptChannel & Partial<Channel>)[] {
    const awaited = [...this.awaited.values()].filter(({ defaultName }) => defaultName !== '');
    return [...[...this.byId.values()].filter(channel => this.isShown(channel)), ...awaited];
  }

  private isShown({ id, calculated, isFed }: Channel): boolean {
    const hasSomething = () => isFed || this.data.shownAs(id).length > 0 || this.isSource(id);
    return calculated !== undefined || (Number(id) < this.slotCount && hasSomething());
  }

  get lastPrecedence(): number {
    const all = [...this.byId.values(), ...this.former, ...this.awaited.values()];
    return Math.max(0, ...all.flatMap(one => [one.precedence, one.otherPrecedence, one.defaultPrecedence, one.origin]));
  }

  /**
   * Data keep the name under which they were recorded. Hardware that was not found yet has only numbers for its inputs: until
   * it is there, the name of before stays.
   */
  defaultNameOf({ id, defaultName, input, calculated }: KeptChannel & Partial<Channel>): string {
    if (calculated || slotOf(id) === undefined) return defaultName;
    const recorded = this.data.shownAs(id).map(one => one.defaultName);
    const named = recorded.find(name => !isNumbered(name)) ?? recorded[0];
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
    place(({ setup }) =>
      findSlot(slot => this.isNeeded(String(slot)) && this.isLastInput(this.byId.get(String(slot)), setup)),
    );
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
    const hasDataIn = (id: string) => this.data.recordedAs(id).some(one => isOfInput(keyOf(one), kindOf(one), input));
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

  /** The name of what feeds the channel now, when that is something else than its last data. */
  otherInputOf({ id, input }: Channel): string | undefined {
    const last = this.data.shownAs(id).at(-1);
    if (!last || !input || input.isHardwareMissing || input.isLacking || !input.willSample) return undefined;
    return kindOf(last) === kindOf(input) ? undefined : input.defaultName;
  }

  private isLastInput(channel: KeptChannel | undefined, input: ChannelSetup): boolean {
    return isOfInput(channel?.feeders.at(-1), channel?.lastKind, input);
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
    this.names.changeChannels(() => {
      this.inputs = inputs;
      this.slots = inputs.length;
      this.addSlots();
      for (const channel of [...this.byId.values()]) {
        const slot = slotOf(channel.id);
        if (slot !== undefined) this.feed(channel, inputs[slot]);
      }
    });
  }

  private feed(channel: Channel, input: DeviceInput | undefined): void {
    const { id } = channel;
    let fed = channel;
    if (input?.isLacking) {
      // It may be put back, but the signal still belongs to the last one that was there.
      const key = keyOf(input);
      if (!fed.feeders.includes(key)) fed.feeders = [key, ...fed.feeders];
    } else if (input) {
      const key = keyOf(input);
      const isOther = channel.feeders.length > 0 && !this.isLastInput(channel, input);
      // Whoever is there already and has other hardware now goes on in its channel.
      if (!channel.isFed && isOther) fed = this.replace(channel, key);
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
    const calculated = all.filter(channel => channel.calculated && !channel.calculated.isPassing);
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
    if (!isSame) this.names.putLast(channel);
    this.byId.set(id, channel);
    if (isSame || !known) this.settleNames();
    else this.names.settleRivals(known.name);
    return channel;
  }

  /** Its name is free, but it may come back with an undo. */
  removeCalculated(id: string): void {
    const channel = this.byId.get(id);
    if (!channel?.calculated) return;
    this.byId.delete(id);
    if (!channel.calculated.isPassing) this.awaited.set(id, { ...copyOf(channel), wantedName: '', defaultName: '' });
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

const isNumbered = (inputName: string): boolean => /^Input \d+$/.test(inputName);

/** Tells an input from all others. Stored: never change it. Names are in quotes, since they may look like numbers. */
export function keyOf({ settings }: ChannelSetup): string {
  const { deviceSerial = '', deviceInput = '', isInputNamed } = settings;
  return `${deviceSerial} ${isInputNamed ? `"${deviceInput}"` : deviceInput}`;
}

/** Former versions numbered the inputs that have names now, too: what it was called tells which one it is. */
function isOfInput(key: string | undefined, kind: string | undefined, input: ChannelSetup): boolean {
  if (key === keyOf(input)) return true;
  const { deviceSerial = '', isInputNamed } = input.settings;
  const start = `${deviceSerial} `;
  const wasNumbered = key?.startsWith(start) && isNumbered(key.slice(start.length));
  return isInputNamed === true && wasNumbered === true && kind === kindOf(input);
}

function kindOf({ defaultName, settings }: ChannelSetup): string {
  return `${defaultName} ${settings.inputHardware ?? ''}`;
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
