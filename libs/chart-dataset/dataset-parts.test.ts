/*
 * Checks that reading an undefined record hands back the very object that the registered maker
 * creates, for the calculations, the regions and the delta start.
 */
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { expect, test } from 'vitest';
import {
  type DatasetRegions,
  type DeltaStart,
  readCalculations,
  readDeltaStart,
  readRegions,
  type SignalCalculations,
  setDatasetParts,
} from './dataset-parts';

test('a part that an older record lacks is made anew', () => {
  // Throws so that a reader which passes the missing record on to its maker fails the test instead
  // of getting some part back.
  const read = () => {
    throw new Error('Nothing to read');
  };
  const signalCalculations = partialImpl<SignalCalculations>({});
  const regions = partialImpl<DatasetRegions>({});
  const deltaStart = partialImpl<DeltaStart>({});
  const restore = setDatasetParts({
    signalCalculations: { create: () => signalCalculations, read },
    regions: { create: () => regions, read },
    deltaStart: { create: () => deltaStart, read },
  });
  const deserialize = createDeserialize(new PersistenceContextImpl());
  expect(readCalculations(undefined, deserialize)).toBe(signalCalculations);
  expect(readRegions(undefined, deserialize)).toBe(regions);
  expect(readDeltaStart(undefined)).toBe(deltaStart);
  // The makers are shared by the whole module, so the ones registered before are put back.
  restore();
});
