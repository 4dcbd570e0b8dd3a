/** Undoable changes of one region. Those of its place merge with the one before, so that a series of them is one step. */
import { SysTimeMode } from 'engine/protocol/enums';
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { kBehindAllData } from 'libs/chart-dataset/deleted-range';
import { type Tag, TagZodSchema } from 'libs/chart-dataset/tags';
import { makeTickPosition, TickPosition, type TickPositionRecord, writeTickPosition } from 'libs/chart-dataset/types';
import type { Deserialize } from 'libs/persistence/load';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { ActionType, RecordingUserActionV2, userActionClass } from 'libs/undohistory/index';
import { TickPositionSchema } from 'libs/zorbel-sys/zorbel-types';
import { z } from 'zod';
import type { DatasetRegions } from './dataset-regions';
import { getDatasetRegions } from './dataset-regions-access';
import type { Region } from './region';
import { kNoType } from './regions-interfaces';

interface OnRegion {
  regionId: string;
}

/** Finds its region anew each time: one that was deleted and brought back is another object with the same id. */
abstract class RegionRecordingUserAction<Inputs extends OnRegion> extends RecordingUserActionV2<
  RecordingOfDataset,
  Inputs
> {
  regionId = '';

  getActionType() {
    return ActionType.Region;
  }
  get region(): Region {
    const region = getDatasetRegions(this.getRecording().dataset).getRegion(this.regionId)?.editable;
    if (!region) throw new Error(`The recording has no region with the id ${this.regionId} that can be edited`);
    return region;
  }

  override get changedPlace(): TickPositionRecord {
    const { dataset } = this.getRecording();
    return getDatasetRegions(dataset).getRegion(this.regionId)?.leftTickPos ?? kBehindAllData;
  }

  protected moveRegion(change: (region: Region) => void): void {
    const { region } = this;
    const regions: DatasetRegions | undefined = getDatasetRegions(region.dataset);
    if (regions) regions.updateRegionPosition(region, () => change(region));
    else change(region); // a copy of a dataset may have no collection
  }
}

/** Takes over what a newer action of its class on the same region has set. */
abstract class MergingRegionAction<Inputs extends OnRegion> extends RegionRecordingUserAction<Inputs> {
  protected abstract takeOver(newer: this): void;

  override get collapseRepeatedActions() {
    return {
      actionCanBeCollapsed: (newer: this) =>
        newer.regionId === this.regionId && newer.recording?.id === this.recording?.id,
      updateToLatestState: (newer: this) => this.takeOver(newer),
    };
  }
}

const secondsIntoBlock = (seconds: number, blockIndex: number): string =>
  `${seconds} seconds into block ${blockIndex + 1}`;
const toFivePlaces = (seconds: number): number => Number(seconds.toFixed(5));

// Tags

export const AddRegionTagActionSchema = z.object({
  tag: z.string(),
  regionId: z.string(),
  /** The region had a tag of that name already: there is nothing to undo. */
  wasThere: z.boolean().optional(),
});

@userActionClass('422e6014-5f70-4a4b-93b6-84b7a0cf161e', 'Add region tag')
export class AddRegionTagAction extends RegionRecordingUserAction<OnRegion & { tag: string }> {
  static schema = AddRegionTagActionSchema;
  tag = '';
  wasThere: boolean | undefined;

  override storeInputs(inputs: OnRegion & { tag: string }): void {
    super.storeInputs(inputs);
    this.wasThere = this.findTag() !== undefined || undefined;
  }
  getDescriptions() {
    return { short: 'Add region tag', long: this.tag };
  }
  do(): void {
    this.region.addTag(this.tag);
  }
  undo(): void {
    if (this.wasThere) return;
    const tag = this.findTag();
    if (!tag) throw new Error(`Unable to undo adding tag, ${this.tag}`);
    this.region.deleteTag(tag);
  }
  private findTag(): Tag | undefined {
    return this.region.tags.find(({ name }) => name === this.tag);
  }
}

export const DeleteRegionTagActionSchema = z.object({ deletedTag: TagZodSchema, regionId: z.string() });

@userActionClass('199ed96a-515d-4e8a-809a-54002d84ad33', 'Remove region tag')
export class DeleteRegionTagAction extends RegionRecordingUserAction<OnRegion & { deletedTag: Tag }> {
  static schema = DeleteRegionTagActionSchema;
  deletedTag: Tag = { name: '', type: 'REGION' };

