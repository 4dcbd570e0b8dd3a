/** Lays the regions of a generator over a recording. */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import {
  makeTickPosition,
  TickPositionHelpers,
  type TickPositionRecord,
  type TickRange,
} from 'libs/chart-dataset/types';
import type { MetadataKeyEntry } from 'libs/persistence/metadata-key-cache';
import type { Recording } from 'libs/varn-recordings/recording';
import { type BlockRange, parsePlace, parseRemoved, showsRemoved } from 'libs/varn-regions/place-id';
import type { RegionState } from 'libs/varn-regions/readonly-region';
import { ReadonlyGeneratedRegion, ReadonlyGeneratedRegionShared, SignalSetBlock } from './generated-region';
import { type BlockBounds, findKind, type LocalRegion, type RegionGenerator } from './region-generator';
import { getGeneratedRegionId, makeSyntheticRegionId } from './synthetic-region-id';

/** That one generator may make in one recording. A night has 28,800 seconds, a week 20,160 epochs of half a minute. */
export const kMaxNumRegions = 50_000;

export class TooManyRegionsError extends Error {
  constructor(
    readonly generatorName: string,
    count: number,
  ) {
    super(
      `The generator "${generatorName}" would make more than ${kMaxNumRegions} regions: it was stopped at ${count}`,
    );
  }
}

/** All that a generated region is made of. Regions themselves are dear: those that are there already are kept. */
export interface PlannedRegion {
  readonly state: RegionState;
  readonly shared: ReadonlyGeneratedRegionShared;
}

/** Of the data in which regions are made. */
export const getRecordedLengths = ({ blockLengths, recordedBlocks }: Dataset): readonly number[] =>
  blockLengths.slice(0, recordedBlocks.length);

const boundsOfBlocks = (blockLengths: readonly number[]): TickRange => ({
  left: makeTickPosition(0, 0),
  right: makeTickPosition(blockLengths.length - 1, blockLengths.at(-1) ?? 0),
});

/** The whole recording. */
export const getDefaultBounds = (dataset: Dataset): TickRange => boundsOfBlocks(getRecordedLengths(dataset));

/** The parts of the bounds within a block. */
export function getBlockBounds(
  blockIndex: number,
  blockLength: number,
  hardBounds: TickRange,
  softBounds: TickRange,
): BlockBounds | undefined {
  const hard = partInBlock(blockIndex, blockLength, hardBounds);
  const soft = partInBlock(blockIndex, blockLength, softBounds);
  return hard && soft && { hard, soft };
}

function partInBlock(blockIndex: number, blockLength: number, { left, right }: TickRange): BlockRange | undefined {
  if (blockIndex < left.blockIndex || blockIndex > right.blockIndex) return undefined;
  return {
    left: left.blockIndex === blockIndex ? Math.max(0, left.offsetInBlock) : 0,
    right: right.blockIndex === blockIndex ? Math.min(blockLength, right.offsetInBlock) : blockLength,
  };
}

/** All when the generator names none. */
export const getSignals = ({ signals: names }: RegionGenerator, { signals }: Dataset): readonly Signal[] =>
  names ? signals.all.filter(({ displayName }) => names.includes(displayName)) : signals.all;

const liesWithin = ({ left, right }: LocalRegion, { hard, soft }: BlockBounds): boolean =>
  left < right && left >= hard.left && right <= hard.right && left <= soft.right && right > soft.left;

interface Extent {
  blockLengths?: readonly number[];
  /** Only what has some of it. */
  window?: TickRange;
  /** Only what begins behind it. */
  behind?: ReadonlyGeneratedRegion | undefined;
}

