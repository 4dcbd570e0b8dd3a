/** Whether a waveform has the time for what it plays again and again: without a pause pulses become a constant voltage. */
import { localise } from 'libs/localisation/localise';
import type { ProtocolStage } from './protocol-stage';

/** How often something is played, its length, and the time from one to the next. */
type Repeated = [times: number, seconds: number, period: number];

/** By the names of the shipped waveforms and their inputs. */
const kRepeated: Record<string, (of: (input: string) => number) => Repeated[]> = {
  Pulse: of => [[of('commonRepeats'), of('pulseWidth'), 1 / of('frequency')]],
  IsolatedPulse: of => [[of('commonRepeats'), of('pulseWidth'), 1 / of('frequency')]],
  DoublePulse: of => [
    [2, of('pulseWidth'), of('interval')],
    [of('commonRepeats'), of('interval') + of('pulseWidth'), 1 / of('frequency')],
  ],
  PulseTrain: of => [
    [of('pulses'), of('pulseWidth'), 1 / of('frequency')],
    [of('commonRepeats'), (of('pulses') - 1) / of('frequency') + of('pulseWidth'), of('trainInterval')],
  ],
  BiphasicPulse: of => [[of('commonRepeats'), 2 * of('pulseWidth') + of('gap'), 1 / of('frequency')]],
};

export function describeMissingPause({
  selectedWaveformId,
  activeWaveformSettings: settings,
}: Pick<ProtocolStage, 'selectedWaveformId' | 'activeWaveformSettings'>): string | undefined {
  const repeated = kRepeated[selectedWaveformId]?.(input => settings?.get(input)?.calculationGraphValue ?? Number.NaN);
  const hasNoPause = repeated?.some(([times, seconds, period]) => times > 1 && seconds > period * (1 - 1e-9));
  if (!hasNoPause) return undefined;
  return localise(
    'stimulator.no-pause',
    'These pulses leave no pause: they take as long as their period or longer, and each is followed by the next one at once.',
  );
}
