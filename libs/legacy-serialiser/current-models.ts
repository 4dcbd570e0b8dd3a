/**
 * What records of earlier versions ask of the program's current models, which stand above this library. Each module
 * supplies its own part when it loads.
 */
import type { TickPosition } from 'engine/protocol/types';
import type { Persistable } from 'libs/persistence/persistable';

export interface CurrentModels {
  getProject(): OpenProject | undefined;
  /** The project model that stands for the devices of the active recording. */
  getDefaultDeviceHandler(): object | undefined;
  /** The settings text is that of a recording of the first version, where it has one. */
  deviceManagerFromOldSettings(settings: string | undefined): Persistable;
  deviceIdsAreEqual(first: unknown, second: unknown): boolean;
  settingDisplayValue(settingType: string, value: unknown): string | undefined;
  getSearchLabel(searchType: string): string;
  /** The blocks of the open project's chart view for a dataset. */
  getBlocksView(datasetId: string): BlocksView;
  makeLeafLayoutFromRules(rules: LayoutRules): unknown;
  /** Prepares a recording of an old project folder for being written in the current form. */
  prepareRecordingForUpgrade(recordingId: string, dependencies: unknown): Promise<void>;
}

export interface OpenProject {
  getProjectFolderPath(): string | undefined;
  recordings: { get(id: string): { dataset: { metadata: { name: string } } } | undefined };
}

export interface BlocksView {
  width: number;
  virtualPixToTickPos(pixel: number): TickPosition;
}

export interface LayoutRules {
  w: string;
  h: string;
  order: number;
  id: string;
}

const supplied: Partial<CurrentModels> = {
  getProject: () => undefined,
  getDefaultDeviceHandler: () => undefined,
};

export function supplyCurrentModels(models: Partial<CurrentModels>): void {
  Object.assign(supplied, models);
}

export function current<Name extends keyof CurrentModels>(name: Name): CurrentModels[Name] {
  const model = supplied[name];
  if (!model) throw new Error(`A record of an earlier version needs "${name}", which no module has supplied`);
  return model as CurrentModels[Name];
}

let folderBeingConverted: string | undefined;

/** Reads the documents of an old project folder, which is not the open project's. */
export function convertingFolder<T>(folder: string, read: () => T): T {
  const before = folderBeingConverted;
  folderBeingConverted = folder;
  try {
    return read();
  } finally {
    folderBeingConverted = before;
  }
}

/** The folder that the documents being read belong to. */
export function getDocumentFolder(): string | undefined {
  return folderBeingConverted ?? current('getProject')()?.getProjectFolderPath();
}
