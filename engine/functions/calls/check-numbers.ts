import { SpecialSegmentLengths } from 'engine/protocol/enums';
import type { FunctionDescriptor } from '../catalogue/descriptor';
import { argumentErrors } from './errors';
import { type ExpressionNode, numberOf, type Term, writtenNumberOf } from './expression';

/** Longest segment of a train in seconds. */
const kLongestSegment = 1e9;
/** So many repeats of a train, or more, are without end. */
export const kEndlessRepeats = 1e9;
const kFirstSegmentInput = 5;

/** Throws when a number in the argument is outside the input's range. */
export function checkRange({ name, range }: FunctionDescriptor['inputs'][number], arg: Term | ExpressionNode): void {
  const value = numberOf(arg);
  if (value === undefined || !range) return;
  if (value < range.rangeMin || value > range.rangeMax) {
    throw argumentErrors.between(name, range.rangeMin, range.rangeMax);
  }
}

/** Throws when the numbers of a call do not fit together, or are not what this function takes. */
export function checkTogether({ name, inputs }: FunctionDescriptor, args: readonly (Term | ExpressionNode)[]): void {
  if (name === 'Clip' || name === 'BandPass') {
    const [low, high] = [numberOf(args[1]), numberOf(args[2])];
    if (low !== undefined && high !== undefined && !(low < high)) {
      throw argumentErrors.order(inputs[1].name, inputs[2].name);
    }
  }
  if (name === 'Segment') {
    const duration = numberOf(args[1]) ?? 0;
    const isSpecial = (writtenNumberOf(args[1]) ?? 0) in SpecialSegmentLengths;
    if (!isSpecial && !(duration >= 0 && duration <= kLongestSegment)) {
      throw argumentErrors.between(inputs[1].name, 0, kLongestSegment);
    }
  }
  if (name === 'Train') {
    if ((numberOf(args[0]) ?? 0) < 0 && writtenNumberOf(args[0]) === undefined) {
      throw argumentErrors.repeats(inputs[0].name, kEndlessRepeats);
    }
    const loopStart = numberOf(args[4]) ?? 0;
    const segments = args.slice(kFirstSegmentInput).filter(arg => !('value' in arg)).length;
    if (segments === 0) throw argumentErrors.signal(inputs[kFirstSegmentInput].name);
    if (!(loopStart >= 0 && loopStart < segments)) throw argumentErrors.between(inputs[4].name, 0, segments - 1);
  }
}
