/*
 * Holds the steps that create, merge and delete region types, each with its undo. A step keeps ids
 * and clones of types, not live regions, so that it can be written as JSON and read again; regions
 * are looked up when an undo needs them. Merging and deleting record the earlier state in
 * `storeInputs`, which must run before `do` changes the list. The changes themselves go through
 * the `PrototypeRegions` of the project, which also finds the regions concerned.
 */
import { localise } from 'libs/localisation/localise';
import type { Deserialize } from 'libs/persistence/load';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { ActionType, ProjectUserActionV2, userActionClass } from 'libs/undohistory/index';
import { announceName } from 'libs/undohistory/name-keepers';
import { requireExists } from 'libs/utility/assert';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { PrototypeRegion, PrototypeRegionSchema } from 'libs/varn-regions/prototype-region';
import type { Region } from 'libs/varn-regions/region';
import { runInAction } from 'mobx';
import { z } from 'zod';
import type { PrototypeRegions } from './prototype-regions';
import { allRegionsOf, noteChange } from './regions-of-recordings';
import { getRegionsViewAccess } from './regions-view-interfaces';

abstract class RegionTypesAction<Inputs extends object> extends ProjectUserActionV2<FullProject, Inputs> {
  getActionType() {
    return ActionType.Region;
  }
  /**
   * Looked up at each use and not stored. Throws if the project has no region types.
   */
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
    // The id comes from the inputs, so doing the step again makes a type with the same id, and
    // later steps that name it still find it.
    this.types.add(PrototypeRegion.createWithId(this.typeName, this.newTypeId));
  }
  /**
   * `delete` also sets the editable regions that still have this type to no type.
   */
  undo(): void {
    this.types.delete(this.newTypeId);
  }
}

/** A type that gets the name of another one becomes that one. Its regions keep its id, so that an undo can part them again. */
@userActionClass('0119922e-8ac7-4c56-a4dc-171266a48498', 'Merge region types')
export class MergeRegionPrototypesAction extends RegionTypesAction<{ typeId: string; intoId: string }> {
  /**
   * Describes what is stored, not the inputs: `typeId` has by then become a clone of the type and
   * its place.
   */
  static schema = z.object({ merged: PrototypeRegionSchema, place: z.number(), intoId: z.string() });
  merged = new PrototypeRegion('');
  /** In the list. */
  place = 0;
  intoId = '';

  override storeInputs({ typeId, intoId }: { typeId: string; intoId: string }): void {
    const merged = requireExists(this.types.get(typeId), 'could not find region type to rename');
    // The clone keeps the name and ids from before the merge. The place has to be sought with the
    // type itself, because the clone is not in the list.
    this.merged = merged.clone();
    this.place = this.types.items.indexOf(merged);
    this.intoId = intoId;
  }
  override write(): JsonObject {
    const { merged, place, intoId } = this;
    return { merged: merged.write(), place, intoId };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    // The stored form is plain data, while `do` and `undo` need the methods of a real type, such
    // as `clone` and `hasId`.
    this.merged = PrototypeRegion.read(PrototypeRegionSchema.parse(data.merged));
  }
  getDescriptions() {
    return {
      short: localise('region-types.merge', 'Rename region type'),
      long: localise(
        'region-types.merge.names',
        'From ${0} to ${1}',
        this.merged.type,
        this.types.get(this.intoId)?.type,
      ),
    };
  }