  getDescriptions() {
    return { short: 'Remove region tag', long: this.deletedTag.name };
  }
  do(): void {
    this.region.deleteTag(this.deletedTag);
  }
  /** It comes back at the end of the list. */
  undo(): void {
    this.region.addTag(this.deletedTag.name);
  }
}

// Edges in seconds. The tick is found when the action runs.

export const SetRegionSecondsActionSchema = z.object({
  regionId: z.string(),
  newBlockIndex: z.number(),
  newSecondsFromStartOfBlock: z.number(),
  originalBlockIndex: z.number(),
  originalSecondsFromStartOfBlock: z.number(),
});

abstract class SetRegionSecondsAction extends MergingRegionAction<z.infer<typeof SetRegionSecondsActionSchema>> {
  static schema = SetRegionSecondsActionSchema;
  newBlockIndex = 0;
  newSecondsFromStartOfBlock = 0;
  originalBlockIndex = 0;
  originalSecondsFromStartOfBlock = 0;

  protected abstract readonly edge: 'start' | 'end';
  protected abstract setSeconds(region: Region, blockIndex: number, seconds: number): void;

  getDescriptions() {
    return {
      short: `Set region ${this.edge} position`,
      long: secondsIntoBlock(this.newSecondsFromStartOfBlock, this.newBlockIndex),
    };
  }
  do(): void {
    this.moveRegion(region => this.setSeconds(region, this.newBlockIndex, this.newSecondsFromStartOfBlock));
  }
  undo(): void {
    this.moveRegion(region => this.setSeconds(region, this.originalBlockIndex, this.originalSecondsFromStartOfBlock));
  }
  protected takeOver({ newBlockIndex, newSecondsFromStartOfBlock }: this): void {
    Object.assign(this, { newBlockIndex, newSecondsFromStartOfBlock });
  }
}

@userActionClass('37256ff2-1bd0-4bbe-b3d2-cbae2912580d', 'Set region start position')
export class SetRegionLeftSecondsAction extends SetRegionSecondsAction {
  protected get edge() {
    return 'start' as const;
  }
  protected setSeconds(region: Region, blockIndex: number, seconds: number): void {
    region.setLeftSeconds(blockIndex, seconds);
  }
}

@userActionClass('ec6d1c3c-6a0d-4734-ba07-c99399c60349', 'Set region end position')
export class SetRegionRightSecondsAction extends SetRegionSecondsAction {
  protected get edge() {
    return 'end' as const;
  }
  protected setSeconds(region: Region, blockIndex: number, seconds: number): void {
    region.setRightSeconds(blockIndex, seconds);
  }
}

// Edges in ticks

export const SetTickPosActionSchema = z.object({
  newPosition: TickPositionSchema,
  originalPosition: TickPositionSchema,
  regionId: z.string(),
});

interface SetTickPosInputs extends OnRegion {
  newPosition: TickPositionRecord;
  originalPosition: TickPositionRecord;
}

abstract class SetRegionTickPosAction extends MergingRegionAction<SetTickPosInputs> {
  static schema = SetTickPosActionSchema;
  newPosition = makeTickPosition();
  originalPosition = makeTickPosition();
  /** For the description, which is stored. */
  newPositionInSeconds = 0;

  protected abstract readonly edge: 'start' | 'end';
  protected abstract setTickPos(region: Region, position: TickPositionRecord): void;

  override storeInputs({ regionId, newPosition, originalPosition }: SetTickPosInputs): void {
    this.regionId = regionId;
    this.newPosition = TickPosition.from(newPosition);
    this.originalPosition = TickPosition.from(originalPosition);
    this.newPositionInSeconds = secondsAt(this.region, newPosition);
  }
  override write(): JsonObject {
    const { newPosition, originalPosition, regionId } = this;
    return {
      newPosition: writeTickPosition(newPosition),
      originalPosition: writeTickPosition(originalPosition),
      regionId,
    };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    super.read(data, deserialize);
    this.newPosition = TickPosition.from(this.newPosition);
    this.originalPosition = TickPosition.from(this.originalPosition);
  }
  getDescriptions() {
    return {
      short: `Adjust region ${this.edge} position`,
      long: secondsIntoBlock(toFivePlaces(this.newPositionInSeconds), this.newPosition.blockIndex),
    };
  }
  do(): void {
    this.moveRegion(region => this.setTickPos(region, this.newPosition));
  }
  undo(): void {
    this.moveRegion(region => this.setTickPos(region, this.originalPosition));
  }
  protected takeOver({ newPosition, newPositionInSeconds }: this): void {
    Object.assign(this, { newPosition, newPositionInSeconds });
  }
}

