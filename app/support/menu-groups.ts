/**
 * One order for the menus that services written apart from each other fill together: lower numbers come first. A separator
 * has a priority too, and opens the group that begins with it.
 */
export const kMenuGroupPriorities = {
  kGroupFile: 5,
  kGroupEdit: 10,
  kGroupCommands: 15,
  kGroupSetup: 20,
  kGroupView: 25,
  kGroupHelp: 30,
  kGroupFeatures: Number.MAX_SAFE_INTEGER,
  kGroupForDevelopers: Number.POSITIVE_INFINITY,
} as const;

export const kFileMenuPriorities = {
  kNewProject: 1,
  kRecentProject: 2,
  kCloseProject: 3,
  kClonedSettingsRecording: 5,
  kDefaultSettingsRecording: 6,
  kRecordingSettingsGroup: 10,
  kOpenRecordingSettings: 11,
  kSaveRecordingSettings: 12,
  kImportExportGroup: 15,
  kImport: 16,
  kExport: 17,
} as const;

export const kSetupMenuPriorities = {
  kRecordingDevices: 1,
  kRecordingSampling: 2,
  kStimulatorView: 4,
  kRecordingSchedules: 5,
  kPresetAnnotations: 20,
} as const;

export const kImportMenuPriorities = {
  kImportProject: 1,
  kImportData: 2,
  kImportCalculation: 3,
} as const;

export const kExportMenuPriorities = {
  kExportProject: 1,
  kExportData: 2,
  kExportSelection: 3,
  kExportAllRegions: 4,
  kImportCalculation: 5,
  kExportTable: 6,
} as const;

/** The menu builder knows these two menus by their labels. */
export const kForDevelopersLabel = 'For &Developers';
export const kFeaturesLabel = 'Features';
