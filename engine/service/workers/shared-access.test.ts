/*
 * Puts both sides of the shared memory into one thread. Each question is answered before `ask`
 * returns, so the reader finds its answer there and never has to sleep.
 */
import { noSamples } from 'engine/samples/moments';
import { expect, test } from 'vitest';
import { kSharedBytes, SharedAccess, SharedAnswers } from './shared-access';

/**
 * Below 2 to the power of 21, so that even a quarter added to a sample number is exact in a
 * Float32Array.
 */
const kSamples = 2_000_000;

test('what is read in order comes in few long stretches, and every sample is that of its place', () => {
  let factor = 1;
  const shared = new SharedArrayBuffer(kSharedBytes);
  const answers = new SharedAnswers(shared, {
    read: ({ place }, first, into) => {
      for (let i = 0; i < into.length; i++) into[i] = factor * (first + i + place / 4);
    },
    summary: noSamples,
    readMarks: () => {},
  });
  let questions = 0;
  const access = new SharedAccess(shared, request => {
    questions++;
    answers.answer(request);
  });
  const read = (place: number, first: number, count: number) => {
    const samples = new Float32Array(count);
    access.read({ store: 1, block: 0, place, first: 0 }, first, samples, kSamples);
    expect([samples[0], samples.at(-1)]).toEqual([first, first + count - 1].map(at => factor * (at + place / 4)));
    expect(samples.findIndex((value, i) => value !== factor * (first + i + place / 4))).toBe(-1);
  };

  for (let first = 0; first < kSamples; first += 50_000) read(0, first, 50_000);
  // Forty reads take eleven: two until the order is noticed, seven stretches of 262,144 ahead, and
  // two for the rest, which is too short to be fetched ahead.
  expect(questions).toBeLessThan(15);
  // Back, across borders, two signals in turn, and to the very end.
  for (const first of [0, 300_000, 600_000, 599_999, 1_250_000, kSamples - 300_000]) {
    read(0, first, 300_000);
    read(1, first, 10);
    read(1, first + 10, 10);
  }

  factor = 2;
  // The piece keeps its name while its values double, so stretches held from before must not be
  // used again.
  access.forget();
  read(0, kSamples - 300_000, 300_000);
});
