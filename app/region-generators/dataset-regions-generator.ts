import type { Dataset } from 'libs/chart-dataset/dataset';
import type { LeftOutRegions } from 'libs/chart-dataset/dataset-parts';
import { isPreviewDataset } from 'libs/chart-dataset/preview-datasets';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import { is } from 'libs/factory';
import { localise } from 'libs/localisation/localise';
import { arraysContainSameObjects } from 'libs/observable-extensions/custom-comparers';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import { IRegionProviderFactory, kNoType, type RegionProvider } from 'libs/varn-regions/regions-interfaces';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';
import { action, computed, observable, reaction } from 'mobx';
import { currentGenerators } from './current-generators';
import {
  containsPosition,
  getRecordedLengths,
  getSignals,
  hasSyntheticRegions,
  meetsRange,
  type PlannedRegion,
  planFurtherRegions,
  TooManyRegionsError,
} from './generate';
import { ReadonlyGeneratedRegion } from './generated-region';
import { findKind, type RegionGenerator } from './region-generator';

/** From so many on, the regions of a recording that goes on are made anew only now and then. */
const kManyRegions = 500;
/** As many times as long as it took to make them and to show them wherever they are shown. */
const kRestPerWork = 10;

const haveSameObjects = (a: readonly object[], b: readonly object[]): boolean => arraysContainSameObjects(a, b);

/** What a generator has made. */
interface MadeRegions {
  /** All that they follow from, besides the data. */
  readonly origin: readonly unknown[];
  /** Of the blocks. */
  readonly lengths: readonly number[];
  readonly regions: readonly ReadonlyGeneratedRegion[];
}

/**
 * The generated regions of a recording. They follow the generators, the data and the annotations, also while sampling. A region
 * stays the same object for as long as nothing about it changes, so that what has drawn or computed it need not do so again.
 */
export class DatasetRegionsGenerator implements RegionProvider {
  /** By the names of the generators. */
  private made: ReadonlyMap<string, MadeRegions> = new Map();
  private lengths: readonly number[] = [];
  private restUntil = 0;
  private restTimer: ReturnType<typeof setTimeout> | undefined;
  @observable private accessor rests = 0;
  private readonly stopWatching: () => void;

  constructor(readonly dataset: Dataset) {
    this.stopWatching = reaction(
      () => this.allRegions,
      (current, former = []) => {
        const regions = getDatasetRegions(dataset);
        const present = new Set(current);
        // What was worked out for the others still holds when regions only come, as they do while sampling.
        if (former.every(region => present.has(region))) regions.updateRegionsCache();
        else regions.onProviderChange();
      },
    );
  }
  dispose(): void {
    this.stopWatching();
    clearTimeout(this.restTimer);
  }

  /** None for a preview: they would lay regions of their own into what it shows. It gets its id when it is there. */
  get generators(): readonly RegionGenerator[] {
    return isPreviewDataset(this.dataset) ? [] : (currentGenerators.get()?.generators ?? []);
  }

  @computed({ equals: haveSameObjects }) get allRegions(): readonly ReadonlyGeneratedRegion[] {
    const begin = performance.now();
    this.made = new Map(this.generators.map(generator => [generator.name, this.make(generator)]));
    const all = [...this.made.values()].flatMap(({ regions }) => regions);
    if (all.length > kManyRegions) {
      queueMicrotask(() => {
        const end = performance.now();
        this.restUntil = end + (end - begin) * kRestPerWork;
      });
    }
    return all;
  }
  /** Of the blocks, for which regions are made. Only the newest block's may lag behind, while it grows. */
  @computed private get blockLengths(): readonly number[] {
    void this.rests;
    const lengths = getRecordedLengths(this.dataset);
    const rest = this.restUntil - performance.now();
    const isGrowing = this.dataset.recordedBlocks.at(-1)?.isFilling === true;
    if (isGrowing && rest > 0 && lengths.length === this.lengths.length && hasOnlyGrown(lengths, this.lengths)) {
      this.restTimer ??= setTimeout(this.endRest, rest);
      return this.lengths;
    }
    this.lengths = lengths;
    return lengths;
  }
  private readonly endRest = action(() => {
    this.restTimer = undefined;
    this.rests++;
  });
  private make(generator: RegionGenerator): MadeRegions {
    const { dataset, blockLengths: lengths } = this;
    const former = this.made.get(generator.name);
    const origin = [generator, dataset.id, ...(generator.signals ? getSignals(generator, dataset) : [])];
    const goesOn =
      former !== undefined &&
      findKind(generator.generatorType)?.onlyGrows === true &&
      arraysContainSameObjects(origin, former.origin) &&
      hasOnlyGrown(lengths, former.lengths);
    const there = goesOn ? former.regions : [];
    const formerById = new Map(goesOn ? [] : former?.regions.map(region => [region.id, region]));
    const keepOrMake = (planned: PlannedRegion) => {
      const known = formerById.get(planned.state.id);
      return known && isMadeOf(known, planned)
        ? known
        : new ReadonlyGeneratedRegion(planned.state, dataset, planned.shared);
    };
    let regions: readonly ReadonlyGeneratedRegion[] = [];
    try {
      regions = [...there, ...planFurtherRegions(generator, dataset, lengths, there).map(keepOrMake)];
    } catch (error) {
      if (error instanceof TooManyRegionsError) warnAndDisable(error.generatorName);
      else console.warn(`The region generator "${generator.name}" failed`, error);
    }
    return { origin, lengths, regions };
  }

