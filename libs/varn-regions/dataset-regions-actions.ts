/** Undoable making and deleting of regions. */
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SignalSetSchema, type StoredSignalSet } from 'libs/chart-dataset/signal-set-persist';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { ActionType, RecordingUserActionV2, UntrackedUserAction, userActionClass } from 'libs/undohistory/index';
import { requireChartView } from 'libs/varn-channels/chart-view-access';
import { Selection } from 'libs/varn-selection/selection';
import { z } from 'zod';
import type { DatasetRegions } from './dataset-regions';
import { getDatasetRegions } from './dataset-regions-access';
import { Region } from './region';
import { RegionSchema } from './region-persist';
import { kNoType } from './regions-interfaces';

interface CreateInputs {
  regionId: string;
  selection: Selection;
  type: string;
}

/**
 * Makes a region under an id that is chosen beforehand, so that undo can find it and a redo makes
 * it under the same id again.
 */
@userActionClass('2b2d1975-8288-4f9f-bd08-fd2f08c7f74d', 'Create region from selection')
export class CreateRegionFromSelectionAction extends RecordingUserActionV2<RecordingOfDataset, CreateInputs> {
  /**
   * An entry without a signalSet is accepted as well; its region then keeps the signals of the
   * selection.
   */
  static schema = z.object({
    regionId: z.string(),
    selection: z.unknown(),
    type: z.string(),
    signalSet: SignalSetSchema.optional(),
  });
  regionId = '';
  selection = new Selection();
  type = kNoType;
  /** Those of the selection, which knows them by its lanes. After a crash the lanes may be others. */
  signalSet: StoredSignalSet | undefined;

  override storeInputs({ regionId, selection, type }: CreateInputs): void {
    this.regionId = regionId;
    // A copy, so that the action does not follow what the user selects later.
    this.selection = selection.clone();
    this.type = type;
    this.signalSet = selection.signalSet.write();
  }
  getActionType() {
    return ActionType.Region;
  }
  getDescriptions() {
    const { isAllChannels, signalSet } = this.selection;
    return {
      short: 'Create region from selection',
      long: isAllChannels ? 'across all channels' : `in ${signalSet.displayName}`,
    };
  }
  override get changedPlace(): TickPositionRecord {
    return this.selection.leftTickPos;
  }
  override write(serialize: Serialize): JsonObject {
    return { ...super.write(serialize), selection: serialize(this.selection) };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    // Set after super.read, so that the field ends up with the deserialized Selection.
    this.selection = deserialize<Selection>(data.selection);
  }

  /**
   * Completes the region before it is added, because adding it enters it in the index and tells
   * the dataset's listeners at once.
   */
  do(): void {
    const recording = this.getRecording();
    const { selection, regionId, type } = this;
    const regions = getDatasetRegions(recording.dataset);
    // One that was read has neither.
    selection.setDependencies(recording.dataset, requireChartView(recording).channelDescriptors);
    const region = regions.createRegionFromSelection(regionId, selection, type);
    if (this.signalSet) {
      // Replaces the signals that createRegionFromSelection took from the lanes, so the region has
      // to be matched with the dataset once more.
      region.setSignalSet(SignalSet.read(this.signalSet));
      region.syncWithDataset(recording.dataset);
    }
    regions.addRegionToCollections(regionId, region);
    regions.setActiveRegion(regionId);
  }
  undo(): void {
    // Throws if no region has this id. Afterwards none is active, even if it was another one.
    getDatasetRegions(this.getRecording().dataset).deleteRegion(this.regionId);
  }
}

/**
 * Keeps a copy of the region as it was before the deletion, from which undo puts it back under the
 * same id.
 */
@userActionClass('06941999-5163-4e14-9700-688b79a04af1', 'Remove region')
export class DeleteRegionAction extends RecordingUserActionV2<RecordingOfDataset, { region: Region }> {
  static schema = z.object({ region: RegionSchema });
  /**
   * Holds the place until storeInputs or read supplies the real one.
   */
  region = Region.create('');

  override storeInputs({ region }: { region: Region }): void {
    this.region = region.clone();
  }
  getActionType() {
    return ActionType.Region;
  }
  getDescriptions() {
    const { type, tags } = this.region;
    return { short: `Remove region: ${type}`, long: tags.map(({ name }) => name).join(', ') };
  }
  override get changedPlace(): TickPositionRecord {
    return this.region.leftTickPos;
  }
  override write(): JsonObject {
    return { region: this.region.write() };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    this.region = Region.read(RegionSchema.parse(data.region));
  }

  do(): void {
    // By id, since the action holds a copy and not the object in the collection.
    getDatasetRegions(this.getRecording().dataset).deleteRegion(this.region.id);
  }
  undo(): void {
    const { dataset } = this.getRecording();
    const regions = getDatasetRegions(dataset);
    // Copied again, so that later changes to the restored region leave the action's own copy as it
    // was, ready for another undo.
    const region = this.region.clone({ dataset });
    region.syncWithDataset(dataset);
    regions.addRegionToCollections(region.id, region);
    // The restored region becomes active whether or not it was so when it was deleted.
    regions.setActiveRegion(region.id);
  }
}

/**
 * Changes which region is active, with no undo here. An undefined id leaves none active.
 */
export class SetActiveRegionAction extends UntrackedUserAction {
  constructor(
    readonly regions: Pick<DatasetRegions, 'setActiveRegion'>,
    readonly regionId: string | undefined,
  ) {
    super();
  }
  do(): void {
    this.regions.setActiveRegion(this.regionId);
  }
}
