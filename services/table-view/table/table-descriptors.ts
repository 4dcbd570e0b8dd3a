/** How parts of the table are named: in its selection, which is stored, and wherever one looks up a column. */

import { list, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import { z } from 'zod';
import {
  kTableCellProperties,
  kTableChannelProperties,
  kTableCyclicMeasurementsProperties,
  kTableRegionProperties,
  TablePanelIds,
} from '../table-view-interfaces';
import {
  type StoredTableDatasetSubject,
  TableDatasetSubject,
  TableDatasetSubjectSchema,
} from './table-dataset-subject';

/** All columns of one signal and unit under a region type. */
@persistableClass('TableChannelDescriptor')
export class TableChannelDescriptor extends Persistable {
  @varnSerializable() accessor regionType: string;
  /** Of the signal, as shown. */
  @varnSerializable() accessor title: string;
  /** Without a prefix. */
  @varnSerializable() accessor unit: string;

  constructor(regionType = '', title = '', unit = '') {
    super();
    this.regionType = regionType;
    this.title = title;
    this.unit = unit;
  }
  get propertiesId(): string {
    return TablePanelIds.channel;
  }
  get propertiesTitle(): string {
    return kTableChannelProperties;
  }
  equals(other: TableChannelDescriptor | undefined): boolean {
    return (
      other !== undefined &&
      this.regionType === other.regionType &&
      this.title === other.title &&
      this.unit === other.unit
    );
  }
}

@persistableClass('TableRegionDescriptor')
export class TableRegionDescriptor extends Persistable {
  @varnSerializable() accessor regionType: string;
  /** Titles of all its signals when it was selected, also of hidden ones. */
  @varnSerializable(list()) accessor channelsList: readonly string[] | undefined;

  constructor(regionType = '', channelsList?: readonly string[]) {
    super();
    this.regionType = regionType;
    this.channelsList = channelsList;
  }
  get propertiesId(): string {
    return TablePanelIds.region;
  }
  get propertiesTitle(): string {
    return kTableRegionProperties;
  }
  equals(other: TableRegionDescriptor | undefined): boolean {
    return this.regionType === other?.regionType;
  }
}

/** One calculation of a signal, whose settings a panel shows. */
@persistableClass('TableCalculationDescriptor')
export class CalculationDescriptor extends Persistable {
  @varnSerializable() accessor regionType: string;
  @varnSerializable() accessor title: string;
  @varnSerializable() accessor unit: string;
  @varnSerializable() accessor calculationIndex: number;
  @varnSerializable() accessor category: string;

  constructor(channel = new TableChannelDescriptor(), calculationIndex = 0, category = '') {
    super();
    this.regionType = channel.regionType;
    this.title = channel.title;
    this.unit = channel.unit;
    this.calculationIndex = calculationIndex;
    this.category = category;
  }
  get propertiesId(): string {
    return TablePanelIds.cyclicMeasurementsSettings;
  }
  get propertiesTitle(): string {
    return kTableCyclicMeasurementsProperties;
  }
  get channel(): TableChannelDescriptor {
    return new TableChannelDescriptor(this.regionType, this.title, this.unit);
  }
  equals(other: CalculationDescriptor | undefined): boolean {
    return other !== undefined && this.toString() === other.toString();
  }
  override toString(): string {
    return [this.regionType, this.title, this.unit, this.calculationIndex].join('.');
  }
}

/** Stored numbers: never change one. */
export enum CellDescriptorVersions {
  DataManagementRefactor = 1,
  AddGroup = 2,
  Latest = 2,
}

const fields = { regionId: z.string(), channel: z.unknown(), calculationIndex: z.number() };
export const CellDescriptorSchema = z.union([
  z.object({
    ...fields,
    groupId: z.string(),
    subject: TableDatasetSubjectSchema,
    version: z.literal(CellDescriptorVersions.AddGroup),
  }),
  z.object({ ...fields, version: z.literal(CellDescriptorVersions.DataManagementRefactor) }),
]);

export interface StoredCellDescriptor {
  groupId: string;
  subject: StoredTableDatasetSubject;
  regionId: string;
  channel: unknown;
  calculationIndex: number;
  version: number;
}

/** Recordings in two folders may have the same name, and copies of one the same regions: they are told apart here. */
export const isSameSubject = (a: TableDatasetSubject, b: TableDatasetSubject): boolean =>
  a === b || (a.recordingId === b.recordingId && a.equals(b));

/** One value of one region. */
export class CellDescriptor {
  readonly propertiesId = TablePanelIds.cell;
  readonly propertiesTitle = kTableCellProperties;

  constructor(
    readonly groupId: string,
    readonly subject: TableDatasetSubject,
    readonly regionId: string,
    readonly channel: TableChannelDescriptor,
    /** Among those of the signal. */
    readonly calculationIndex: number,
  ) {}

  static read(record: unknown, deserialize: Deserialize): CellDescriptor {
    const stored = CellDescriptorSchema.parse(record);
    const { groupId, subject } =
      stored.version === CellDescriptorVersions.AddGroup
        ? { groupId: stored.groupId, subject: TableDatasetSubject.readTableDatasetSubject(stored.subject) }
        : { groupId: '', subject: new TableDatasetSubject('', '') };
    const channel = deserialize<TableChannelDescriptor>(stored.channel);
    return new CellDescriptor(groupId, subject, stored.regionId, channel, stored.calculationIndex);
  }
  write(serialize: Serialize): StoredCellDescriptor {
    return {
      groupId: this.groupId,
      subject: this.subject.writeTableDatasetSubject(),
      regionId: this.regionId,
      channel: serialize(this.channel),
      calculationIndex: this.calculationIndex,
      version: CellDescriptorVersions.Latest,
    };
  }

  matches(
    subject: TableDatasetSubject,
    regionId: string,
    channelName: string,
    calculationIndex: number,
    groupId: string,
  ): boolean {
    return (
      this.regionId === regionId &&
      this.calculationIndex === calculationIndex &&
      this.groupId === groupId &&
      this.channel.title === channelName &&
      isSameSubject(this.subject, subject)
    );
  }
  equals(other: CellDescriptor): boolean {
    const { subject, regionId, channel, calculationIndex, groupId } = other;
    return this.matches(subject, regionId, channel.title, calculationIndex, groupId) && this.channel.equals(channel);
  }
}