  get hasRegions(): boolean {
    return this.generators.some(generator => hasSyntheticRegions(generator, this.dataset));
  }
  getRegion(regionId: string): ReadonlyGeneratedRegion | undefined {
    return this.allRegions.find(({ id }) => id === regionId);
  }
  findRegionsInRange(left: TickPositionRecord, right: TickPositionRecord): readonly ReadonlyGeneratedRegion[] {
    return this.allRegions.filter(region => meetsRange(region, { left, right }));
  }
  findRegionsAtPosition(position: TickPositionRecord): readonly ReadonlyGeneratedRegion[] {
    return this.allRegions.filter(region => containsPosition(region, position));
  }

  /** By the names of the generators. */
  get leftOut(): LeftOutRegions {
    const idsIn = ({ exclusions }: RegionGenerator) =>
      exclusions.flatMap(({ recording, id }) => (recording === this.dataset.id ? id : []));
    return Object.fromEntries(this.generators.map(generator => [generator.name, idsIn(generator)]));
  }
  @action restoreLeftOut(leftOut: LeftOutRegions): void {
    const { id: recording } = this.dataset;
    for (const [index, { name, exclusions }] of this.generators.entries()) {
      const ids = leftOut[name];
      if (!ids) continue;
      const ofOthers = exclusions.filter(exclusion => exclusion.recording !== recording);
      currentGenerators.get()?.setExclusions(index, [...ofOthers, ...ids.map(id => ({ recording, id }))]);
    }
  }
}

/** At its end. */
const hasOnlyGrown = (lengths: readonly number[], before: readonly number[]): boolean =>
  before.every((known, block) => {
    const length = lengths[block] ?? -1;
    return block === before.length - 1 ? length >= known : length === known;
  });

const isMadeOf = (region: ReadonlyGeneratedRegion, { state }: PlannedRegion): boolean =>
  region.leftTickPos.offsetInBlock === state.leftTickPos.offsetInBlock &&
  region.rightTickPos.offsetInBlock === state.rightTickPos.offsetInBlock &&
  region.leftTickPos.blockIndex === state.leftTickPos.blockIndex &&
  region.shared.typeId === (state.typeId ?? kNoType) &&
  region.signalSet.isEqualTo(state.signalSet);

/** Later, as the caller may be at a point where nothing may change. */
export function warnAndDisable(generatorName: string): void {
  setTimeout(() => {
    const list = currentGenerators.get();
    const index = list?.generators.findIndex(({ name }) => name === generatorName) ?? -1;
    const generator = list?.generators[index];
    if (!generator) return;
    list.setGenerator(index, { ...generator, enabled: false });
    getLightNotificationStore().showNotification(
      'region-generator/MAX_REGIONS',
      {
        title: localise('region-generator.error.too-many-regions.title', 'Too many generated regions'),
        message: localise(
          'region-generator.error.too-many-regions.message',
          '"${0}" has been switched off because it generates too many regions. Edit its settings to reduce the number of regions it creates, then try turning it on again.',
          generatorName,
        ),
        notificationIntent: 'warning',
        icon: 'vki-warning',
      },
      false,
    );
  });
}

@is(IRegionProviderFactory)
export class GeneratedRegionsFactory {
  static createProvider(dataset: Dataset): RegionProvider {
    return new DatasetRegionsGenerator(dataset);
  }
}
