import { expect, it } from 'vitest';
import { withPresentHeights } from './former-texts';

const write = (preset: string, height: string, input = '') => `class A {
   constructor() {
      this.name = 'A';
      this.inputs = [
         { name: 'Source', type: 'source' },
         { name: 'Smallest', type: 'number', default: ${input || 3} },
      ];
   }
   apply(params, Calculations) {
      const _Source = params[0];
      const _Smallest = params[1];
      const Source = _Source;
      const Measurement = 'Rate';
      const Preset = '${preset}';
      const Detection_value = ${height};
      const Factor = 3;
      const CyclicMeasurement = Calculations.CyclicMeasurement(Source, Measurement, Preset, Detection_value);
      const Scale = Calculations.Scale(CyclicMeasurement, Factor);
      return {
         Output: Scale['Result']
      };
   }
}
new A;`;

it.each([
  ['an initial value', write('Heart - ECG', '3'), write('Heart - ECG', '1.3')],
  ['one in proportion', write('Heart - Pulse', '3'), write('Heart - Pulse', '2.8')],
  ['one that is an input', write('Heart - ECG', '_Smallest', '6'), write('Heart - ECG', '_Smallest', '2.6')],
  ['no height', write('Heart - ECG', "'auto'"), undefined],
  ['another preset', write('Breathing - Respiration', '3'), undefined],
  ['what is no calculation', 'x = Calculations.CyclicMeasurement(a, b, 3', undefined],
])('a former text has the peak heights of today: %s', (_, former, present = former) => {
  expect(withPresentHeights(former)).toBe(present);
});
