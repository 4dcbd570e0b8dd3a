import { SysEventType } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { kBlockEndOffset, kLastBlockIndex } from 'libs/chart-dataset/dataset-interfaces';
import type { LeftOutRegions, DatasetRegions as RegionsOfDataset } from 'libs/chart-dataset/dataset-parts';
import type { DeletedRange } from 'libs/chart-dataset/deleted-range';
import { requireRecordingOfDataset } from 'libs/chart-dataset/recording-lookup';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { TickPositionHelpers, type TickPositionRecord, type TickRange } from 'libs/chart-dataset/types';
import { DatasetCAFEventIds } from 'libs/events/dataset-events';
import { all } from 'libs/factory';
import { flattenMetadata, type MetadataKeyEntry } from 'libs/persistence/metadata-key-cache';
import { untrackedUserAction, userAction } from 'libs/undohistory/index';
import { placeNotLess } from 'libs/utility/array';
import type { Selection } from 'libs/varn-selection/selection';
import { kRegionPropertiesId } from 'libs/varn-state/ui-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { action, computed, observable, observableRef, reaction } from 'mobx';
import { z } from 'zod';
import { BinaryRangeTree, type Range } from './binary-range-tree';
import { CreateRegionFromSelectionAction, DeleteRegionAction, SetActiveRegionAction } from './dataset-regions-actions';
import { followDeletion } from './place-id';
import { PrototypeRegion, PrototypeRegionSchema } from './prototype-region';
import type { ReadonlyRegion } from './readonly-region';
import { Region } from './region';
import { RegionSchema } from './region-persist';
import { generateRegionId, IRegionProviderFactory, kNoType, type RegionProvider } from './regions-interfaces';
import { shiftRegion } from './shift-tick-pos';

export { shiftTickPosAfterDeletedRange } from 'libs/chart-dataset/deleted-range';
export { CreateRegionFromSelectionAction, DeleteRegionAction, SetActiveRegionAction } from './dataset-regions-actions';
export { shiftTickPos } from './shift-tick-pos';

/** Stored numbers: never change one. */
export enum DatasetRegionsVersions {
  First = 1,
  UseReadWrite = 2,
  Latest = 2,
}

const fields = {
  items: z.array(RegionSchema),
  currentRegionId: z.string().optional(),
  /** The types of the regions belong to the project, but the recording may be copied to another one. */
  types: z.array(PrototypeRegionSchema).optional(),
  /** What the project's generators leave out here, for the same reason. */
  leftOut: z.record(z.string(), z.array(z.string()).readonly()).optional(),
};

export const DatasetRegionsSchema = z.union([
  z.object({ state: z.object(fields), version: z.literal(DatasetRegionsVersions.First) }),
  z.object({ ...fields, version: z.number() }),
]);

export class DatasetRegionsState {
  /** In the order of time. Replaced at every change, never changed in place. */
  @observableRef accessor items: readonly Region[] = [];
  @observable accessor currentRegionId: string | undefined;
}

interface RegionPlace {
  leftTickPos: TickPositionRecord;
  rightTickPos: TickPositionRecord;
  signalSet: SignalSet;
  typeId?: string | undefined;
}

/** What no region has, so that nothing lies in it. */
const kInvertedRange: TickRange = {
  left: { blockIndex: kLastBlockIndex, offsetInBlock: kBlockEndOffset },
  right: { blockIndex: 0, offsetInBlock: 0 },
};

/** In the order of time. Each edge is read once: it is observed, which takes longer than the comparison. */
export function sortRegions<Some extends ReadonlyRegion>(regions: readonly Some[]): Some[] {
  const placed = regions.map(region => {
    const { leftTickPos: left, rightTickPos: right } = region;
    return { region, edges: [left.blockIndex, left.offsetInBlock, right.blockIndex, right.offsetInBlock] as const };
  });
  placed.sort(({ edges: a }, { edges: b }) => a[0] - b[0] || a[1] - b[1] || a[2] - b[2] || a[3] - b[3]);
  return placed.map(({ region }) => region);
}

