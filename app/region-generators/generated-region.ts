/*
 * Lets generated regions of one block share what follows from the block's data, so that it need
 * not be worked out for each region. A signal set bound to a block supplies the signals, the
 * shared object derives units, signals with data and type from them as MobX computed values, and
 * the region's getters pass these on. Regions that are given one shared object must therefore lie
 * in its block and have its type, as nothing here compares them.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import type { Unit } from 'libs/chart-dataset/unit';
import type { PrototypeRegion } from 'libs/varn-regions/prototype-region';
import { ReadonlyRegion, type RegionState } from 'libs/varn-regions/readonly-region';
import { getRegionPrototype } from 'libs/varn-regions/region-prototype-access';
import { kMultipleUnitsUnit, kNoType } from 'libs/varn-regions/regions-interfaces';
import { computed } from 'mobx';

/** The signals that regions of one block cover; all when no list is given. */
export class SignalSetBlock extends SignalSet {
  constructor(
    dataset: Dataset,
    signalIds: readonly SignalId[] | undefined,
    readonly blockIndex: number,
  ) {
    super(signalIds);
    this.dataset = dataset;
  }

  get signalsWithDataInBlock(): readonly Signal[] {
    // The block is given as first and last of the range, so data in other blocks do not count.
    return this.signals.filter(signal => signal.hasDataInRange(this.blockIndex, this.blockIndex));
  }
}

/** What follows from the data of a block and is the same for all regions that were generated in it. */
export class ReadonlyGeneratedRegionShared {
  /**
   * The block index here must be the one of the signal set: signals with data go by the set's
   * index, units and range by this one.
   */
  constructor(
    readonly signalSet: SignalSetBlock,
    readonly blockIndex: number,
    readonly typeId: string = kNoType,
  ) {}

  /**
   * MobX keeps a computed value only while something observes it. Read outside a reaction, it is
   * worked out again each time.
   */
  @computed get signalsWithData(): readonly Signal[] {
    return this.signalSet.signalsWithDataInBlock;
  }
  /** By the engine's ids. */
  @computed get units(): ReadonlyMap<string, Unit> {
    return this.unitsBy(({ id }) => id.zorbelId);
  }
  @computed get displayNameUnits(): ReadonlyMap<string, Unit> {
    return this.unitsBy(({ displayName }) => displayName);
  }
  @computed get blocksInRange(): readonly number[] {
    return [this.blockIndex];
  }
  @computed get prototype(): PrototypeRegion {
    return getRegionPrototype(this.typeId);
  }
  /**
   * A prototype that is not of a specific type counts as no type, even if a type id was given.
   */
  @computed get type(): string {
    return this.prototype.isSpecificType() ? this.prototype.type : kNoType;
  }

  /**
   * Signals without a key or a unit are left out, and of several with the same key the last one
   * counts. Two signals with one display name, in V and then mV, give a single entry with mV.
   */
  private unitsBy(keyOf: (signal: Signal) => string | undefined): ReadonlyMap<string, Unit> {
    const { blockIndex } = this;
    const units = new Map<string, Unit>();
    for (const signal of this.signalSet.signals) {
      const key = keyOf(signal);
      // Several units within the block yield a marker unit, as the first one alone would be wrong
      // for part of the data.
      const unit = signal.hasMultipleUnitsInRange(blockIndex, blockIndex)
        ? kMultipleUnitsUnit
        : signal.getUnitsForRange(blockIndex, blockIndex)[0];
      if (key && unit) units.set(key, unit);
    }
    return units;
  }
}

/** A region that a generator makes anew for every query. It is not stored, and cannot be edited. */
export class ReadonlyGeneratedRegion extends ReadonlyRegion {
  constructor(
    state: RegionState,
    dataset: Dataset,
    readonly shared: ReadonlyGeneratedRegionShared,
  ) {
    super(state, dataset);
  }

  /**
   * This getter and the next ones replace the base's per-region answers with those of the block.
   */
  override get signalsWithData(): readonly Signal[] {
    return this.shared.signalsWithData;
  }
  override get units(): ReadonlyMap<string, Unit> {
    return this.shared.units;
  }
  override get blocksInRange(): readonly number[] {
    return this.shared.blocksInRange;
  }
  override get prototype(): PrototypeRegion {
    return this.shared.prototype;
  }
  override get type(): string {
    return this.shared.type;
  }
  /**
   * Looks in the shared map first and asks the base class only for a signal that has no entry
   * there. Undefined when the subject has no such signal.
   */
  override getUnitsForSignal(signalName: string, subjectName: string): Unit | undefined {
    const signal = this.getSignalForSubject(signalName, subjectName);
    return (
      signal && (this.shared.units.get(signal.id.zorbelId ?? '') ?? super.getUnitsForSignal(signalName, subjectName))
    );
  }
}
