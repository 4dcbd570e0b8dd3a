/** A button whose command has to be confirmed in a popup beside it. */
import styled from 'libs/varn-styled-components';
import { useState } from 'react';
import { WarningPopup, type WarningPopupProps } from './indicators/warning-popup';
import { StandardButton, type StandardButtonProps } from './standard-buttons';

interface WarningPopupButtonProps
  extends Pick<StandardButtonProps, 'title' | 'icon' | 'intent' | 'disabled' | 'disabledReason' | 'size'>,
    Pick<WarningPopupProps, 'messages' | 'confirmOptions' | 'dismissText' | 'appearFrom' | 'showArrow' | 'popupIcon'> {
  buttonText?: string;
  /** Before the popup opens. */
  onClick?: () => void;
  onMessageDismissed?: () => void;
}

/**
 * Whatever is not taken out here goes to the popup unchanged. Without an `intent` the button
 * becomes destructive, while the popup gets `undefined` and chooses for itself.
 */
export function WarningPopupButton({
  buttonText,
  title,
  icon = 'vki-cross-circle',
  intent,
  disabled,
  disabledReason,
  size,
  confirmOptions,
  onClick,
  onMessageDismissed,
  ...popup
}: WarningPopupButtonProps) {
  const [isOpen, setOpen] = useState(false);
  return (
    <Anchor>
      <StandardButton
        text={buttonText}
        {...{ title, icon, disabled, disabledReason, size }}
        intent={intent ?? 'destructive'}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => {
          // The owner is told first: if its handler throws, the popup stays closed. A click while
          // it is open leaves it open, as this sets the state and does not toggle it.
          onClick?.();
          setOpen(true);
        }}
      />
      <WarningPopup
        {...popup}
        intent={intent}
        showMessage={isOpen}
        confirmOptions={confirmOptions?.map(option => ({
          ...option,
          // Each option keeps its other properties. Closing is requested before the command, so
          // the popup goes away even when the command throws.
          onConfirm: () => {
            setOpen(false);
            option.onConfirm();
          },
        }))}
        onMessageDismissed={() => {
          setOpen(false);
          onMessageDismissed?.();
        }}
      />
    </Anchor>
  );
}

/**
 * Being positioned, it is what an absolutely placed popup inside it is measured from.
 */
const Anchor = styled.span`
  position: relative;
  display: inline-flex;
  width: fit-content; /* in a column as well: the popup points at its middle */
`;
