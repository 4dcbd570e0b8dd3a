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

/** As the engine takes it. */
export interface StimulusMetadata {
  properties: Record<string, unknown>;
}

type Played = Pick<StimulatorProtocol, 'waveformCalculationFunction'>;

/** Not what the user has typed when that is out of range. */
function playedValue({ waveformCalculationFunction }: Played, parameter: WaveformParameter): number {
  const played = waveformCalculationFunction.getValue(parameter.name);
  return typeof played === 'number' ? parameter.convertRawToDisplay(played) : parameter.displayValue;
}

/** What is played in place of values that the outputs cannot play. */
export const describeReplacedValues = (protocol: StimulatorProtocol): string =>
  [...(protocol.activeStage.activeWaveformSettings?.values() ?? [])]
    .filter(({ error }) => error)
    .map(one => [one.description ?? one.name, playedValue(protocol, one), one.displayPrefixedUnit].join(' ').trim())
    .join(', ');

/** What the engine writes into annotations. */
export function describeStimulus(protocol: StimulatorProtocol): StimulusMetadata {
  const { name, activeStage, waveformCalculationFunction } = protocol;
  const entries: Record<string, object> = {
    'Protocol name': { prefixedValue: name },
    'Protocol stage': { prefixedValue: activeStage.name },
    Waveform: { prefixedValue: waveformCalculationFunction.waveformName },
  };
  for (const parameter of activeStage.activeWaveformSettings?.values() ?? []) {
    const { description, controlledByCode } = parameter;
    if (description && !controlledByCode)
      entries[description] = describeValue(parameter, playedValue(protocol, parameter));
  }
  const metadata = { [kMetadataCategoryStimulator]: entries };
  return { properties: { metadata, colorIndex: kDefaultStimAnnotationColor, source: 'stimulator' } };
}

function describeValue(parameter: WaveformParameter, value: number): object {
  const { name, displayUnprefixedUnit: units, unitPrefix, usePeriod } = parameter;
  if (name === 'commonRepeats' && value === kRepeatInfiniteValue) return { prefixedValue: kInfiniteRepeats };
  return { prefixedValue: String(value), units, prefix: usePeriod ? UnitPrefix.kMilli : unitPrefix };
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