/** Block by block, and only as far as the caller goes. */
function* planRegions(
  generator: RegionGenerator,
  dataset: Dataset,
  { blockLengths = getRecordedLengths(dataset), window, behind }: Extent = {},
): Generator<PlannedRegion> {
  const { name, enabled, recordings, generatorData, type: typeId, bounds } = generator;
  if (!enabled || (recordings && !recordings.includes(dataset.id)) || !generatorData || !dataset.datasetSysSafe) return;
  const kind = findKind(generator.generatorType);
  const signalIds = generator.signals && getSignals(generator, dataset).map(({ id }) => id);
  if (!kind) return;
  const excluded = new Set(generator.exclusions.flatMap(({ recording, id }) => (recording === dataset.id ? id : [])));
  const removed = [...excluded].flatMap(id => parseRemoved(id) ?? []);

  const idPrefix = makeSyntheticRegionId(name, dataset.id, '');
  const hard = bounds ?? boundsOfBlocks(blockLengths);
  const soft = window ? TickPositionHelpers.rangeIntersection(hard, window) : hard;
  if (!soft) return;

  for (const [index, blockLength] of blockLengths.entries()) {
    if (behind && index < behind.shared.blockIndex) continue;
    const blockBounds = getBlockBounds(index, blockLength, hard, soft);
    if (!blockBounds) continue;
    const goesOn = behind?.shared.blockIndex === index;
    // Regions begin on whole ticks, to which their exact places are rounded.
    if (goesOn) blockBounds.hard.left = behind.leftTickPos.offsetInBlock + 0.5;
    const shared = goesOn
      ? behind.shared
      : new ReadonlyGeneratedRegionShared(new SignalSetBlock(dataset, signalIds, index), index, typeId);
    const removedHere = removed.filter(({ blockIndex }) => blockIndex === index);
    for (const region of kind.generate(generatorData, dataset, { index, bounds: blockBounds })) {
      if (!liesWithin(region, blockBounds) || excluded.has(region.id)) continue;
      if (removedHere.some(stretch => showsRemoved(region, stretch))) continue;
      // The recording has none of the generator's signals.
      if (signalIds?.length === 0 && !region.signalSet) continue;
      const state: RegionState = {
        id: idPrefix + region.id,
        typeId,
        leftTickPos: makeTickPosition(index, region.left),
        rightTickPos: makeTickPosition(index, region.right),
        signalSet: region.signalSet ?? shared.signalSet,
        tags: [],
        annotationId: region.parentAnnotation?.id,
      };
      yield { state, shared };
    }
  }
}

/** Fails at the first region over the limit, before the others are made. */
function takeAll<Region>({ name }: RegionGenerator, regions: Iterable<Region>, numberThere = 0): Region[] {
  const taken: Region[] = [];
  for (const region of regions) {
    taken.push(region);
    const count = numberThere + taken.length;
    if (count > kMaxNumRegions) throw new TooManyRegionsError(name, count);
  }
  return taken;
}

/** Those that come after the ones that are there. */
export const planFurtherRegions = (
  generator: RegionGenerator,
  dataset: Dataset,
  blockLengths: readonly number[],
  there: readonly ReadonlyGeneratedRegion[],
): PlannedRegion[] =>
  takeAll(generator, planRegions(generator, dataset, { blockLengths, behind: there.at(-1) }), there.length);

export const hasSyntheticRegions = (generator: RegionGenerator, dataset: Dataset): boolean =>
  !planRegions(generator, dataset).next().done;

// Made anew with each call. The recording's own stay the same objects: ask its `regions` for them.

export function* generate(
  generator: RegionGenerator,
  dataset: Dataset,
  window: TickRange,
): Generator<ReadonlyGeneratedRegion> {
  for (const { state, shared } of planRegions(generator, dataset, { window })) {
    yield new ReadonlyGeneratedRegion(state, dataset, shared);
  }
}

export const getSyntheticRegionsInRange = (
  generator: RegionGenerator,
  dataset: Dataset,
  window: TickRange,
): ReadonlyGeneratedRegion[] => takeAll(generator, generate(generator, dataset, window));

export const getSyntheticRegions = (generator: RegionGenerator, dataset: Dataset): ReadonlyGeneratedRegion[] =>
  getSyntheticRegionsInRange(generator, dataset, getDefaultBounds(dataset));

export const getSyntheticRegionsAtPosition = (
  position: TickPositionRecord,
  generator: RegionGenerator,
  dataset: Dataset,
): ReadonlyGeneratedRegion[] => getSyntheticRegionsInRange(generator, dataset, { left: position, right: position });

export function regionFromSyntheticRegionId(
  id: string,
  generator: RegionGenerator,
  dataset: Dataset,
): ReadonlyGeneratedRegion | undefined {
  const place = parsePlace(getGeneratedRegionId(id) ?? '');
  const left = place && makeTickPosition(place.blockIndex, place.left);
  const window = left ? { left, right: left } : getDefaultBounds(dataset);
  for (const region of generate(generator, dataset, window)) if (region.id === id) return region;
  return undefined;
}

/** Of the regions that the generator makes in the recording. */
export function getMetadataKeys(generator: RegionGenerator, recording: Recording): MetadataKeyEntry[] {
  const kind = findKind(generator.generatorType);
  return kind && hasSyntheticRegions(generator, recording.dataset) ? kind.getMetadataKeys(recording) : [];
}

/** A region belongs to the ticks from its start to the one before its end. */
export const containsPosition = (region: Placed, position: TickPositionRecord): boolean =>
  !TickPositionHelpers.isGreaterThan(region.leftTickPos, position) &&
  TickPositionHelpers.isGreaterThan(region.rightTickPos, position);

/** Also when they only touch. */
export const meetsRange = (region: Placed, range: TickRange): boolean =>
  !TickPositionHelpers.isGreaterThan(region.leftTickPos, range.right) &&
  !TickPositionHelpers.isLessThan(region.rightTickPos, range.left);

type Placed = Pick<RegionState, 'leftTickPos' | 'rightTickPos'>;