const compareEdges = (a: TickPositionRecord, b: TickPositionRecord): number =>
  a.blockIndex - b.blockIndex || a.offsetInBlock - b.offsetInBlock;
const isLater = (a: ReadonlyRegion, b: ReadonlyRegion): boolean =>
  (compareEdges(a.leftTickPos, b.leftTickPos) || compareEdges(a.rightTickPos, b.rightTickPos)) > 0;

/** Into regions in the order of time. Few of them are looked at. */
function insertRegions(regions: readonly Region[], added: readonly Region[]): readonly Region[] {
  const all = [...regions];
  for (const region of added) {
    const place = placeNotLess(all, 1, other => Number(isLater(other, region)));
    all.splice(place, 0, region);
  }
  return all;
}

/**
 * The regions of a recording: those that the user made, which it keeps and stores, and those that providers make. At most one
 * is active, which is the one that the sidebar shows.
 *
 * Regions are found through an index over the data there were when sampling last stopped. What lies in data sampled since is
 * searched one by one.
 */
export class DatasetRegions implements RegionsOfDataset {
  private readonly state: DatasetRegionsState;
  private datasetRef: Dataset | undefined;
  @observableRef private accessor index = new BinaryRangeTree<Region>(0);
  private readonly regionMap = new Map<string, Region>();
  /** Regions that reach beyond the index; the part within it is there as well. */
  private samplingBlockRegions: readonly Region[] = [];
  private regionProviders: readonly RegionProvider[] = [];
  @observableRef private accessor _allRegions: readonly ReadonlyRegion[] = [];
  private currentRegionDisposer: (() => void) | undefined;
  private storedTypes: readonly PrototypeRegion[] = [];
  private storedLeftOut: LeftOutRegions = {};

  constructor(state = new DatasetRegionsState(), dataset?: Dataset) {
    this.state = state;
    for (const region of state.items) this.regionMap.set(region.id, region);
    if (dataset) this.setDependencies(dataset);
  }

  static create(dataset?: Dataset): DatasetRegions {
    return new DatasetRegions(undefined, dataset);
  }

  static read(record: unknown): DatasetRegions {
    const stored = DatasetRegionsSchema.parse(record);
    const { items, currentRegionId, types = [], leftOut = {} } = 'state' in stored ? stored.state : stored;
    const state = new DatasetRegionsState();
    state.items = sortRegions(items.map(Region.read));
    state.currentRegionId = currentRegionId;
    const regions = new DatasetRegions(state);
    regions.storedTypes = types.map(PrototypeRegion.read);
    regions.storedLeftOut = leftOut;
    return regions;
  }
  write(): z.infer<typeof DatasetRegionsSchema> {
    const { typesInUse } = this;
    const leftOut = Object.entries(this.leftOut).filter(([, ids]) => ids.length > 0);
    return {
      items: this.items.map(region => region.write()),
      currentRegionId: this.currentRegionId,
      ...(typesInUse.length > 0 && { types: typesInUse.map(type => type.write()) }),
      ...(leftOut.length > 0 && { leftOut: Object.fromEntries(leftOut) }),
      version: DatasetRegionsVersions.Latest,
    };
  }

  /** Of the regions that the user made, by the ids that they have here. Of those that the project lacks, as they were stored. */
  get typesInUse(): PrototypeRegion[] {
    const types = new Map<string, PrototypeRegion>();
    for (const { typeId, prototype } of this.items) {
      const type = prototype.isSpecificType() ? prototype : this.storedTypes.find(({ id }) => id === typeId);
      if (type) types.set(typeId, PrototypeRegion.createWithId(type.type, typeId, type.colorIndex));
    }
    return [...types.values()];
  }

  /**
   * For a recording that came into the project: its regions get the types that the project has for those that the recording
   * brings along. Answers whether any region has another one now.
   */
  @action takeOverTypes(find: (type: PrototypeRegion) => PrototypeRegion): boolean {
    const found = new Map(this.storedTypes.map(type => [type.id, find(type)]));
    this.storedTypes = [...found.values()];
    const changed = this.items.filter(({ typeId }) => (found.get(typeId)?.id ?? typeId) !== typeId);
    for (const region of changed) region.setType(found.get(region.typeId)?.id ?? kNoType);
    return changed.length > 0;
  }

