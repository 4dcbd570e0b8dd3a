import { expect, test } from 'vitest';
import { presetForSignal } from './preset-for-signal';

test.each([
  ['Heart - ECG', 'ECG, EKG 2, ECG lead II, Lead aVF (ECG), ecg_raw'],
  ['Heart - Pulse', 'Pulse, Finger pulse, PPG, Pleth'],
  ['Heart - Arterial pressure', 'BP, ABP, Blood pressure, Arterial blood pressure'],
  ['Breathing - Respiration', 'Respiration, Respiratory belt, Breathing 1'],
  [
    undefined,
    'Pressure, Chest, Precordial, Flow ECG, ECG rate, ECG-derived respiration, Mouse ECG, Stimulus pulse, Pulse oximeter, ' +
      'Respiratory plethysmograph, Respiratory EMG, Arterial pH, Venous blood pressure, Breath CO2, Impulse, Lead II, 1',
  ],
])('%s suits %s', (preset, names) => {
  for (const name of names.split(', ')) expect([name, presetForSignal(name)]).toEqual([name, preset]);
});
