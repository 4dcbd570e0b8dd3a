/** Calculations shown in channels. The service that keeps them extends every list of channels. */
import { isExtensible } from 'libs/service-api/api-base';
import { kChannelSignalCalculationsExtension } from 'libs/varn-channels-api/built-in-extensions';
import { requireInterface } from 'libs/varn-interfaces/query-interface';
import type { AppliedCalculations } from './applied-calculation-interfaces';

/**
 * Tests for a single method and takes the rest of the interface on trust. Null and undefined give
 * false through the optional chaining.
 */
const isAppliedCalculations = (object: unknown): object is AppliedCalculations =>
  typeof (object as Partial<AppliedCalculations> | null | undefined)?.uaApplySignalCalculation === 'function';

/**
 * Looks the extension up anew on each call and keeps nothing. A missing extension and one of the
 * wrong shape end in the same error, so callers never get undefined.
 */
export function appliedCalculations(channels: object): AppliedCalculations {
  const extensible = requireInterface(channels, isExtensible);
  const extension = extensible.hasExtension(kChannelSignalCalculationsExtension)
    ? extensible.accessExtension(kChannelSignalCalculationsExtension)
    : undefined;
  if (isAppliedCalculations(extension)) return extension;
  throw new Error(`Missing expected built in extension: '${kChannelSignalCalculationsExtension}'`);
}
