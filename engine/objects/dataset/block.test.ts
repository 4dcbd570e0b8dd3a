/*
 * Checks positions in a block whose tick numbers pass 2 ** 31, where 32-bit integers would wrap.
 * One test clamps single offsets and turns them into seconds, the other looks up annotations by
 * range while a deletion and its undo move the start of the block.
 */
import { SysTimeMode, TTickIndexConsts } from 'engine/protocol/enums';
import type { RecordedBlock } from 'engine/protocol/records';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { expect, test } from 'vitest';
import { Annotations } from './annotations';
import { Block, type BlockSource } from './block';
import { BlockList } from './block-list';
import { toSeconds } from './time';

/** A month at 1 kHz. */
const kTicks = 2_592_000_000;
const source = {
  store: 1,
  recorded: partialImpl<RecordedBlock>({
    ticks: kTicks,
    isFilling: false,
    secsPerTick: 0.001,
    channels: [],
    number: 1,
  }),
  newest: undefined,
} satisfies BlockSource;

test.each([
  ['the end', TTickIndexConsts.kRecordEndOffset, kTicks],
  ['a tick behind the number that stands for the end', 2 ** 31, 2 ** 31],
  ['a tick behind the block', 3e9, kTicks],
  ['a tick before the block', -1, 0],
])('in a block of a month %s is found', (_, offset, tick) => {
  const block = new Block(source, 0, undefined, new Map());
  expect(block.tickWithin(offset)).toBe(tick);
  // Offsets outside the block are clamped above, but no time is checked for them.
  if (offset <= kTicks && offset >= 0)
    expect(toSeconds(block, block, offset, SysTimeMode.kFromStartOfBlock)).toBe(tick / 1000);
});

test('comments of a long block are found between two positions, wherever they were added', () => {
  const blocks = new BlockList();
  blocks.add(source, new Map());
  const annotations = new Annotations(blocks);
  const add = (id: number, offsetInBlock: number) =>
    annotations.set({
      id,
      blockIndex: 0,
      offsetInBlock,
      channelId: 'ALL',
      name: '',
      flags: 0,
      properties: { tags: [], colorIndex: 0 },
    });
  // Added out of order, so that the expected 4, 6, 2 proves sorting by position and not by id or
  // by time of adding.
  for (const [id, offset] of [
    [2, 2.5e9],
    [4, 10],
    [6, 2.2e9],
  ] as const) {
    add(id, offset);
  }
  const found = (from: number, to: number) =>
    annotations.inRange(0, from, 0, to).map(({ anchored }) => anchored.record.id);
  expect(found(0, TTickIndexConsts.kRecordEndOffset)).toEqual([4, 6, 2]);
  // The right end counts: 6 lies exactly on it, while 4 at tick 10 is just before the left one.
  expect(found(11, 2.2e9)).toEqual([6]);
  add(8, 20);
  // Ticks 0 to 14 go, and 4 with them. The block now begins at recorded tick 15, so 8 at tick 20
  // is found at offset 5.
  blocks.delete('d', { block: 0, tick: 0 }, { block: 0, tick: 15 });
  expect(found(0, 5)).toEqual([8]);
  blocks.undo('d');
  expect(found(0, 20)).toEqual([4, 8]);
});