  /** Once the dataset has its blocks; again when it was set up anew. */
  @action setDependencies(dataset: Dataset): void {
    this.release();
    this.datasetRef = dataset;
    for (const region of this.items) region.syncWithDataset(dataset);
    this.rebuildRegionAccessStructures();
    dataset.registerSysEventObserver(this.onSysEvent);
    this.regionProviders = all(IRegionProviderFactory).map(factory => factory.createProvider(dataset));
    this.updateRegionsCache();
    this.currentRegionDisposer = reaction(
      () => this.currentRegionId !== undefined && !this.currentRegion,
      isGone => {
        if (isGone) this.setActiveRegion(undefined);
      },
      { fireImmediately: true },
    );
  }

  private release(): void {
    this.datasetRef?.unregisterSysEventObserver(this.onSysEvent);
    for (const provider of this.regionProviders) provider.dispose?.();
    this.regionProviders = [];
    this.currentRegionDisposer?.();
    this.currentRegionDisposer = undefined;
  }
  dispose(): void {
    for (const region of this.items) region.setDatasetRegionsIsDisposing(true);
    this.release();
  }

  private readonly onSysEvent = (_error: unknown, type: SysEventType): void => {
    if (type === SysEventType.kOnSamplingStopped) this.rebuildRegionAccessStructures();
  };

  private get dataset(): Dataset {
    if (!this.datasetRef) throw new Error('The regions are used before they have a dataset');
    return this.datasetRef;
  }

  // Questions

  get items(): readonly Region[] {
    return this.state.items;
  }
  get allRegions(): readonly ReadonlyRegion[] {
    return this._allRegions;
  }
  get hasRegions(): boolean {
    return this.items.length > 0 || this.regionProviders.some(({ hasRegions }) => hasRegions);
  }
  getRegion(id: string): ReadonlyRegion | undefined {
    const region = this.regionMap.get(id);
    if (region) return region;
    for (const provider of this.regionProviders) {
      const provided = provider.getRegion(id);
      if (provided) return provided;
    }
    return undefined;
  }
  hasRegion(id: string): boolean {
    return this.getRegion(id) !== undefined;
  }
  get currentRegionId(): string | undefined {
    return this.state.currentRegionId;
  }
  @computed get currentRegion(): ReadonlyRegion | undefined {
    void this._allRegions; // changes whenever a region comes or goes
    return this.currentRegionId === undefined ? undefined : this.getRegion(this.currentRegionId);
  }
  getRegionsContainingSignal(displayName: string): ReadonlyRegion[] {
    return this.allRegions.filter(region => region.hasMatching(displayName));
  }
  get metadataKeys(): MetadataKeyEntry[] {
    return this.items.flatMap(({ metadata }) => (metadata ? flattenMetadata(metadata) : []));
  }
  getRegionRange(id: string): TickRange {
    const region = this.getRegion(id);
    return region ? { left: region.leftTickPos, right: region.rightTickPos } : kInvertedRange;
  }

  /** Some of them may lie beside the range. */
  findRegionsInRange(left: TickPositionRecord, right: TickPositionRecord): ReadonlyRegion[] {
    const provided = this.regionProviders.flatMap(provider => provider.findRegionsInRange(left, right));
    if (this.items.length === 0) return provided;
    const { index } = this;
    const range = this.truncateRangeToTree(left, right);
    const found = range ? index.findInRange(range) : [];
    if (this.rangeIsInSamplingBlock(left, right)) {
      for (const region of this.samplingBlockRegions) {
        const { leftTickPos, rightTickPos } = region;
        const meets = TickPositionHelpers.rangesIntersect({ left: leftTickPos, right: rightTickPos }, { left, right });
        if (meets && !found.includes(region)) found.push(region);
      }
    }
    return [...found, ...provided];
  }

