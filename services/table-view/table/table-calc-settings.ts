/*
 * Keeps one settings object for each pairing of channel and category, and stores them as a list of
 * holders. A descriptor is the key, compared by value, and its holder ties it to the settings.
 * Callers look up or add by descriptor, while `setDependencies` hands the project and the table's
 * data to the settings already in the list. Both orders work: settings added earlier get these
 * from that call, later ones when they are added.
 */
import {
  list,
  objectNoRefs,
  objectOrRef,
  Persistable,
  persistableClass,
  varnSerializable,
} from 'libs/persistence/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { TableCyclicMeasurementsSettings } from './cyclic-measurements-settings';
import { TableCalculationSettings, type TableOfSettings } from './table-calculation-settings';
import { kCyclicMeasurementsClass } from './table-definitions';
import { TableChannelDescriptor } from './table-descriptors';

/** Stored numbers: never change one. */
export enum TableCalcSettingsDescriptorVersions {
  First = 1,
  RemoveObjectOrRef = 2,
}

/**
 * Shape of version 1, in which the channel could be an object or a reference, and could be
 * undefined.
 */
class TableCalcSettingsDescriptorV1 extends Persistable {
  @varnSerializable(objectOrRef()) accessor channel: TableChannelDescriptor | undefined;
  @varnSerializable() accessor category = '';
}

/** All calculations of one category that a signal shows: they share their settings. */
@persistableClass(
  'TableCalcSettingsDescriptor',
  [],
  [
    { version: TableCalcSettingsDescriptorVersions.First, schema: TableCalcSettingsDescriptorV1 },
    { version: TableCalcSettingsDescriptorVersions.RemoveObjectOrRef, upgrade: () => {} },
  ],
)
export class TableCalcSettingsDescriptor extends Persistable {
  @varnSerializable(objectNoRefs()) accessor channel: TableChannelDescriptor;
  @varnSerializable() accessor category: string;

  constructor(channel = new TableChannelDescriptor(), category = '') {
    super();
    // A channel of the table, which is one of these, is not stored.
    this.channel = new TableChannelDescriptor(channel.regionType, channel.title, channel.unit);
    this.category = category;
  }
  /**
   * Joins the parts with dots, so 'a', 'b', 'c' and category 'd' give 'a.b.c.d'. Lookups use
   * `equals`, since a dot within a title could make two different keys read alike.
   */
  override toString(): string {
    const { regionType, title, unit } = this.channel;
    return [regionType, title, unit, this.category].join('.');
  }
  equals(other: TableCalcSettingsDescriptor): boolean {
    return this.channel.equals(other.channel) && this.category === other.category;
  }
}

@persistableClass('TableCalcSettingsHolder')
export class TableCalcSettingsHolder extends Persistable {
  @varnSerializable(objectNoRefs()) accessor descriptor = new TableCalcSettingsDescriptor();
  @varnSerializable(objectNoRefs()) accessor settings = new TableCalculationSettings();

  /** Without a descriptor the holder is about to be read. */
  constructor(descriptor?: TableCalcSettingsDescriptor) {
    super();
    if (!descriptor) return;
    this.descriptor = descriptor;
    const { category, channel } = descriptor;
    // Other categories keep the plain settings from the field initializer.
    if (category === kCyclicMeasurementsClass) this.settings = TableCyclicMeasurementsSettings.forSignal(channel.title);
  }
  init(project: FullProject, dataAccess: TableOfSettings): void {
    this.settings.onCreate(project, dataAccess, this.descriptor);
  }
}

/** The settings of the table's calculations. They stay when their signal goes. */
@persistableClass('TableCalcSettingsDescriptors')
export class TableCalcSettingsDescriptors extends Persistable {
  @varnSerializable(list(objectNoRefs())) accessor all: TableCalcSettingsHolder[] = [];
  private project: FullProject | undefined;
  private dataAccess: TableOfSettings | undefined;

  setDependencies(project: FullProject, dataAccess: TableOfSettings): void {
    this.project = project;
    this.dataAccess = dataAccess;
    for (const { settings, descriptor } of this.all) {
      // The link back to the descriptor is not stored with the settings, so it is restored here,
      // before `onLoad` runs.
      settings.descriptor = descriptor;
      settings.onLoad(project, dataAccess);
    }
  }
  get(descriptor: TableCalcSettingsDescriptor): TableCalculationSettings | undefined {
    return this.all.find(holder => holder.descriptor.equals(descriptor))?.settings;
  }
  add(descriptor: TableCalcSettingsDescriptor): TableCalculationSettings {
    // `get` returns the first match, so a second holder with an equal descriptor could never be
    // reached.
    if (this.get(descriptor)) throw new Error(`Cannot add new table calculation settings for (${descriptor})`);
    const holder = new TableCalcSettingsHolder(descriptor);
    // Without both dependencies the holder is still listed, and `setDependencies` completes it
    // later.
    if (this.project && this.dataAccess) holder.init(this.project, this.dataAccess);
    this.all.push(holder);
    return holder.settings;
  }
  /**
   * Repeated calls with equal descriptors return the same settings object, whereas `add` would
   * throw.
   */
  addIfMissing(descriptor: TableCalcSettingsDescriptor): TableCalculationSettings {
    return this.get(descriptor) ?? this.add(descriptor);
  }
  dispose(): void {}
}
