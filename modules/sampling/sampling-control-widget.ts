import { register } from 'libs/factory';
import type { ComponentType } from 'react';

/** One part of the sampling control window. The main window lists them; the child window draws its own of the same name. */
export interface SamplingControlWidgetPlugin {
  /** Under which the user hides and shows it. */
  readonly name: string;
  /** Lower first. */
  readonly priority: number;
  readonly component: ComponentType;
}

export const ISamplingControlWidget = register<SamplingControlWidgetPlugin>('ISamplingControlWidget');
