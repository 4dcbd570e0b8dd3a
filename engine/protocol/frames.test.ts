import { expect, test } from 'vitest';
import { decodeFrame, encodeFrame } from './frames';

test.each([0, 1, 8, 12])('numbers arrive whole from a road whose bytes begin at %d', start => {
  const body = { ranges: new Float64Array([0.1, -2e9]), samples: new Float32Array([1.5]), name: 'ECG' };
  const frame = encodeFrame({ kind: 'post', order: 1, name: 'ask ranges', body });
  const road = Buffer.alloc(start + frame.length);
  road.set(frame, start);
  expect(decodeFrame(road.subarray(start))).toEqual({ kind: 'post', order: 1, name: 'ask ranges', body });
});
