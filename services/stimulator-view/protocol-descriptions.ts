/** A protocol in words: for the annotations of its stimuli, and where its outputs cannot play it. */
import { kDefaultStimAnnotationColor, UnitPrefix } from 'engine/protocol/enums';
import { kInfiniteRepeats, kStimulatorViewTitle } from 'libs/localisation/common-text-constants';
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

/** Why a silent waveform is played in its place. */
export function describeMissingWaveform(
  { selectedWaveformId: id, changeOfInputs }: ProtocolStage,
  name: string,
): string {
  if (!changeOfInputs) {
    const text = 'The waveform "${0}" of "${1}" is not installed: its outputs stay at 0.';
    return localise('protocol.waveform-missing', text, id, name);
  }
  const text =
    'The waveform "${0}" of "${1}" has changed: ${2}. Its outputs stay at 0 until you have checked it, and typed one of its values again or chosen the waveform anew.';
  return localise('protocol.waveform-changed', text, id, name, changeOfInputs);
}

export interface SilentOutput {
  /** From 1, as it is shown. */
  number: number;
  /** In words. */
  why: string;
  /** Its device is there: nothing else tells of it. */
  waitsForUser: boolean;
}

/** Outputs that give nothing, whatever the waveform. Those whose device is still looked for are none of them. */
export const findSilentOutputs = ({ name, allOutputProxies }: StimulatorProtocol): SilentOutput[] =>
  allOutputProxies.flatMap(output => {
    const { isActive, isInNextRecording, reconnectionStatus, outputIndex } = output;
    if (isInNextRecording || reconnectionStatus.status === 'Waiting to reconnect') return [];
    const number = outputIndex + 1;
    if (reconnectionStatus.status === 'User confirmation required') {
      const text =
        'Output ${0} of "${1}" gives no stimulus: ${2} Open the outputs of the protocol in the ${3} to reconnect it.';
      const reason = reconnectionStatus.warningMessages.join(' ');
      const why = localise('stimulator-alerts.unconfirmed', text, number, name, reason, kStimulatorViewTitle);
      return { number, why, waitsForUser: true };
    }
    const reason = isActive
      ? localise('stimulator-alerts.inputs-off', 'All inputs of its device are off. Switch on at least one.')
      : reconnectionStatus.status === 'Connected'
        ? localise('stimulator-alerts.switched-off', 'Its device is switched off.')
        : reconnectionStatus.errorMessage;
    const text = 'Output ${0} of "${1}" gives no stimulus: ${2}';
    const why = localise('stimulator-alerts.not-connected', text, number, name, reason);
    return { number, why, waitsForUser: false };
  });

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
