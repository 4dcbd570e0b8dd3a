import { expect, test } from 'vitest';
import { TextBuffer } from './text-buffer';

const textOf = (value: number) => {
  const text = new TextBuffer();
  text.addNumber(value);
  return text.content.toString();
};

test.each([
  [0, '0'],
  [-0, '0'],
  [Number.NaN, ''],
  [Number.NEGATIVE_INFINITY, '-Infinity'],
  [1000, '1000'],
  [-0.001, '-0.001'],
  [1e-6, '0.000001'],
  [1e-7, '1e-7'],
  [999_999.94, '999999.94'],
  [16_777_216, '16777216'],
  [3e38, '3e+38'],
])('%s as text', (value, text) => {
  expect(textOf(Math.fround(value))).toBe(text);
});

test('every 32-bit number has the text of the fewest digits that mean it', () => {
  const shortest = (value: number) => {
    const digits = [7, 8, 9].find(count => Math.fround(Number(value.toPrecision(count))) === value);
    return String(Number(value.toPrecision(digits)));
  };
  const number = new Float32Array(1);
  const bits = new Uint32Array(number.buffer);
  const text = new TextBuffer();
  const wrong: number[] = [];
  // Steps through all exponents, and more closely through those of usual values.
  const ranges = [
    { from: 0, to: 0x7f80_0000, step: 104_729 },
    { from: 0x3580_0000, to: 0x4b80_0000, step: 7919 },
  ];
  for (const { from, to, step } of ranges) {
    for (let at = from; at < to; at += step) {
      bits[0] = at;
      const value = number[0] as number;
      text.clear();
      text.addNumber(value);
      if (text.content.toString('latin1') !== shortest(value)) wrong.push(value);
    }
  }
  expect(wrong).toEqual([]);
});
