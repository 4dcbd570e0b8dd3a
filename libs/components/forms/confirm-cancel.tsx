/** The pair that ends an editing popover, in the order the system's users know. */
import { getPlatform } from 'libs/varn-config';
import { PrimaryActionButton, SecondaryActionButton } from '../action-buttons';
import { ControlRowBetweenItemSpacer } from '../control-row';

interface ConfirmCancelProps {
  confirm: () => void;
  cancel: () => void;
  confirmLabel?: string;
  /**
   * Blocks the confirm button alone; cancel stays usable.
   */
  disableConfirm?: boolean;
  confirmDescription?: string;
  cancelDescription?: string;
}

export function ConfirmCancel({
  confirm,
  cancel,
  confirmLabel = 'Apply',
  disableConfirm,
  confirmDescription,
  cancelDescription,
}: ConfirmCancelProps) {
  // An empty description counts as none: the tooltip then repeats the label, and without an
  // `aria-label` the button is named by its text. The arrow functions keep the click event from
  // reaching the callbacks.
  const confirmButton = (
    <PrimaryActionButton
      id="confirm"
      text={confirmLabel}
      title={confirmDescription || confirmLabel}
      aria-label={confirmDescription || undefined}
      disabled={disableConfirm}
      onClick={() => confirm()}
    />
  );
  const cancelButton = (
    <SecondaryActionButton
      id="cancel"
      text="Cancel"
      title={cancelDescription || 'Cancel'}
      aria-label={cancelDescription || undefined}
      onClick={() => cancel()}
    />
  );
  // On a Mac the row reads Cancel, Apply; elsewhere Apply, Cancel. The elements themselves change
  // places, so the Tab key follows the order on screen.
  const confirmIsLast = getPlatform() === 'mac';
  return (
    <>
      {confirmIsLast ? cancelButton : confirmButton}
      <ControlRowBetweenItemSpacer />
      {confirmIsLast ? confirmButton : cancelButton}
    </>
  );
}
