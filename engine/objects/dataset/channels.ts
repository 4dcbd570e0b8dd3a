import type { UnitPrefix } from 'engine/protocol/enums';
import type { ChannelIdRecord } from 'engine/protocol/types';
import type { DeviceInput } from '../sampled-dataset';
import { UnitSysImpl } from '../units/unit';
import type { Block, ChannelData, Range } from './block';
import { uniqueName } from './unique-name';

/** One channel across all blocks. */
export interface Channel {
  readonly id: string;
  /** What the user asked for; kept beside the name given, to be tried again when the subject changes. '' = none. */
  wantedName: string;
  /** Unique within the subject. */
  name: string;
  /** What its device or calculation calls it. */
  defaultName: string;
  subject: string;
  /** For data to come; absent: the base unit. */
  unit: UnitSysImpl | undefined;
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
  requireValues(): void;
}

/**
 * The channels of a dataset: recorded slots, whose ids are the texts of their numbers, and calculated channels. There are as
 * many slots as the devices fill or any block has data for.
 */
export class Channels {
  private readonly byId = new Map<string, Channel>();
  private inputs: readonly (DeviceInput | undefined)[] | undefined;

  constructor(
    private slots: number,
    /** The highest slot with data, plus one. */
    private readonly slotsWithData: () => number,
    private readonly recordedName: (id: string) => string | undefined = () => undefined,
  ) {
    this.makeSlots();
  }

  get slotCount(): number {
    return Math.max(this.slots, this.slotsWithData());
  }

  get all(): IterableIterator<Channel> {
    this.makeSlots();
    return this.byId.values();
  }

  find(id: string): Channel | undefined {
    const slot = this.slotOf(id);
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

  subjectOf(channel: Channel): string {
    return channel.calculated?.subject ?? channel.subject;
  }

  /** Answers the name really given; '' takes the user's name away. */
  rename(channel: Channel, name: string): string {
    channel.wantedName = name;
    this.giveName(channel);
    return channel.name;
  }

  setSubject(channel: Channel, subject: string): string {
    channel.subject = subject;
    this.giveName(channel);
    return channel.name;
  }

  /** Devices were added, removed or set. Names that users gave stay, also when the device has gone. */
  setInputs(inputs: readonly (DeviceInput | undefined)[]): void {
    // A recording that was just opened shows its stored slots until its devices are back.
    if (inputs.length === 0 && this.inputs === undefined) return;
    this.inputs = inputs;
    this.slots = inputs.length;
    this.makeSlots();
    for (const channel of this.byId.values()) {
      const slot = this.slotOf(channel.id);
      if (slot === undefined) continue;
      const input = inputs[slot];
      channel.input = input;
      if (input && channel.unit && channel.unit.getTwoPointConversionValues().baseUnitPrefix !== input.basePrefix) {
        channel.unit = channel.unit.withBasePrefix(input.basePrefix);
      }
      const defaultName = this.defaultNameOf(slot);
      if (input && defaultName !== channel.defaultName) {
        channel.defaultName = defaultName;
        if (!channel.wantedName) this.giveName(channel);
      }
    }
  }

  /** The slots of a recording that was just opened stay until its devices are connected. */
  keepSlots(count: number): void {
    this.slots = count;
  }

  /** Puts a stored or cloned channel in its place. */
  restore(stored: Pick<Channel, 'id' | 'wantedName' | 'name' | 'defaultName' | 'subject' | 'unit'>): void {
    this.byId.set(stored.id, { ...stored, input: undefined, calculated: undefined });
  }

  addCalculated(id: string, defaultName: string, calculated: CalculatedChannel): Channel {
    const channel = this.byId.get(id) ?? emptyChannel(id);
    channel.calculated = calculated;
    channel.defaultName = defaultName;
    this.byId.set(id, channel);
    this.giveName(channel);
    return channel;
  }

  removeCalculated(id: string): void {
    if (this.byId.get(id)?.calculated) this.byId.delete(id);
  }

  unitToCome(channel: Channel): UnitSysImpl {
    if (channel.unit) return channel.unit;
    const base = channel.calculated?.toCome ?? channel.input;
    return base ? UnitSysImpl.ofBase(base.baseUnit, base.basePrefix) : new UnitSysImpl();
  }

  private giveName(channel: Channel): void {
    const subject = this.subjectOf(channel);
    const isTaken = (name: string) =>
      [...this.byId.values()].some(
        other =>
          other !== channel && other.name === name && this.subjectOf(other) === subject && this.isShown(other.id),
      );
    channel.name = uniqueName(channel.wantedName || channel.defaultName, isTaken);
  }

  /** The channel of a slot that no device fills any more waits for its device with its name. */
  private isShown(id: string): boolean {
    const slot = this.slotOf(id);
    return slot === undefined || slot < this.slotCount;
  }

  private makeSlots(): void {
    for (let slot = 0; slot < this.slotCount; slot++) {
      const id = String(slot);
      if (this.byId.has(id)) continue;
      const channel = emptyChannel(id);
      channel.defaultName = this.defaultNameOf(slot);
      channel.input = this.inputs?.[slot];
      this.byId.set(id, channel);
      this.giveName(channel);
    }
  }

  /** Data keep the name under which they were recorded, also when other hardware is there by now, or none is found yet. */
  private defaultNameOf(slot: number): string {
    return this.recordedName(String(slot)) ?? this.inputs?.[slot]?.defaultName ?? `Input ${slot + 1}`;
  }

  private slotOf(id: string): number | undefined {
    return /^\d+$/.test(id) ? Number(id) : undefined;
  }
}

function emptyChannel(id: string): Channel {
  return {
    id,
    wantedName: '',
    name: '',
    defaultName: '',
    subject: '',
    unit: undefined,
    input: undefined,
    calculated: undefined,
  };
}
