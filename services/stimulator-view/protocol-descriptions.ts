/** A protocol in words: for the annotations of its stimuli, and where its outputs cannot play it. */
import { kDefaultStimAnnotationColor, UnitPrefix } from 'engine/protocol/enums';
import { kInfiniteRepeats } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { kMetadataCategoryStimulator } from 'libs/persistence/metadata-key-cache';
import type { PhysicalOutputDescriptor } from 'libs/zorbel-sys/zorbel-types';
import type { ProtocolStage } from './protocol-stage';
import type { StimulatorProtocol } from './stimulator-protocol';
import { kRepeatInfiniteValue } from './util/stimulator-types-and-utilities';
import type { WaveformParameter } from './waveform-parameter';

/** What the engine writes into annotations. */
export function describeStimulus({ name, activeStage, waveformCalculationFunction }: StimulatorProtocol): object {
  const entries: Record<string, object> = {
    'Protocol name': { prefixedValue: name },
    'Protocol stage': { prefixedValue: activeStage.name },
    Waveform: { prefixedValue: waveformCalculationFunction.waveformName },
  };
  for (const parameter of activeStage.activeWaveformSettings?.values() ?? []) {
    const { description, controlledByCode } = parameter;
    if (description && !controlledByCode) entries[description] = describeValue(parameter);
  }
  const metadata = { [kMetadataCategoryStimulator]: entries };
  return { properties: { metadata, colorIndex: kDefaultStimAnnotationColor, source: 'stimulator' } };
}

function describeValue(parameter: WaveformParameter): object {
  const { name, displayValue, displayUnprefixedUnit: units, unitPrefix, usePeriod } = parameter;
  if (name === 'commonRepeats' && displayValue === kRepeatInfiniteValue) return { prefixedValue: kInfiniteRepeats };
  return { prefixedValue: String(displayValue), units, prefix: usePeriod ? UnitPrefix.kMilli : unitPrefix };
}

/** Nothing when every stage can be played on all outputs. */
export function describeUnplayableStages(
  stages: readonly ProtocolStage[],
  outputs: readonly PhysicalOutputDescriptor[],
): string | undefined {
  const names = stages
    .filter(({ supportsCapabilities }) => outputs.some(output => !supportsCapabilities(output).supported))
    .map(({ name }) => `"${name}"`);
  const last = names.at(-1);
  if (!last) return undefined;
  const which =
    names.length === 1
      ? localise('protocol.incomplete-stages.singleStageList', 'The ${0} stage', last)
      : localise(
          'protocol.incomplete-stages.multipleStageList',
          'The ${0} and ${1} stages',
          names.slice(0, -1).join(', '),
          last,
        );
  return localise(
    'protocol.incompatible-stages.message',
    '${0} cannot be used with the hardware outputs selected in this protocol.',
    which,
  );
}
