/**
 * The calculation functions. To add one:
 *
 * - describe it in `signal-functions.ts`; the library of the calculation builder shows it from then on
 * - give its arithmetic in `../signals/kernels.ts`
 * - say in `../calls/describe-result.ts` which unit its results have
 *
 * The short menu of a signal has a list of its own, `services/simple-signal-calculations/simple-calculation-table.ts`.
 */
import type { FunctionDescriptor } from './descriptor';
import { kSignalFunctions } from './signal-functions';
import { kStimulusFunctions } from './stimulus-functions';
import { kSystemFunctions } from './system-functions';

/** Every calculation function, by the name under which scripts call it. */
export const kCatalogue: ReadonlyMap<string, FunctionDescriptor> = new Map(
  [...kSignalFunctions, ...kSystemFunctions, ...kStimulusFunctions].map(descriptor => [descriptor.name, descriptor]),
);

export function describeFunction(name: string): FunctionDescriptor {
  const descriptor = kCatalogue.get(name);
  if (!descriptor) throw new Error(`There is no calculation function "${name}".`);
  return descriptor;
}
