import { expect, test } from 'vitest';
import { decodeFrame, encodeFrame } from './frames';

test.each([0, 1, 8, 12])('numbers arrive whole from a road whose bytes begin at %d', start => {
  const body = { ranges: new Float64Array([0.1, -2e9]), samples: new Float32Array([1.5]), name: 'ECG' };
  const frame = encodeFrame({ kind: 'post', name: 'ask ranges', body });
  const road = Buffer.alloc(start + frame.length);
  road.set(frame, start);
  expect(decodeFrame(road.subarray(start))).toEqual({ kind: 'post', name: 'ask ranges', body });
});

test('texts and names that look like marks of the frame arrive as they are', () => {
  const text = 'a"\u0001f0:5';
  const body = { [text]: text, '\u0001a0': '\u0001a0', bytes: new Uint8Array([7]), gap: Number.NaN };
  expect(decodeFrame(encodeFrame({ kind: 'post', name: 'mark', body }))).toEqual({ kind: 'post', name: 'mark', body });
});
