import type { kReadItems } from 'engine/protocol/sample-messages';
import type { Cb } from 'engine/protocol/types';
import { expect, test, vi } from 'vitest';
import { ItemReader } from './item-reader';

type Question = ReturnType<typeof kReadItems.schema.parse>;
type Answer = NonNullable<typeof kReadItems.answer>;

const asked: { question: Question; callback: Cb<Answer> }[] = [];
vi.mock('../current-connection', () => ({
  getConnection: () => ({
    request: (_message: unknown, question: Question, callback: Cb<Answer>) => void asked.push({ question, callback }),
  }),
}));

const read = (reader: ItemReader, place: number, count: number, isLive = false, done = vi.fn()) => {
  reader.read({ piece: { store: 1, block: 0, place, first: 0 }, level: 1, first: 0, count }, isLive, done);
  return done;
};
const placesAsked = () => asked.map(({ question }) => question.reads.map(({ piece }) => piece.place));

test('one question at a time holds all that was asked for, and of too much the latest first', async () => {
  const reader = new ItemReader();
  const [first, second] = [read(reader, 0, 2), read(reader, 1, 3)];
  await Promise.resolve();
  for (const place of [2, 3, 4]) read(reader, place, 600_000);
  await Promise.resolve();
  expect(placesAsked()).toEqual([[0, 1]]);

  const items = Float32Array.of(1, 2, 3);
  asked[0]?.callback(null, { items, counts: [2, 1], hitDiscarded: [false, true] });
  expect(first.mock.calls).toEqual([[null, Float32Array.of(1, 2), false]]);
  expect(second.mock.calls).toEqual([[null, Float32Array.of(3), true]]);
  expect(placesAsked().slice(1)).toEqual([[3, 4]]);
  asked[1]?.callback(null, { items: new Float32Array(0), counts: [0, 0], hitDiscarded: [false, false] });
  expect(placesAsked().slice(2)).toEqual([[2]]);
  read(reader, 5, 1, true);
  await Promise.resolve();
  expect(placesAsked().slice(3), 'who follows a recording waits for nobody who looks back').toEqual([[5]]);
});
