/*
 * Maps the name of each function to the maker that turns its arguments and context into a kernel.
 * Makers wrapped in `anew` give kernels that begin again at fixed places; `MovingStatistic` stands
 * bare because it does so itself, for just some of its statistics.
 */
import { add, clip, divide, mathFunction, multiply, rectify, scale, subtract, toShort } from './arithmetic';
import { derivative, integral } from './change-over-time';
import { bandPass, highPass, lowPass, notchFilter } from './filters';
import { arithmetic } from './formula';
import { beginningAnew, type MakeKernel } from './kernel';
import { movingStatistic } from './moving-statistics';
import { smoothing, smoothSeconds } from './smoothing';
import { eventRate, shift } from './timing';

/**
 * Hands over a factory, not a kernel, since each new beginning needs fresh state. Without a
 * `memory`, nothing is run ahead of such a place.
 */
const anew =
  (make: MakeKernel): MakeKernel =>
  (values, context) =>
    beginningAnew(() => make(values, context));

/** The arithmetic behind each function whose result follows from the samples around it. */
export const kKernels: Readonly<Record<string, MakeKernel>> = {
  Add: add,
  Subtract: subtract,
  Multiply: multiply,
  Divide: divide,
  Arithmetic: arithmetic,
  Scale: scale,
  Rectify: rectify,
  Clip: clip,
  MathFunction: mathFunction,
  FToShort: toShort,
  SmoothSeconds: anew(smoothSeconds),
  Smoothing: anew(smoothing),
  LowPass: lowPass,
  HighPass: highPass,
  BandPass: bandPass,
  Notch: notchFilter,
  Derivative: anew(derivative),
  Integral: integral,
  MovingStatistic: movingStatistic,
  EventRate: eventRate,
  Shift: shift,
};
