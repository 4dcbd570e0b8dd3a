/**
 * What the program that draws events reads: one texture of single bytes, addressed like an array. The channel section says for
 * each row of the canvas to which lane it belongs; the data section has a row of bytes for each lane, one for each column.
 */

/** At the top of each lane, with a ring for each event. */
export const kEventHeaderHeight = 10;
export const kEventTextureWidth = 1024;
export const kEventTextureChannelSection = 3;
export const kEventTextureDataSection = 1021;
export const kEventTextureDataOffset = kEventTextureWidth * kEventTextureChannelSection;
/** A power of two, and no more than small graphics cards hold. */
export const kEventTextureHeight = kEventTextureChannelSection + kEventTextureDataSection;
/** A row outside the data of every lane. */
export const headerFlag = 255;

export interface EventsLanePlace {
  readonly topPixel: number;
  readonly height?: number | undefined;
}

/** Lanes for whose events there is no room show none: there are more than the flag leaves numbers for, or they are too wide. */
export function fillChannelSection(bytes: Uint8Array, lanes: readonly EventsLanePlace[], stride: number): void {
  const rows = bytes.subarray(0, kEventTextureDataOffset).fill(headerFlag);
  const room = Math.floor((kEventTextureWidth * kEventTextureDataSection) / Math.max(stride, 1));
  lanes.slice(0, Math.min(headerFlag, room)).forEach(({ topPixel, height = 0 }, index) => {
    const first = Math.trunc(topPixel + kEventHeaderHeight);
    const end = Math.trunc(topPixel + Math.round(height));
    if (first >= 0 && end > first) rows.fill(index, first, end);
  });
}
