/*
 * Runs copyAsText against a dataset whose copying succeeds, finds no samples, or fails at once or
 * later. The error display and the help panel are replaced by spies, and each case expects a
 * message in exactly one of them.
 */
import { kNoSamples, ZorbelError } from 'engine/protocol/error';
import { setErrorDisplay } from 'libs/varn-errors/error-display';
import { getHelpPanelModel } from 'libs/varn-help/help-panel-model';
import { expect, test, vi } from 'vitest';
import { copyAsText } from './copy-as-text';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

const withoutSamples = async () => {
  throw new ZorbelError('There are no samples in this range.', kNoSamples);
};
/**
 * Throws before there is a promise; the last case wraps it in an async function to get a rejection
 * instead.
 */
const tooLong = () => {
  throw new Error('The selection is too long.');
};
// Of title and reason one is undefined, which stands for no message in that place.
test.each([
  ['when it is copied', async () => {}, 'Data Copied', undefined],
  ['when there is nothing to copy, which is no error', withoutSamples, 'Nothing was copied', undefined],
  ['when it is refused', tooLong, undefined, 'The selection is too long.'],
  ['when it fails later', async () => tooLong(), undefined, 'The selection is too long.'],
])('tells the user %s', async (_when, copySelectionIntoClipboardAsText, title, reason) => {
  const showNotification = vi.fn();
  const restore = setErrorDisplay({ showNotification });
  const notice = vi.spyOn(getHelpPanelModel(), 'setTemporaryContent').mockImplementation(() => {});
  const place = { blockIndex: 0, offsetInBlock: 0 };
  await copyAsText(
    { copySelectionIntoClipboardAsText },
    { leftTickPos: place, rightTickPos: place, signalSet: { ids: [] } },
  );
  restore();
  // The empty list matters as much as the reason: it proves that a success or an empty selection
  // raises no error.
  expect(showNotification.mock.calls.map(([, { details }]) => details)).toEqual(reason ? [reason] : []);
  expect(notice.mock.calls.map(([{ props }]) => props)).toMatchObject(title ? [{ title }] : []);
  notice.mockRestore();
});