  findRegionsAtPosition(position: TickPositionRecord): ReadonlyRegion[] {
    const provided = this.regionProviders.flatMap(provider => provider.findRegionsAtPosition(position));
    if (this.items.length === 0) return provided;
    const worldPosition = this.truncatePositionToTree(position);
    const found =
      worldPosition === undefined
        ? this.samplingBlockRegions.filter(
            ({ leftTickPos, rightTickPos }) =>
              !TickPositionHelpers.isGreaterThan(leftTickPos, position) &&
              TickPositionHelpers.isGreaterThan(rightTickPos, position),
          )
        : this.index.find(worldPosition);
    return [...found, ...provided];
  }

  // The index

  /** In ticks from the start of the recording; nothing when the range has no part in the index. */
  truncateRangeToTree(left: TickPositionRecord, right: TickPositionRecord): Range | undefined {
    const { worldLength } = this.index;
    const start = Math.min(worldLength, this.dataset.getCumulativePosition(left));
    const end = Math.min(worldLength, this.dataset.getCumulativePosition(right));
    return end > start ? { start, end } : undefined;
  }
  truncatePositionToTree(position: TickPositionRecord): number | undefined {
    const worldPosition = this.dataset.getCumulativePosition(position);
    return worldPosition >= 0 && worldPosition < this.index.worldLength ? worldPosition : undefined;
  }
  rangeIsInSamplingBlock(left: TickPositionRecord, right: TickPositionRecord): boolean {
    const { worldLength } = this.index;
    return [left, right].some(position => this.dataset.getCumulativePosition(position) > worldLength);
  }

  @action private rebuildRegionAccessStructures(): void {
    this.index = new BinaryRangeTree(this.dataset.cumulativeBlockLengths.at(-1) ?? 0);
    this.samplingBlockRegions = [];
    for (const region of this.items) {
      this.regionMap.set(region.id, region);
      this.enter(region);
    }
  }
  private enter(region: Region): void {
    const { leftTickPos, rightTickPos } = region;
    const range = this.truncateRangeToTree(leftTickPos, rightTickPos);
    if (range) this.index.insert({ ...range, data: region });
    if (this.rangeIsInSamplingBlock(leftTickPos, rightTickPos)) {
      this.samplingBlockRegions = [...this.samplingBlockRegions, region];
    }
  }
  /** Before its ends change. */
  private takeOut(region: Region): void {
    const range = this.truncateRangeToTree(region.leftTickPos, region.rightTickPos);
    if (range) this.index.remove({ ...range, data: region });
    this.samplingBlockRegions = this.samplingBlockRegions.filter(other => other !== region);
  }

  @action updateRegionsCache(): void {
    this._allRegions = [...this.items, ...this.regionProviders.flatMap(({ allRegions }) => allRegions)];
  }
  /** For providers, whose regions have changed. */
  onProviderChange(): void {
    this.dataset.notifyCAF(DatasetCAFEventIds.kRegionGeneratorPreChange);
    this.updateRegionsCache();
  }

  // New regions

  /** Not in the collection yet. */
  makeRegion(id: string, { leftTickPos, rightTickPos, signalSet, typeId }: RegionPlace): Region {
    return Region.create(id, undefined, typeId, leftTickPos, rightTickPos, signalSet);
  }
  /** Not in the collection yet. */
  createRegionFromSelection(id: string, selection: Selection, typeId: string): Region {
    const { leftTickPos, rightTickPos, signalSet } = selection;
    const region = this.makeRegion(id, { leftTickPos, rightTickPos, signalSet, typeId });
    region.setDependencies(this.dataset);
    return region;
  }

