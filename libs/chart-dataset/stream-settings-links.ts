/**
 * What the settings of a signal's input need of the libraries for recording, which stand above this one and give it here as
 * they load.
 */
import type { AnyUserAction } from 'libs/undohistory/user-action';
import type { Dataset } from './dataset';
import type { RecordingOfDataset } from './dataset-types';
import type { SignalDeviceSettings } from './signal-device-settings';

export interface UpdateSettingInputs {
  settingPath: string;
  newValue: unknown;
  signalOrDeviceDisplayName: string;
  newDisplay: string | undefined;
}

/** Shows and changes the settings of one input. */
export interface DeviceStreamSettings {
  readonly sys: object;
}

interface Links {
  makeStreamSettings(holder: SignalDeviceSettings, settings: object): DeviceStreamSettings;
  makeUpdateAction(recording: RecordingOfDataset, inputs: UpdateSettingInputs): AnyUserAction;
  /** For the history of a dialog in which settings are tried out. */
  makePreviewAction?(dataset: Dataset, inputs: UpdateSettingInputs): AnyUserAction;
}

let links: Links = {
  makeStreamSettings: (_holder, sys) => ({ sys }),
  makeUpdateAction: () => {
    throw new Error('Device settings cannot be changed before the recording libraries are loaded');
  },
};

export const getStreamSettingsLinks = (): Links => links;

/** The returned function restores what was there before. */
export function setStreamSettingsLinks(given: Links): () => void {
  const before = links;
  links = given;
  return () => {
    links = before;
  };
}
