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
