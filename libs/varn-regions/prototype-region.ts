import { getColorSelectorColorFromIndex, kDefaultColorSelectorIndex } from 'libs/color/colors';
import type { RGB } from 'libs/color/utility';
import { ActionType, ProjectUserActionV2, userAction, userActionClass } from 'libs/undohistory/index';
import { announceName } from 'libs/undohistory/name-keepers';
import { generateUUID } from 'libs/utility/uuid';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { action, observable, observableRef } from 'mobx';
import { z } from 'zod';
import { getRegionTypes } from './region-types-access';
import { kNoType } from './regions-interfaces';

/** Stored numbers: never change one. */
export enum PrototypeRegionVersions {
  First = 1,
  UseReadWrite = 2,
  Latest = 2,
}

const fields = {
  id: z.string(),
  type: z.string(),
  colorIndex: z.number().optional(),
  otherIds: z.array(z.string()).optional(),
};

export const PrototypeRegionSchema = z.discriminatedUnion('version', [
  z.object({ state: z.object(fields), version: z.literal(PrototypeRegionVersions.First) }),
  z.object({ ...fields, version: z.literal(PrototypeRegionVersions.UseReadWrite) }),
]);

export type StoredPrototypeRegion = z.infer<typeof PrototypeRegionSchema>;

/** A kind of region, with a name and a colour, that all recordings of a project share. */
export class PrototypeRegion {
  id = generateUUID() as string;
  /** Its name. */
  @observable accessor type: string;
  /** In the palette of the theme. */
  @observable accessor colorIndex: number;
  /** Of types that became this one, and those under which recordings that came in with former versions know it. */
  @observableRef accessor otherIds: readonly string[] = [];

  constructor(type: string, colorIndex = kDefaultColorSelectorIndex) {
    this.type = type;
    this.colorIndex = colorIndex;
  }

  static createWithId(type: string, id: string, colorIndex?: number): PrototypeRegion {
    return Object.assign(new PrototypeRegion(type, colorIndex), { id });
  }
  static makeDefault(): PrototypeRegion {
    return PrototypeRegion.createWithId(kNoType, kNoType);
  }

  static read(record: StoredPrototypeRegion): PrototypeRegion {
    const { id, type, colorIndex, otherIds = [] } = 'state' in record ? record.state : record;
    return Object.assign(PrototypeRegion.createWithId(type, id, colorIndex), { otherIds });
  }
  write(): StoredPrototypeRegion {
    const { id, type, colorIndex, otherIds } = this;
    return {
      id,
      type,
      colorIndex,
      ...(otherIds.length > 0 && { otherIds: [...otherIds] }),
      version: PrototypeRegionVersions.Latest,
    };
  }
  clone(): PrototypeRegion {
    return PrototypeRegion.read(this.write());
  }

  get displayColor(): RGB {
    return getColorSelectorColorFromIndex(this.colorIndex);
  }
  get ids(): readonly string[] {
    return [this.id, ...this.otherIds];
  }
  hasId(id: string): boolean {
    return this.ids.includes(id);
  }
  isSpecificType(): boolean {
    return this.id !== kNoType;
  }

  @action setType(type: string): void {
    const { id, type: from } = this;
    this.type = type;
    announceName({ of: 'region type', id, from, to: type });
  }
  @action setColorIndex(colorIndex: number): void {
    this.colorIndex = colorIndex;
  }

  @userAction uaUpdateName(newName: string) {
    const inputs = { typeId: this.id, originalName: this.type, newName };
    return new UpdateRegionPrototypeNameAction({ project: getProjectOrThrow(), inputs });
  }
  @userAction uaUpdateColor(newColorIndex: number) {
    const inputs = { typeId: this.id, originalColorIndex: this.colorIndex, newColorIndex };
    return new UpdateRegionPrototypeColorAction({ project: getProjectOrThrow(), inputs });
  }
}

/** Of every region whose type is not known. It is in no list. */
export const kDefaultRegionPrototype = PrototypeRegion.makeDefault();

/** A type that is gone meanwhile is left alone. */
abstract class RegionPrototypeAction<Inputs extends { typeId: string }> extends ProjectUserActionV2<
  FullProject,
  Inputs
> {
  typeId = '';

  getActionType() {
    return ActionType.Region;
  }
  protected change(change: (type: PrototypeRegion) => void): void {
    getRegionTypes(this.getProject())?.change(this.typeId, change);
  }
}

const UpdateNameSchema = z.object({ typeId: z.string(), originalName: z.string(), newName: z.string() });

@userActionClass('b2aca5fe-3c1e-4513-9bcf-fd87ffb10dc9', 'Rename region type')
export class UpdateRegionPrototypeNameAction extends RegionPrototypeAction<z.infer<typeof UpdateNameSchema>> {
  static schema = UpdateNameSchema;
  originalName = '';
  newName = '';

  getDescriptions() {
    return { short: 'Rename region type', long: `From ${this.originalName} to ${this.newName}` };
  }
  do(): void {
    this.change(type => type.setType(this.newName));
  }
  undo(): void {
    this.change(type => type.setType(this.originalName));
  }
}

const UpdateColorSchema = z.object({
  typeId: z.string(),
  originalColorIndex: z.number(),
  newColorIndex: z.number(),
});

@userActionClass('17492471-896d-40f0-a92a-4073c8f7590a', 'Update region type color')
export class UpdateRegionPrototypeColorAction extends RegionPrototypeAction<z.infer<typeof UpdateColorSchema>> {
  static schema = UpdateColorSchema;
  originalColorIndex = 0;
  newColorIndex = 0;

  getDescriptions() {
    return { short: `Update '${getRegionTypes(this.getProject())?.get(this.typeId)?.type ?? ''}' color`, long: '' };
  }
  do(): void {
    this.change(type => type.setColorIndex(this.newColorIndex));
  }
  undo(): void {
    this.change(type => type.setColorIndex(this.originalColorIndex));
  }
}
