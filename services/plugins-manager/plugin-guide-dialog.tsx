/** How plug-ins are written, to be read beside the list of them. */
import { ModalType } from 'libs/components/hoc/modal-size';
import { withModal } from 'libs/components/hoc/with-modal';
import { ModalTitleBar, ModalWrapper } from 'libs/components/modal-layout';
import { getPath } from 'libs/file-utility/path';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { kAppModalHeadingId } from 'libs/varn-state/components/app-modal-access';
import { MarkdownText } from 'services/help-and-support/markdown-text';
import { getHost } from 'shell/host/current-host';

export function showPluginGuide(): Promise<void> {
  return handleErrorAsync(
    async () => {
      const host = getHost();
      // Read before the dialog is opened: if that fails, the user gets the notification below and
      // no empty dialog. The page is read again at each call.
      const text = await host.loadText(getPath().join(host.facts.program, 'docs', 'plug-ins.md'));
      getAppModalAccess().setActiveModal({ text }, PluginGuideDialog, {
        isModal: () => true,
        useStrongSneezeguard: true,
      });
    },
    { type: 'notify and log', id: kProjectErrorNotificationId, title: 'The page about plug-ins could not be shown' },
  );
}

/**
 * Closes through the same modal access that showPluginGuide opened it with, so it needs no
 * callback from there.
 */
const PluginGuide = ({ model }: { model: { text: string } }) => (
  <ModalWrapper>
    <ModalTitleBar
      title="How to write a plug-in"
      headingId={kAppModalHeadingId}
      onCloseButtonClick={() => getAppModalAccess().dismissActiveModal()}
    />
    <MarkdownText text={model.text} />
  </ModalWrapper>
);

/**
 * showPluginGuide reads this constant only when it is called, which is why it can stand below it.
 * A call while the module is still being evaluated would throw.
 */
const PluginGuideDialog = withModal(undefined, { type: ModalType.Centered, width: 860, height: 680 })(PluginGuide);