const secondsAt = (region: Region, { blockIndex, offsetInBlock }: TickPositionRecord): number =>
  region.convertPositionToSeconds(blockIndex, Math.round(offsetInBlock), SysTimeMode.kFromStartOfBlock);

@userActionClass('788cb000-9f4d-4dda-9719-600db36e9455', 'Adjust region start position')
export class SetRegionLeftTickPosAction extends SetRegionTickPosAction {
  protected get edge() {
    return 'start' as const;
  }
  protected setTickPos(region: Region, position: TickPositionRecord): void {
    region.setLeftTickPos(position);
  }
}

@userActionClass('1f061bc1-9a7b-4029-9df5-c548fbb981d4', 'Adjust region end position')
export class SetRegionRightTickPosAction extends SetRegionTickPosAction {
  protected get edge() {
    return 'end' as const;
  }
  protected setTickPos(region: Region, position: TickPositionRecord): void {
    region.setRightTickPos(position);
  }
}

export const MoveRegionActionSchema = z.object({
  newLeftPosition: TickPositionSchema,
  originalLeftPosition: TickPositionSchema,
  newRightPosition: TickPositionSchema,
  originalRightPosition: TickPositionSchema,
  regionId: z.string(),
});

@userActionClass('5c6c6e73-a56b-489c-96b9-47a00c6f7009', 'Move region position')
export class MoveRegionAction extends MergingRegionAction<z.infer<typeof MoveRegionActionSchema>> {
  static schema = MoveRegionActionSchema;
  newLeftPosition: TickPositionRecord = makeTickPosition();
  originalLeftPosition: TickPositionRecord = makeTickPosition();
  newRightPosition: TickPositionRecord = makeTickPosition();
  originalRightPosition: TickPositionRecord = makeTickPosition();

  override storeInputs(inputs: z.infer<typeof MoveRegionActionSchema>): void {
    // Copies: the positions are the region's own.
    Object.assign(this, MoveRegionActionSchema.parse(inputs));
  }
  getDescriptions() {
    const { newLeftPosition, region } = this;
    const seconds = toFivePlaces(secondsAt(region, newLeftPosition));
    return { short: 'Move region position', long: secondsIntoBlock(seconds, newLeftPosition.blockIndex) };
  }
  do(): void {
    this.place(this.newLeftPosition, this.newRightPosition);
  }
  undo(): void {
    this.place(this.originalLeftPosition, this.originalRightPosition);
  }
  private place(left: TickPositionRecord, right: TickPositionRecord): void {
    this.moveRegion(region => {
      region.setLeftTickPos(left);
      region.setRightTickPos(right);
    });
  }
  protected takeOver({ newLeftPosition, newRightPosition }: this): void {
    Object.assign(this, { newLeftPosition, newRightPosition });
  }
}

// Type

export const SetRegionTypeActionSchema = z.object({
  newTypeId: z.string(),
  originalTypeId: z.string(),
  newTypeName: z.string(),
  originalTypeName: z.string(),
  regionId: z.string(),
});

const orNone = (typeName: string): string => (typeName === kNoType ? 'none' : typeName);

@userActionClass('b14ad05a-dc8b-44b7-afb5-02e034650019', 'Change region type')
export class SetRegionTypeAction extends RegionRecordingUserAction<z.infer<typeof SetRegionTypeActionSchema>> {
  static schema = SetRegionTypeActionSchema;
  newTypeId = kNoType;
  originalTypeId = kNoType;
  newTypeName = kNoType;
  originalTypeName = kNoType;

  getDescriptions() {
    const { originalTypeName, newTypeName } = this;
    return { short: 'Change region type', long: `From ${orNone(originalTypeName)} to ${orNone(newTypeName)}` };
  }
  do(): void {
    this.region.setType(this.newTypeId);
  }
  undo(): void {
    this.region.setType(this.originalTypeId);
  }
}
