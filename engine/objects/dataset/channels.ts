import type { UnitPrefix } from 'engine/protocol/enums';
import type { ChannelSetup, RecordedChannel } from 'engine/protocol/records';
import type { ChannelIdRecord, NameOrder, UnitSys } from 'engine/protocol/types';
import type { DeviceInput } from '../sampled-dataset';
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
  /** Which input of which device fed it last. Another one that gets its number begins a channel of its own. */
  lastInput: string | undefined;
  /** That input is there, or is expected back: after loading until there are devices. */
  isFed: boolean;
  /** Its precedence at first, which its default name keeps. Tells it from channels that had its number before. */
  origin: number;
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
 * What a channel is called, and in which unit its next data come, is worked out for all of them together from what was asked
 * for and from what feeds them now. So it does not depend on the way there, and an undo finds back.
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

  idRecord(index: number): ChannelIdRecord | undefined {
    const channel = this.slot(index);
    if (!channel) return undefined;
    return { id: channel.id, _userName: channel.wantedName && channel.name, _calcName: channel.defaultName };
  }

  subjectOf(channel: KeptChannel & Partial<Channel>): string {
    return channel.calculated?.subject ?? channel.subject;
  }

  // Names

  /** Answers the name really given; '' takes the user's name away. */
  rename(channel: Channel, name: string): string {
    if (name !== channel.wantedName) {
      channel.wantedName = name;
      putPrecedence(channel, name ? this.lastPrecedence + 1 : channel.origin);
      this.settleNames();
    }
    return channel.name;
  }

  /** Whoever comes to a subject leaves the names to those that are there; so do the channels made from it. */
  setSubject(channel: Channel, subject: string): string {
    const before = this.named().map(one => ({ one, subject: this.subjectOf(one) }));
    channel.subject = subject;
    const moved = before.filter(entry => this.subjectOf(entry.one) !== entry.subject);
    const { lastPrecedence } = this;
    moved.forEach(({ one }, place) => {
      one.precedence = lastPrecedence + 1 + place;
    });
    this.settleNames();
    return channel.name;
  }

  /** Put back by an undo, it gives the names back that others had taken over. */
  get nameOrder(): NameOrder {
    const named = this.named();
    return {
      order: Object.fromEntries(named.map(({ id, precedence }) => [id, precedence])),
      otherOrder: Object.fromEntries(named.map(({ id, otherPrecedence }) => [id, otherPrecedence])),
    };
  }
  set nameOrder({ order, otherOrder = {} }: NameOrder) {
    for (const channel of this.named()) {
      channel.precedence = order[channel.id] ?? channel.precedence;
      channel.otherPrecedence = otherOrder[channel.id] ?? channel.otherPrecedence;
    }
    this.settleNames();
  }

  /** Answers whose names have changed. To be called when the data have changed under which names are kept. */
  settleNames(): string[] {
    this.makeSlots();
    const renamed: string[] = [];
    const taken = new Map<string, Set<string>>();
    for (const channel of this.named()) {
      const subject = this.subjectOf(channel);
      const names = taken.get(subject) ?? new Set();
      taken.set(subject, names);
      if (!channel.calculated && slotOf(channel.id) !== undefined) channel.defaultName = this.defaultNameOf(channel);
      const name = uniqueName(channel.wantedName || channel.defaultName, one => names.has(one));
      names.add(name);
      if (name !== channel.name && channel.name !== '') renamed.push(channel.id);
      channel.name = name;
    }
    if (renamed.length > 0) this.onRenamed(renamed);
    return renamed;
  }

  /** All whose names count, those first that may choose first. A slot that is not shown waits for its device with its name. */
  private named(): (KeptChannel & Partial<Channel>)[] {
    const isShown = ({ id, calculated }: Channel) => calculated !== undefined || Number(id) < this.slotCount;
    const awaited = [...this.awaited.values()].filter(({ defaultName }) => defaultName !== '');
    return [...[...this.byId.values()].filter(isShown), ...awaited].sort((a, b) => a.precedence - b.precedence);
  }

  private get lastPrecedence(): number {
    const all = [...this.byId.values(), ...this.former, ...this.awaited.values()];
    return Math.max(
      0,
      ...all.flatMap(({ precedence, otherPrecedence, origin }) => [precedence, otherPrecedence, origin]),
    );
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
   * Whether an input may record into the slot: not beside data of another kind of input, nor into a calculation of it, unless it
   * went on there itself. Its own data it knows also while its hardware, which has the names, was not found yet.
   */
  isFreeFor(slot: number, input: ChannelSetup): boolean {
    const id = String(slot);
    const lastInput = this.byId.get(id)?.lastInput;
    if (lastInput === keyOf(input) || (lastInput === undefined && input.id === id)) return true;
    const recorded = this.data.recordedAs(id);
    return recorded.length > 0
      ? recorded.every(one => keyOf(one) === keyOf(input) || isSameKind(one, input))
      : !this.data.isSource(id);
  }

  /** Devices were added, removed or set. Names that users gave stay, also when the device has gone. */
  setInputs(inputs: readonly (DeviceInput | undefined)[]): void {
    // A recording that was just opened shows its stored slots until its devices are back.
    if (inputs.length === 0 && this.inputs === undefined) return;
    this.inputs = inputs;
    this.slots = inputs.length;
    this.makeSlots();
    for (const id of [...this.byId.keys()]) {
      const slot = slotOf(id);
      const input = slot === undefined ? undefined : inputs[slot];
      let channel = this.byId.get(id) as Channel;
      if (input) {
        const key = keyOf(input);
        const isAnother = !channel.isFed && channel.lastInput !== undefined && channel.lastInput !== key;
        if (isAnother) channel = this.replace(channel, key);
        channel.lastInput = key;
      } else if (channel.input && this.data.recordedAs(id).length === 0) {
        const predecessor = this.former.findLast(one => one.id === id)?.lastInput;
        if (predecessor !== undefined) channel = this.replace(channel, predecessor);
      }
      channel.input = input;
      channel.isFed = input !== undefined;
    }
    this.settleNames();
  }

  /** Another input has the number now: with what it had before, else with nothing of its predecessor but the data. */
  private replace(channel: Channel, key: string): Channel {
    const { id } = channel;
    const place = this.former.findIndex(({ lastInput }) => lastInput === key);
    const [known] = place < 0 ? [] : this.former.splice(place, 1);
    this.former.push(channel);
    const hasData = this.data.recordedAs(id).length > 0;
    const begun = hasData
      ? { ...channel, conversions: known?.conversions ?? new Map() }
      : { ...emptyChannel(id, this.lastPrecedence + 1), ...known, id };
    this.byId.set(id, begun);
    return begun;
  }

  // Units of data to come

  /** Only in force for data that come from the kind of input, and in the base unit, for which it was made. */
  setConversion(channel: Channel, unit: UnitSys): void {
    const values = unit.getTwoPointConversionValues();
    const { conversions } = channel;
    const baseUnit = values.unprefixedBaseUnitName;
    // Of the input that is there now, or of the last one that delivered such data.
    const known = [...this.data.recordedAs(channel.id), this.setupToCome(channel)];
    const key = conversionKey(
      baseUnit,
      known.findLast(setup => setup?.baseUnit === baseUnit),
    );
    conversions.delete(key);
    conversions.set(key, UnitSysImpl.from(values));
  }

  conversionToCome(channel: Channel): UnitSysImpl | undefined {
    const { conversions } = channel;
    if (conversions.size === 0) return undefined;
    const base = this.setupToCome(channel);
    // Until the devices are there, the last one is the best guess.
    if (!base) return [...conversions.values()].at(-1);
    const { baseUnit, basePrefix } = base;
    const conversion = conversions.get(conversionKey(baseUnit, base)) ?? conversions.get(conversionKey(baseUnit));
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

  get kept(): { slots: number; recorded: KeptChannel[]; former: KeptChannel[]; calculated: KeptChannel[] } {
    const all = [...this.all];
    const calculated = all.filter(channel => channel.calculated && !channel.calculated.isHidden);
    return {
      slots: this.slotCount,
      // Also those that wait for their devices out of sight.
      recorded: [...this.byId.values()].filter(channel => !channel.calculated),
      former: [...this.former],
      calculated: [
        ...calculated.map(channel => ({ ...channel, subject: this.subjectOf(channel) })),
        ...[...this.awaited.values()].filter(one => one.defaultName !== '' || one.conversions.size > 0),
      ],
    };
  }

  /** The slots stay until the devices are connected. Names are settled when the data are there. */
  restore({ slots, recorded, former, calculated }: Channels['kept']): void {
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
    const isSame = known && (known.wantedName || known.defaultName) === (wantedName || defaultName);
    if (!isSame) putPrecedence(channel, this.lastPrecedence + 1);
    this.byId.set(id, channel);
    this.settleNames();
    return channel;
  }

  /** Its name is free, but it may come back with an undo. Answers who has another name for it. */
  removeCalculated(id: string): string[] {
    const channel = this.byId.get(id);
    if (!channel?.calculated) return [];
    this.byId.delete(id);
    if (!channel.calculated.isHidden) this.awaited.set(id, { ...copyOf(channel), wantedName: '', defaultName: '' });
    return this.settleNames();
  }

  private makeSlots(): void {
    const { slotCount } = this;
    if (slotCount <= this.madeSlots) return;
    this.madeSlots = slotCount;
    let precedence = this.lastPrecedence;
    for (let slot = 0; slot < slotCount; slot++) {
      const id = String(slot);
      if (this.byId.has(id)) continue;
      const input = this.inputs?.[slot];
      this.byId.set(id, { ...emptyChannel(id, ++precedence), input, isFed: input !== undefined });
    }
    this.settleNames();
  }
}

/** Stored: never change it. Without an input it stands for every kind, as do those of former files. */
function conversionKey(baseUnit: string, input?: object): string {
  const settings = input && 'settings' in input ? (input as Pick<ChannelSetup, 'settings'>).settings : undefined;
  return settings ? `${settings.inputHardware ?? ''} ${baseUnit}` : baseUnit;
}

function slotOf(id: string): number | undefined {
  return /^\d+$/.test(id) ? Number(id) : undefined;
}

function keyOf({ settings }: ChannelSetup): string {
  return `${settings.deviceSerial ?? ''} ${settings.deviceInput ?? ''}`;
}

function isSameKind(a: ChannelSetup, b: ChannelSetup): boolean {
  return a.defaultName === b.defaultName && a.settings.inputHardware === b.settings.inputHardware;
}

function putPrecedence(channel: KeptChannel, precedence: number): void {
  channel.precedence = precedence;
  channel.otherPrecedence = precedence;
}

function copyOf(channel: KeptChannel): KeptChannel {
  const { id, wantedName, name, defaultName, subject, precedence, otherPrecedence } = channel;
  const { conversions, lastInput, isFed, origin } = channel;
  return {
    id,
    wantedName,
    name,
    defaultName,
    subject,
    precedence,
    otherPrecedence,
    conversions: new Map(conversions),
    lastInput,
    isFed,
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
    conversions: new Map(),
    lastInput: undefined,
    isFed: false,
    origin: precedence,
    input: undefined,
    calculated: undefined,
  };
}
