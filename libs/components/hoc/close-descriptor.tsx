import { PopoverCloseButton } from '../close-button';

/** How a popup or dialog is dismissed. Its owner then stops showing it. */
export interface CloseDescriptor {
  /** True when the user pressed Escape. */
  onClose(dismissedByEscapeKey?: boolean): void;
  /** Whether the box has a close button. */
  button?: boolean;
}

export const ModalCloseButton = ({ button, onClose }: Partial<CloseDescriptor>) =>
  button ? (
    <PopoverCloseButton size="standard" title="Close" data-testid="with-popup-close" onClick={() => onClose?.()} />
  ) : null;
