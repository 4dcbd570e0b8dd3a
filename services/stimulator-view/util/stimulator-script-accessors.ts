/** The stimulus waveforms that plug-ins have brought into the window. */
import type { UnitPrefix } from 'engine/protocol/enums';
import type { OutputCapabilities } from 'engine/protocol/types';
import type { JsCalculation } from 'libs/signal-calculation-functions/calculation-function';
import type { FunctionInput } from 'libs/signal-calculation-functions/calculation-function-types';
import { type Feature, getFeaturesStore } from 'libs/varn-features/features-store-access';
import { type LoadedFeature, type PluginFeature, VarnPluginFeature } from 'libs/varn-plugins/plugin';
import { isBuiltIn } from 'libs/varn-plugins/plugin-storage';
import type { PluginDescriptor } from 'libs/varn-plugins/plugins-util';
import { z } from 'zod';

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
  readonly inputs: readonly ScriptInput[];
  /** Given what one output can do. */
  supportsCapabilities?(output: OutputCapabilities): Support;
}

/** What a plug-in has handed over stands in its feature. */
type WaveformFeature = Feature & { readonly feature: ScriptWaveform };

const textMember = z.string().nullish();
const waveformSchema = z.object({
  inputs: z.array(
    z.object({
      name: z.string().min(1),
      description: textMember,
      unit: textMember,
      range: z.object({}).nullish(),
      properties: z.array(z.string()).nullish(),
    }),
  ),
  apply: z.function(),
  supportsCapabilities: z.function().nullish(),
});

/** One that the stimulator could not read would take its whole view, with the waveforms of all other plug-ins. */
export function makeWaveformFeature(plugin: PluginDescriptor, waveform: ScriptWaveform & PluginFeature): LoadedFeature {
  const feature = new VarnPluginFeature(plugin, waveform);
  const { error } = waveformSchema.safeParse(waveform);
  if (error) throw new Error(`Stimulator waveform '${waveform.name}': ${z.prettifyError(error)}`);
  return feature;
}

export const displayNameOf = ({ displayName, name }: ScriptWaveform): string => displayName ?? name;

export const getAllScriptWaveforms = (): ScriptWaveform[] =>
  (getFeaturesStore().allOfType(kStimulatorWaveformType) as WaveformFeature[]).map(({ feature }) => feature);

export const isShipped = ({ name }: ScriptWaveform): boolean => {
  const plugin = getFeaturesStore().get(name, kStimulatorWaveformType)?.descriptor.pluginDescriptor;
  return plugin !== undefined && isBuiltIn(plugin as PluginDescriptor);
};

export const getScriptWaveform = (waveformId: string): ScriptWaveform | undefined =>
  (getFeaturesStore().get(waveformId, kStimulatorWaveformType) as WaveformFeature | undefined)?.feature;
