import type { Expression } from '../calls/expression';

/** Inputs that say how high a waveform is; the others say when, how often or for how long. All inputs of other functions count. */
const kHeights: Record<string, (input: number) => boolean> = {
  Segment: input => input === 0,
  Ramp: input => input < 2,
  Train: input => input === 1 || input === 2 || input > 4,
  Sine: () => false,
  Triangle: () => false,
};

/** Values of the variables on which the height of a waveform depends. */
export function heightsOf({ nodes, result }: Expression): number[] {
  const heights: number[] = [];
  const counted = new Set([result]);
  for (let place = result; place >= 0; place--) {
    const node = nodes[place];
    if (!counted.has(place) || !node) continue;
    if ('variable' in node) heights.push(node.value);
    if (!('fn' in node)) continue;
    for (const [input, arg] of node.args.entries()) if (kHeights[node.fn]?.(input) ?? true) counted.add(arg);
  }
  return heights;
}
