/** Whether a waveform has the time for what it plays again and again: without a pause pulses become a constant voltage. */
import { localise } from 'libs/localisation/localise';
import type { ProtocolStage } from './protocol-stage';

/** How often something is played, its length, the time from one to the next, and the input that sets this, if it is no period. */
type Repeated = [times: number, seconds: number, period: number, interval?: string];

/** By the names of the shipped waveforms and their inputs. */
const kRepeated: Record<string, (of: (input: string) => number) => Repeated[]> = {
  Pulse: of => [[of('commonRepeats'), of('pulseWidth'), 1 / of('frequency')]],
  IsolatedPulse: of => [[of('commonRepeats'), of('pulseWidth'), 1 / of('frequency')]],
  DoublePulse: of => [
    [2, of('pulseWidth'), of('interval'), 'interval'],
    [of('commonRepeats'), of('interval') + of('pulseWidth'), 1 / of('frequency')],
  ],
  PulseTrain: of => [
    [of('pulses'), of('pulseWidth'), 1 / of('frequency')],
    [
      of('commonRepeats'),
      (of('pulses') - 1) / of('frequency') + of('pulseWidth'),
      of('trainInterval'),
      'trainInterval',
    ],
  ],
  BiphasicPulse: of => [[of('commonRepeats'), 2 * of('pulseWidth') + of('gap'), 1 / of('frequency')]],
};

export function describeMissingPause({
  selectedWaveformId,
  activeWaveformSettings: settings,
}: Pick<ProtocolStage, 'selectedWaveformId' | 'activeWaveformSettings'>): string | undefined {
  const repeated = kRepeated[selectedWaveformId]?.(input => settings?.get(input)?.calculationGraphValue ?? Number.NaN);
  const without = repeated?.find(([times, seconds, period]) => times > 1 && seconds > period * (1 - 1e-9));
  if (!without) return undefined;
  const [, , , interval] = without;
  if (interval) {
    return localise(
      'stimulator.no-pause-in-interval',
      'These pulses leave no pause: they take as long as "${0}" or longer, and each is followed by the next one at once.',
      settings?.get(interval)?.description ?? interval,
    );
  }
  return localise(
    'stimulator.no-pause',
    'These pulses leave no pause: they take as long as their period or longer, and each is followed by the next one at once.',
  );
}