  createRegion(
    id: string,
    leftTickPos: TickPositionRecord,
    rightTickPos: TickPositionRecord,
    signalSet: SignalSet,
    typeId: string = kNoType,
  ): Region {
    const region = this.makeRegion(id, { leftTickPos, rightTickPos, signalSet, typeId });
    region.setDependencies(this.dataset);
    return this.addRegionToCollections(id, region);
  }
  createRegionOnChannel(
    id: string = generateRegionId(),
    left: TickPositionRecord,
    right: TickPositionRecord,
    channelName: string,
    subjectName: string,
    typeId?: string,
  ): Region {
    const { dataset } = this;
    if (!dataset.signals.findSignal(channelName, subjectName)) {
      throw new Error(
        `Error when calling createRegionOnChannel(). Cannot find any channel with id: ${channelName} in dataset: ${dataset.id}`,
      );
    }
    return this.createRegion(id, left, right, SignalSet.create(dataset, channelName), typeId);
  }
  createRegionAcrossChannels(id: string, left: TickPositionRecord, right: TickPositionRecord, typeId?: string): Region {
    const { dataset } = this;
    const withData = dataset.signals.ids.filter(signalId => dataset.channelHasData(signalId));
    const signalSet = SignalSet.create(dataset, withData.length > 0 ? withData : undefined);
    return this.createRegion(id, left, right, signalSet, typeId);
  }

  // Changes

  addRegionToCollections(id: string, region: Region): Region {
    this.addRegions([[id, region]]);
    return region;
  }
  addRegion(id: string, region: Region): void {
    this.addRegionToCollections(id, region);
  }
  @action private addRegions(added: readonly (readonly [id: string, region: Region])[]): void {
    const regions = added.map(([, region]) => region);
    this.state.items = insertRegions(this.items, regions);
    for (const [id, region] of added) this.regionMap.set(id, region);
    if (!this.datasetRef) return;
    for (const region of regions) this.enter(region);
    this.updateRegionsCache();
    for (const region of regions) this.datasetRef.notifyCAF(DatasetCAFEventIds.kRegionAdded, region);
  }

  /** None is active then. */
  @action deleteRegion(id: string): void {
    const region = this.regionMap.get(id);
    if (!region) {
      throw new Error(`Can only be called for existing regions. There is no existing region with id: ${id}`);
    }
    this.forget(region);
    this.state.currentRegionId = undefined;
    if (this.datasetRef) {
      this.updateRegionsCache();
      this.datasetRef.notifyCAF(DatasetCAFEventIds.kRegionDeleted, region);
    }
    getUIStore()?.showActiveChartViewPropertiesInSidebar?.();
  }
  private forget(region: Region): void {
    this.regionMap.delete(region.id);
    if (this.datasetRef) this.takeOut(region);
    this.state.items = this.items.filter(other => other !== region);
  }

  /** `change` moves the region's ends. */
  @action updateRegionPosition(region: Region, change: () => void): void {
    this.takeOut(region);
    this.dataset.notifyCAF(DatasetCAFEventIds.kRegionPositionPreChange, region);
    try {
      change();
    } finally {
      this.enter(region);
      const others = this.items.filter(other => other !== region);
      this.state.items = insertRegions(others, [region]);
      this.updateRegionsCache();
    }
    this.dataset.notifyCAF(DatasetCAFEventIds.kRegionPositionPostChange, region);
  }

  /** The sidebar shows the region; without one it no longer shows any. */
  @action setActiveRegion(id?: string): void {
    this.state.currentRegionId = id;
    const uiStore = getUIStore();
    if (id !== undefined) uiStore?.showRegionPropertiesInSidebar?.();
    else if (uiStore?.idOfActiveProperties === kRegionPropertiesId) uiStore.showActiveChartViewPropertiesInSidebar?.();
  }

  /** Lists of signals lose the recorded ones that the dataset no longer has. Calculated ones may still be on their way. */
  signalsChanged(): void {
    const { datasetRef } = this;
    if (!datasetRef) return;
    for (const { signalSet } of this.items) {
      for (const id of signalSet.specificIds ?? []) {
        if (id.recordedIndex !== undefined && !datasetRef.signals.has(id)) signalSet.removeSpecificId(id);
      }
    }
  }

  /** To the collection of a clone, which is empty. */
  cloneTo(dataset: Dataset): void {
    const { regions } = dataset;
    if (!(regions instanceof DatasetRegions)) return;
    const copies = this.items.map(region => {
      const copy = region.clone({ dataset });
      // The clone's own ids, as far as it has the signals yet.
      const { signalSet } = copy;
      signalSet.specificIds = signalSet.specificIds?.map(id => dataset.signals.get(id)?.id ?? id);
      return [copy.id, copy] as const;
    });
    regions.addRegions(copies);
  }