  /**
   * Merging type `a` into `b` takes `a` off the list and adds its ids to `b.otherIds`, so
   * `get('a')` then finds `b`. This happens inside `change`, which gathers the regions of `b`
   * before and after and so also notes those that came over. If the type to merge into is not
   * found, nothing changes.
   */
  do(): void {
    const { types, merged, intoId } = this;
    types.change(intoId, into => {
      types.items = types.items.filter(({ id }) => id !== merged.id);
      into.otherIds = [...into.otherIds, ...merged.ids];
      announceName({ of: 'region type', id: merged.id, from: merged.type, to: into.type, othersHave: 'to' });
    });
  }
  /**
   * Puts the type back where it was: with `place` 1, a list of `x, y` becomes `x, merged, y`. That
   * holds only if the list is as `do` left it. A clone goes in, so later changes to the listed
   * type do not reach the one kept here. The other type gives up the ids it had taken over.
   */
  undo(): void {
    const { types, merged, intoId } = this;
    types.change(intoId, into => {
      types.items = types.items.toSpliced(this.place, 0, merged.clone());
      into.otherIds = into.otherIds.filter(id => !merged.hasId(id));
      announceName({ of: 'region type', id: merged.id, from: into.type, to: merged.type, othersHave: 'from' });
    });
  }
}

@userActionClass('cce5257d-7f0d-4bff-b3cc-bc0e058ffc59', 'Delete region type')
export class DeleteRegionPrototypeAction extends RegionTypesAction<{ typeId: string }> {
  static schema = z.object({
    deletedPrototype: PrototypeRegionSchema,
    affectedRegionIds: z.array(z.string()),
    /** One for each region: a copy of a recording has regions of the same ids. */
    affectedRecordingIds: z.array(z.string()).optional(),
    /** As well: a type may have several ids. */
    affectedTypeIds: z.array(z.string()).optional(),
  });
  deletedPrototype = new PrototypeRegion('');
  /**
   * This list and the two below run in parallel: the same index means the same region in each.
   */
  affectedRegionIds: readonly string[] = [];
  /**
   * Undefined if the stored step has no such list. An undo then finds regions by their own id
   * alone.
   */
  affectedRecordingIds: readonly string[] | undefined;
  affectedTypeIds: readonly string[] | undefined;

  /**
   * Must run before `do`, which sets the regions to no type and so loses their ids. A type that
   * took over `a` may have regions with `a` and with its own id `b`, and an undo gives each its
   * own back.
   */
  override storeInputs({ typeId }: { typeId: string }): void {
    this.deletedPrototype = requireExists(this.types.get(typeId), 'could not find region type to delete').clone();
    // Those that cannot be edited take their type from elsewhere.
    const regions = this.types.getRegionsOfType(typeId).filter(({ editable }) => editable);
    this.affectedRegionIds = regions.map(({ id }) => id);
    this.affectedRecordingIds = regions.map(({ dataset }) => dataset.id);
    this.affectedTypeIds = regions.map(region => region.typeId);
  }
  override write(): JsonObject {
    const { deletedPrototype, affectedRegionIds, affectedRecordingIds, affectedTypeIds } = this;
    return { deletedPrototype: deletedPrototype.write(), affectedRegionIds, affectedRecordingIds, affectedTypeIds };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    this.deletedPrototype = PrototypeRegion.read(PrototypeRegionSchema.parse(data.deletedPrototype));
  }
  getDescriptions() {
    return { short: 'Delete region type', long: this.deletedPrototype.type };
  }

  do(): void {
    // `delete` answers the regions that had the type, which could no longer be found by it
    // afterwards.
    noteChange(this.types.delete(this.deletedPrototype.id), this.types.regionsAccess.recordings);
    this.getProject().searches.onDeleteRegion([this.deletedPrototype.type]);
  }
  undo(): void {
    // Comes before any change: if a region is missing this throws, and the type is not added back.
    // The action then groups the changes, so that observers do not see the type without its
    // regions.
    const regions = this.findRegions();
    runInAction(() => {
      this.types.add(this.deletedPrototype.clone());
      for (const [index, region] of regions.entries()) {
        region.setType(this.affectedTypeIds?.[index] ?? this.deletedPrototype.id);
      }
    });
    noteChange(regions, this.types.regionsAccess.recordings);
  }
  /**
   * Answers the regions in the order of the stored ids, because `undo` pairs them with type ids by
   * index. Region `r` may exist in a recording and in its copy, and the recording id tells the two
   * apart. Throws if a region is gone or cannot be edited.
   */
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
