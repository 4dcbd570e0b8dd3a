import type { Deserialize } from 'libs/persistence/load';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { ActionType, ProjectUserActionV2, userActionClass } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { PrototypeRegion, PrototypeRegionSchema } from 'libs/varn-regions/prototype-region';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import type { Region } from 'libs/varn-regions/region';
import { runInAction } from 'mobx';
import { recordingsOf } from 'services/device-recording/recordings-of';
import { z } from 'zod';
import type { PrototypeRegions } from './prototype-regions';
import { allRegionsOf } from './regions-of-recordings';
import { getRegionsViewAccess } from './regions-view-interfaces';

abstract class RegionTypesAction<Inputs extends object> extends ProjectUserActionV2<FullProject, Inputs> {
  getActionType() {
    return ActionType.Region;
  }
  protected get types(): PrototypeRegions {
    return requireExists(getRegionsViewAccess(this.getProject()), 'The project has no region types').prototypes;
  }
}

@userActionClass('c98402aa-006f-48e1-8de9-04cea1cb46bb', 'Create region type')
export class CreateRegionPrototypeAction extends RegionTypesAction<{ newTypeId: string; typeName: string }> {
  static schema = z.object({ newTypeId: z.string(), typeName: z.string() });
  newTypeId = '';
  typeName = '';

  getDescriptions() {
    return { short: 'Create new region type', long: this.typeName };
  }
  do(): void {
    this.types.add(PrototypeRegion.createWithId(this.typeName, this.newTypeId));
  }
  undo(): void {
    this.types.delete(this.newTypeId);
  }
}

@userActionClass('cce5257d-7f0d-4bff-b3cc-bc0e058ffc59', 'Delete region type')
export class DeleteRegionPrototypeAction extends RegionTypesAction<{ typeId: string }> {
  static schema = z.object({
    deletedPrototype: PrototypeRegionSchema,
    affectedRegionIds: z.array(z.string()),
    /** One for each region: a copy of a recording has regions of the same ids. */
    affectedRecordingIds: z.array(z.string()).optional(),
  });
  deletedPrototype = new PrototypeRegion('');
  affectedRegionIds: readonly string[] = [];
  affectedRecordingIds: readonly string[] | undefined;

  override storeInputs({ typeId }: { typeId: string }): void {
    this.deletedPrototype = requireExists(this.types.get(typeId), 'could not find region type to delete').clone();
    // Those that cannot be edited take their type from elsewhere.
    const regions = this.types.getRegionsOfType(typeId).filter(({ editable }) => editable);
    this.affectedRegionIds = regions.map(({ id }) => id);
    this.affectedRecordingIds = regions.map(({ dataset }) => dataset.id);
  }
  override write(): JsonObject {
    const { deletedPrototype, affectedRegionIds, affectedRecordingIds } = this;
    return { deletedPrototype: deletedPrototype.write(), affectedRegionIds, affectedRecordingIds };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    this.deletedPrototype = PrototypeRegion.read(PrototypeRegionSchema.parse(data.deletedPrototype));
  }
  getDescriptions() {
    return { short: 'Delete region type', long: this.deletedPrototype.type };
  }

  do(): void {
    this.noteChange(this.types.delete(this.deletedPrototype.id));
    this.getProject().searches.onDeleteRegion([this.deletedPrototype.type]);
  }
  undo(): void {
    const regions = this.findRegions();
    runInAction(() => {
      this.types.add(this.deletedPrototype.clone());
      for (const region of regions) region.setType(this.deletedPrototype.id);
    });
    this.noteChange(regions);
  }
  /** The files of the recordings have no line of this. */
  private noteChange(regions: readonly ReadonlyRegion[]): void {
    const datasets = new Set<object>(regions.map(({ dataset }) => dataset));
    for (const holder of recordingsOf(this.getProject()).recordingHolders) {
      if (holder.recording && datasets.has(holder.recording.dataset)) holder.storage?.noteChange();
    }
  }
  private findRegions(): Region[] {
    const all = allRegionsOf(this.types.regionsAccess.recordings);
    return this.affectedRegionIds.map((regionId, index) => {
      const recordingId = this.affectedRecordingIds?.[index];
      const region = all.find(
        ({ id, dataset }) => id === regionId && (recordingId === undefined || dataset.id === recordingId),
      );
      return requireExists(region?.editable, 'Unable to undo updating of regions');
    });
  }
}
