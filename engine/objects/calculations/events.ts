import { kReadEvents } from 'engine/protocol/calculation-messages';
import { QelEnumHRESULTs } from 'engine/protocol/enums';
import type { Cb, TickPosition } from 'engine/protocol/types';
import { getConnection } from '../current-connection';
import type { Block, ChannelData } from '../dataset/block';
import { turns } from '../turns';

export interface EventAnswer {
  events: { position: TickPosition }[];
  blockChannelIsFilling: number;
  samplesInBlockChannel: number;
}

/** Events have no strengths of their own: all are marked as the strongest. */
const kFullStrength = 255;

/** Ticks of the events in a stretch of a block, both ends included, in the order of time. */
export function requestEvents(
  block: Block,
  data: ChannelData,
  start: number,
  end: number,
  callback: Cb<number[]>,
): void {
  const { samplesPerTick, sampleAtTickZero, local, piece } = data;
  const [left, right] = [Math.max(0, start), Math.min(block.tickAt(end), block.ticks)];
  const from = Math.ceil(left * samplesPerTick + sampleAtTickZero - 1e-6);
  const to = Math.floor(right * samplesPerTick + sampleAtTickZero + 1e-6) + 1;
  if (local || right < left) {
    turns.add(() => callback(null, []));
    return;
  }
  getConnection().request(kReadEvents, { piece, from, to }, (error, samples) => {
    if (!samples) callback(error);
    else
      callback(
        null,
        Array.from(samples, sample => (sample - sampleAtTickZero) / samplesPerTick),
      );
  });
}

export function toEventAnswer(blockIndex: number, data: ChannelData, ticks: readonly number[]): EventAnswer {
  return {
    events: ticks.map(offsetInBlock => ({ position: { blockIndex, offsetInBlock } })),
    blockChannelIsFilling: data.isFilling ? 0 : QelEnumHRESULTs.kSFalse,
    samplesInBlockChannel: data.samples,
  };
}

/** Where the lane shows a block. */
export interface RowPlace {
  startBlockPixel: number;
  pixelsPerTick: number;
  leftEdgePixel: number;
}

export function drawEvents(row: Uint8Array, ticks: readonly number[], place: RowPlace): void {
  for (const tick of ticks) {
    // Callers add half a pixel to the left edge, so halves go up.
    const column = Math.floor(place.startBlockPixel + tick * place.pixelsPerTick - place.leftEdgePixel + 0.5);
    if (column >= 0 && column < row.length) row[column] = kFullStrength;
  }
}
