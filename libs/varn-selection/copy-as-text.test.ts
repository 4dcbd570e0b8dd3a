import { setErrorDisplay } from 'libs/varn-errors/error-display';
import { getHelpPanelModel } from 'libs/varn-help/help-panel-model';
import { expect, test, vi } from 'vitest';
import { copyAsText } from './copy-as-text';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

const tooLong = () => {
  throw new Error('The selection is too long.');
};
test.each([
  ['when it is copied', async () => {}, undefined],
  ['when it is refused', tooLong, 'The selection is too long.'],
  ['when it fails later', async () => tooLong(), 'The selection is too long.'],
])('tells the user %s', async (_when, copySelectionIntoClipboardAsText, reason) => {
  const showNotification = vi.fn();
  const restore = setErrorDisplay({ showNotification });
  const notice = vi.spyOn(getHelpPanelModel(), 'setTemporaryContent').mockImplementation(() => {});
  const place = { blockIndex: 0, offsetInBlock: 0 };
  await copyAsText(
    { copySelectionIntoClipboardAsText },
    { leftTickPos: place, rightTickPos: place, signalSet: { ids: [] } },
  );
  restore();
  expect(showNotification.mock.calls.map(([, { details }]) => details)).toEqual(reason ? [reason] : []);
  expect(notice).toHaveBeenCalledTimes(reason ? 0 : 1);
  notice.mockRestore();
});
