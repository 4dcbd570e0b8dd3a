/*
 * Pins values that must keep matching what is stored or compared elsewhere, so that a rename or
 * renumbering fails here.
 */
import { expect, test } from 'vitest';
import { DeleteSelectionUserAction } from './delete-selection-action';
import { RecordingVersions } from './recording-persist/common-schema';
import { SamplingState } from './sampling';

test('what stands in files is frozen', () => {
  // toMatchObject lets further versions be added, while a changed number among these three fails.
  expect(RecordingVersions).toMatchObject({ MultiDeviceSupport: 3, UseReadWrite: 4, PluginsSupport: 5 });
  // Object.keys gives the fields in their declared order, so moving one fails as well.
  expect([DeleteSelectionUserAction._typeId_, Object.keys(DeleteSelectionUserAction.schema.shape)]).toEqual([
    '0f3f1a0e-2d57-4f0b-9f43-6f1b8c1f7f5e',
    ['deletionId', 'left', 'right', 'regionsBefore', 'deltaBefore', 'leftOutBefore'],
  ]);
});

test('others compare the numbers of the sampling states', () => {
  const { kIdle, kStartSamplingRequested, kPreparing, kRunning, kStopSamplingRequested, kPaused } = SamplingState;
  expect([kIdle, kStartSamplingRequested, kPreparing, kRunning, kStopSamplingRequested, kPaused]).toEqual([
    1, 2, 3, 4, 5, 6,
  ]);
});
