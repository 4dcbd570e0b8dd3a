/** What a dataset tells through the window's event map. */
export enum DatasetCAFEventIds {
  kRegionPositionPreChange = 'RegionPositionPreChange',
  kRegionPositionPostChange = 'RegionPositionPostChange',
  kRegionAdded = 'RegionAdded',
  kRegionDeleted = 'RegionDeleted',
  kRegionGeneratorPreChange = 'RegionGeneratorPreChange',
  kSignalSubjectPreChange = 'SignalSubjectPreChange',
  kAnnotationRename = 'AnnotationRename',
}

/** The data of "SignalSubjectPreChange", which observers obtain through the interface cast by this id. */
export interface ISignalSubjectChangeInfo {
  readonly oldName: string | undefined;
  readonly newName: string;
  readonly dataset: object;
}
export const ISignalSubjectChangeInfo = { iid: '4dec6e11-5896-4653-903c-3f3569e1943b' } as const;
