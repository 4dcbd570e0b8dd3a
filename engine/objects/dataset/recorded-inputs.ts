import type { RecordedBlock, RecordedChannel } from 'engine/protocol/records';

/**
 * As what each channel was recorded, over a list of blocks that grows or is replaced by another one. Blocks in a row that have
 * it from the same input, under the same name and unit, have one entry, the last one's. So what is asked of it takes as long
 * for thousands of blocks as for a few.
 */
export class RecordedInputs {
  private of: readonly { recorded: RecordedBlock }[] = [];
  private read = 0;
  private readonly byChannel = new Map<string, RecordedChannel[]>();
  private slots = 0;

  constructor(private readonly getBlocks: () => readonly { recorded: RecordedBlock }[]) {}

  /** In the order of the blocks. */
  get(id: string): readonly RecordedChannel[] {
    this.follow();
    return this.byChannel.get(id) ?? [];
  }

  /** The highest recorded slot with data, plus one. */
  get slotCount(): number {
    this.follow();
    return this.slots;
  }

  private follow(): void {
    const blocks = this.getBlocks();
    if (blocks !== this.of) {
      this.of = blocks;
      this.read = 0;
      this.slots = 0;
      this.byChannel.clear();
    }
    for (; this.read < blocks.length; this.read++) {
      for (const channel of blocks[this.read]?.recorded.channels ?? []) this.add(channel);
    }
  }

  private add(channel: RecordedChannel): void {
    const { id } = channel;
    const known = this.byChannel.get(id);
    const last = known?.at(-1);
    if (!known) this.byChannel.set(id, [channel]);
    else if (last && isSameInput(last, channel)) known[known.length - 1] = channel;
    else known.push(channel);
    // A waveform that the page plays has a name for an id.
    this.slots = Math.max(this.slots, Number(id) + 1 || 0);
  }
}

const isSameInput = (a: RecordedChannel, b: RecordedChannel): boolean =>
  a.defaultName === b.defaultName &&
  a.baseUnit === b.baseUnit &&
  a.basePrefix === b.basePrefix &&
  a.settings.deviceSerial === b.settings.deviceSerial &&
  a.settings.deviceInput === b.settings.deviceInput &&
  a.settings.inputHardware === b.settings.inputHardware;
