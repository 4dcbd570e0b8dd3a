/*
 * Has the dataset put a selection on the clipboard as text, then shows a notice in the help panel,
 * or an error notification if that failed.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { localise } from 'libs/localisation/localise';
import { doHandleError, getErrorObject, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { HelpContent } from 'libs/varn-help';
import { setTemporaryHelpContent } from 'libs/varn-help/help-panel-model';

const kCopyNotice = (
  <HelpContent
    title={localise('chart-pane.copied.title', 'Data Copied')}
    content={[{ content: localise('chart-pane.copied.text', 'The data are on the clipboard as text.') }]}
  />
);

/** Copies the data of a selection or region, and then says that they are on the clipboard, or why not. */
export async function copyAsText(
  dataset: Pick<Dataset, 'copySelectionIntoClipboardAsText'>,
  selection: Parameters<Dataset['copySelectionIntoClipboardAsText']>[0],
): Promise<void> {
  try {
    // Awaited inside the try, so that a later rejection is caught like an immediate throw.
    await dataset.copySelectionIntoClipboardAsText(selection);
  } catch (thrown) {
    const title = localise('chart-pane.not-copied.title', 'The data were not copied');
    doHandleError(getErrorObject(thrown), { type: 'notify and log', id: kProjectErrorNotificationId, title });
    // Without this return, the notice of success would follow the error.
    return;
  }
  setTemporaryHelpContent(kCopyNotice);
}
