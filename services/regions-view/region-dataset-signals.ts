/*
 * Narrows the signals of a recording to the ids in the region's signal set. The lists are filtered
 * anew at each access and not stored, so a change to the region or the recording shows at the next
 * read. The ids come from the region alone and decide both the filter and the length.
 */
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { Signals } from 'libs/chart-dataset/signals';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';

/** The signals of a recording that a region covers. They cannot be changed through it. */
export class RegionDatasetSignals extends Signals {
  constructor(private readonly region: ReadonlyRegion) {
    super();
    this.setDependencies(region.dataset);
  }

  private get source(): Signals {
    return this.region.dataset.signals;
  }
  private ofRegion(signals: readonly Signal[]): Signal[] {
    // Read once, since the getter copies the array at each access. The result keeps the order of
    // the recording's list, not that of the ids.
    const { ids } = this;
    return signals.filter(signal => ids.some(id => id.equals(signal.id)));
  }

  override get items(): Signal[] {
    return this.ofRegion(this.source.items);
  }
  override get all(): readonly Signal[] {
    return this.ofRegion(this.source.all);
  }
  override get recorded(): readonly Signal[] {
    return this.ofRegion(this.source.recorded);
  }
  override get calculated(): readonly Signal[] {
    return this.ofRegion(this.source.calculated);
  }
  /** Also of signals that the recording no longer has. */
  override get ids(): SignalId[] {
    // A copy, so that a caller who sorts or empties it leaves the region's set alone.
    return [...this.region.signalSet.ids];
  }
  override get length(): number {
    // Can be greater than the length of all: a region of three ids, one of which the recording has
    // lost, has length 3 but lists two signals.
    return this.ids.length;
  }

  override findByZorbelId(zorbelId: string): Signal | undefined {
    // Not narrowed: a signal outside the region is found too.
    return this.source.findByZorbelId(zorbelId);
  }
  override getDefaultChannelName(signalId: SignalId): string {
    return this.source.getDefaultChannelName(signalId);
  }

  override at(): never {
    throw new Error();
  }
  override has(): never {
    throw new Error();
  }
  override find(): never {
    throw new Error();
  }
  override removeSignal(): never {
    throw new Error('RegionDataset: Cannot remove channels');
  }
  override addSignal(): never {
    throw new Error('RegionDataset: Cannot add channels');
  }
  override setSignalName(): never {
    throw new Error('RegionsDataset: setChannelName not implemented');
  }
  override hasChannelsCorrespondingToRegions(): never {
    throw new Error('RegionsDataset: hasChannelsCorrespondingToRegions not implemented');
  }
  override clear(): void {}
  override updateNumberOfNonEmptyChannels(): void {}
  override syncWithRecordedSysSignals(): { added: SignalId[]; removed: SignalId[] } {
    // Tells the caller that nothing came or went, as the set of ids is decided by the region.
    return { added: [], removed: [] };
  }
}
