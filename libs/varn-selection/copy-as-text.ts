import { kNoSamples, ZorbelError } from 'engine/protocol/error';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { localise } from 'libs/localisation/localise';
import { doHandleError, getErrorObject, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { tellInHelpPanel } from 'libs/varn-help/help-panel-model';

/** Copies the data of a selection or region, and then says that they are on the clipboard, or why not. */
export async function copyAsText(
  dataset: Pick<Dataset, 'copySelectionIntoClipboardAsText'>,
  selection: Parameters<Dataset['copySelectionIntoClipboardAsText']>[0],
): Promise<void> {
  try {
    await dataset.copySelectionIntoClipboardAsText(selection);
  } catch (thrown) {
    // As after a mere click in the chart.
    if (thrown instanceof ZorbelError && thrown.code === kNoSamples) {
      tellInHelpPanel(
        localise('chart-pane.nothing-copied.title', 'Nothing was copied'),
        localise(
          'chart-pane.nothing-copied.text',
          'There are no samples in the selection. Drag over a longer stretch of data.',
        ),
      );
      return;
    }
    const title = localise('chart-pane.not-copied.title', 'The data were not copied');
    doHandleError(getErrorObject(thrown), { type: 'notify and log', id: kProjectErrorNotificationId, title });
    return;
  }
  tellInHelpPanel(
    localise('chart-pane.copied.title', 'Data Copied'),
    localise('chart-pane.copied.text', 'The data are on the clipboard as text.'),
  );
}
