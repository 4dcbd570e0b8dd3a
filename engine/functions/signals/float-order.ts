/** For the bits of a 32-bit float a whole number; these are in the order of the values. */
export function rankOfBits(bits: number): number {
  return (bits & 0x80000000 ? ~bits : bits | 0x80000000) >>> 0;
}

export function bitsOfRank(rank: number): number {
  return (rank & 0x80000000 ? rank & 0x7fffffff : ~rank) >>> 0;
}
