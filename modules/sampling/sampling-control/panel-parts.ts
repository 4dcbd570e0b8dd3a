/** What the sampling control window shows of devices and widgets. Their modules supply it when they load. */
import type { ProjectRecording } from 'libs/varn-project/recording-interfaces';
import type { ComponentType } from 'react';
import type { SamplingControlPanelModel } from './sampling-control-panel';

interface SettingsProps {
  model: SamplingControlPanelModel;
  isOpen: boolean;
  setIsOpen: (isOpen: boolean) => void;
}

export interface SamplingControlPanelParts {
  /** Hides and shows widgets. */
  SettingsButton: ComponentType<SettingsProps>;
  /** Stands in place of the widgets when all are hidden. */
  NoWidgets: ComponentType<Pick<SettingsProps, 'setIsOpen'>>;
  /** Starts and stops. */
  SamplingButton: ComponentType<{ recording: ProjectRecording }>;
}

const parts: Partial<SamplingControlPanelParts> = {};

export const getPanelParts = (): Partial<SamplingControlPanelParts> => parts;

export function supplyPanelParts(supplied: Partial<SamplingControlPanelParts>): void {
  Object.assign(parts, supplied);
}
