/** What identifies the sampling control window and its widgets. */
import type { IdOf } from 'libs/utility/id-of';
import type { SamplingControlModel } from './sampling-control-model';

/** Stored with the places of windows: never change it. */
export const samplingControlWindowId = 'efa39b68-6a71-46e8-8616-6f0aedcd8a8d';
/** Stored with projects: never change it. */
export const kSamplingControlTypeId = 'Sampling Control' as IdOf<SamplingControlModel>;

export const kSamplingControlDescription = 'Toggle sampling control window';
/** In pixels. */
export const kWidgetPadding = 10;

export const kStimulatorWidgetName = 'Stimulator Control';
/** The element id of the widget's title bar. */
export const kStimulatorControlAriaTitle = 'Stimulator control title';
