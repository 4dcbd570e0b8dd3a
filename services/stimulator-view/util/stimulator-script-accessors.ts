/** The stimulus waveforms that plug-ins have brought into the window. */
import type { UnitPrefix } from 'engine/protocol/enums';
import type { OutputCapabilities } from 'engine/protocol/types';
import type { JsCalculation } from 'libs/signal-calculation-functions/calculation-function';
import type { FunctionInput } from 'libs/signal-calculation-functions/calculation-function-types';
import { type Feature, getFeaturesStore } from 'libs/varn-features/features-store-access';

export const kStimulatorWaveformType = 'Stimulator Waveform';
/** Stored: what a new stage plays. */
export const kWaveformIdForNonIsolatedPulse = 'Pulse';

/** Without prefix: ranges and defaults are in volts, amperes, seconds and hertz. */
export interface ScriptInput extends FunctionInput {
  unit?: string;
  unitPrefix?: UnitPrefix;
  /** Tie the input to what outputs can do, to their scaling, or to values that a protocol decides. */
  properties?: readonly string[];
}

export interface Support {
  supported: boolean;
}

export interface ScriptWaveform extends Omit<JsCalculation, 'inputs' | 'supportsCapabilities'> {
  readonly displayName: string;
  readonly inputs: readonly ScriptInput[];
  /** Given what one output can do. */
  supportsCapabilities?(output: OutputCapabilities): Support;
}

/** What a plug-in has handed over stands in its feature. */
type WaveformFeature = Feature & { readonly feature: ScriptWaveform };

export const getAllScriptWaveforms = (): ScriptWaveform[] =>
  (getFeaturesStore().allOfType(kStimulatorWaveformType) as WaveformFeature[]).map(({ feature }) => feature);

export const getScriptWaveform = (waveformId: string): ScriptWaveform | undefined =>
  (getFeaturesStore().get(waveformId, kStimulatorWaveformType) as WaveformFeature | undefined)?.feature;