  // Deleted data

  /**
   * Kept by those who make regions anew, and here for the generators that this project lacks: the recording may go back to one that
   * has them. Plain data.
   */
  get leftOut(): LeftOutRegions {
    return Object.assign({}, this.storedLeftOut, ...this.regionProviders.map(({ leftOut }) => leftOut));
  }
  restoreLeftOut(leftOut: LeftOutRegions): void {
    this.storedLeftOut = { ...this.storedLeftOut, ...leftOut };
    this.tellProviders(leftOut);
  }
  private tellProviders(leftOut: LeftOutRegions): void {
    for (const provider of this.regionProviders) provider.restoreLeftOut?.(leftOut);
  }
  /** For a copy that came into the project: what was left out of its original, unless something is known of it here. */
  takeOverLeftOut(): void {
    const { leftOut } = this;
    const brought = Object.entries(this.storedLeftOut).filter(([name]) => leftOut[name]?.length === 0);
    this.tellProviders(Object.fromEntries(brought));
  }
  /** When the copy leaves again: another recording may get its name. */
  forgetLeftOut(): void {
    this.tellProviders(Object.fromEntries(Object.keys(this.leftOut).map(name => [name, []])));
  }

  /** After the dataset has taken over its new blocks. Answers copies of all regions that the deletion may have changed. */
  @action adjustForDeletedData(deleted: DeletedRange, blockLengthsBefore: readonly number[]): readonly Region[] {
    if (TickPositionHelpers.isEqualTo(deleted.leftTickPos, deleted.rightTickPos)) return [];
    const follow = (id: string) => followDeletion(id, deleted, blockLengthsBefore);
    const leftOut = Object.entries(this.leftOut).map(([name, ids]) => [name, ids.flatMap(follow)] as const);
    this.restoreLeftOut(Object.fromEntries(leftOut));
    const copies: Region[] = [];
    const gone = new Set<Region>();
    for (const region of this.items) {
      if (TickPositionHelpers.isLessThan(region.rightTickPos, deleted.leftTickPos)) continue;
      copies.push(region.clone());
      const moved = shiftRegion(region, blockLengthsBefore, deleted);
      if (moved) {
        region.setLeftTickPos(moved.left);
        region.setRightTickPos(moved.right);
        continue;
      }
      this.regionMap.delete(region.id);
      gone.add(region);
      if (this.currentRegionId === region.id) this.setActiveRegion(undefined);
    }
    this.state.items = sortRegions(this.items.filter(region => !gone.has(region)));
    this.rebuildRegionAccessStructures();
    this.updateRegionsCache();
    return copies;
  }

  /** After the data was brought back. */
  @action refreshAndRestoreRegions(copies: readonly object[]): void {
    const missing: Region[] = [];
    for (const copy of copies as readonly Region[]) {
      const region = this.regionMap.get(copy.id);
      if (region) region.set(copy);
      else missing.push(copy);
    }
    this.state.items = sortRegions(this.items);
    this.rebuildRegionAccessStructures();
    this.updateRegionsCache();
    // The copies stay with the action, which may be undone again.
    this.addRegions(missing.map(copy => [copy.id, copy.clone({ dataset: this.dataset })]));
  }

  // User actions

  @userAction uaCreateRegionFromSelection(
    regionId: string,
    { selection }: { readonly selection?: Selection | undefined },
    type: string,
  ) {
    if (!selection) throw new Error('Cannot create region because there is not a valid selection.');
    const inputs = { regionId, selection, type };
    return new CreateRegionFromSelectionAction({ recording: requireRecordingOfDataset(this.dataset), inputs });
  }
  @userAction uaDeleteRegion(region: Region) {
    return new DeleteRegionAction({ recording: requireRecordingOfDataset(this.dataset), inputs: { region } });
  }
  @untrackedUserAction uaSetActiveRegion(regionId?: string) {
    return new SetActiveRegionAction(this, regionId);
  }
}
