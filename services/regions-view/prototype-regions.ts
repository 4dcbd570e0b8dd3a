import { userAction } from 'libs/undohistory/index';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import { PrototypeRegion, PrototypeRegionSchema } from 'libs/varn-regions/prototype-region';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import type { RegionTypeEntry, RegionTypes } from 'libs/varn-regions/region-types-access';
import { kNoType } from 'libs/varn-regions/regions-interfaces';
import { action, observableRef } from 'mobx';
import { z } from 'zod';
import {
  CreateRegionPrototypeAction,
  DeleteRegionPrototypeAction,
  MergeRegionPrototypesAction,
} from './prototype-regions-actions';
import { allRegionsOf, noteChange, type RecordingsWithRegions } from './regions-of-recordings';

const kVersion = 1;

export const PrototypeRegionsSchema = z.object({ items: z.array(PrototypeRegionSchema), version: z.number() });
export type StoredPrototypeRegions = z.infer<typeof PrototypeRegionsSchema>;

/** The region types of a project, in the order in which they were added. */
export class PrototypeRegions implements RegionTypes {
  /** Replaced at every change, never changed in place. */
  @observableRef accessor items: readonly PrototypeRegion[] = [];

  constructor(readonly regionsAccess: { readonly recordings: RecordingsWithRegions }) {}

  static read(record: StoredPrototypeRegions, regionsAccess: PrototypeRegions['regionsAccess']): PrototypeRegions {
    const types = new PrototypeRegions(regionsAccess);
    types.items = record.items.map(PrototypeRegion.read);
    return types;
  }
  write(): StoredPrototypeRegions {
    return { items: this.items.map(type => type.write()), version: kVersion };
  }

  item(name: string): PrototypeRegion | undefined {
    return this.items.find(({ type }) => type === name);
  }
  has(name: string): boolean {
    return this.item(name) !== undefined;
  }
  get(id: string): PrototypeRegion | undefined {
    return this.items.find(type => type.id === id) ?? this.items.find(type => type.hasId(id));
  }
  get types(): readonly RegionTypeEntry[] {
    return [...this.items.filter(({ type }) => type !== kNoType), { id: kNoType, type: kNoType }];
  }

  @action add(type: PrototypeRegion): void {
    this.items = [...this.items, type];
  }
  /**
   * The type here for one that a recording brings along. The name decides: copies of a project have the same ids, also for types
   * that have been given other names since.
   */
  @action takeOver({ id, type: name, colorIndex }: PrototypeRegion): PrototypeRegion {
    const sameId = this.get(id);
    const known = sameId?.type === name ? sameId : this.item(name);
    if (known) return known;
    // The same again when the step is done once more after a crash: later steps know the type by it.
    let freeId = id;
    while (this.get(freeId)) freeId += `/${name}`;
    const added = PrototypeRegion.createWithId(name, freeId, colorIndex);
    this.add(added);
    return added;
  }
  @action change(typeId: string, change: (type: PrototypeRegion) => void): void {
    const type = this.get(typeId);
    if (!type) return;
    const before = this.getRegionsOfType(typeId);
    change(type);
    // It may have taken over the regions of another type, or given them back.
    noteChange([...before, ...this.getRegionsOfType(typeId)], this.regionsAccess.recordings);
  }
  @action remove(type: PrototypeRegion): void {
    this.items = this.items.filter(other => other !== type);
  }
  /** Without an undo, for scripts. */
  create(name: string, colorIndex?: number): PrototypeRegion {
    if (this.has(name)) throw new Error(`Error creating new region type, type '${name}' already exists.`);
    const type = new PrototypeRegion(name, colorIndex);
    this.add(type);
    return type;
  }
  /** Its regions have no type then. Answers them. */
  @action delete(typeId: string): readonly ReadonlyRegion[] {
    const regions = this.getRegionsOfType(typeId);
    this.items = this.items.filter(({ id }) => id !== typeId);
    for (const { editable } of regions) editable?.setType(kNoType);
    return regions;
  }
  getRegionsOfType(typeId: string): readonly ReadonlyRegion[] {
    const type = this.get(typeId);
    return allRegionsOf(this.regionsAccess.recordings).filter(region => type?.hasId(region.typeId));
  }

  @userAction uaCreate(newTypeId: string, typeName: string) {
    return new CreateRegionPrototypeAction({ project: getProjectOrThrow(), inputs: { newTypeId, typeName } });
  }
  @userAction uaMerge(typeId: string, intoId: string) {
    return new MergeRegionPrototypesAction({ project: getProjectOrThrow(), inputs: { typeId, intoId } });
  }
  @userAction uaDelete(typeId: string) {
    return new DeleteRegionPrototypeAction({ project: getProjectOrThrow(), inputs: { typeId } });
  }
}
