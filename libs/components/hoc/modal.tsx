/** The box of a dialog, above the whole window. Its owner ends it by no longer showing it. */
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import styled from 'libs/varn-styled-components';
import { type ComponentType, type CSSProperties, type ReactNode, useRef } from 'react';
import { getAnimationCSSForElement } from '../animations';
import { constrainTab } from '../focus-in-layers';
import { useLayer } from '../layers';
import { ModalOverlay } from '../modal-overlay';
import { type CloseDescriptor, ModalCloseButton } from './close-descriptor';
import { ScrollAreaContainer } from './with-scroll-area';

export interface ModalProps {
  /** Without it only the content ends the dialog. */
  close?: CloseDescriptor;
  /** The id of the element that names the dialog to screen readers. */
  headingId?: string;
  /** Names the dialog to its owner. */
  popupId?: string;
  /** Whether the page beneath is dimmed. */
  isModal?(): boolean;
  useStrongSneezeguard?: boolean;
  /** The page beneath stays usable. */
  passthroughMouseEvents?: boolean;
  children?: ReactNode;
}

interface OpenModalProps extends ModalProps {
  WrappedComponent: ComponentType<object>;
  /** Place and size. */
  style?: CSSProperties;
}

function Dialog({
  scrolls,
  WrappedComponent,
  style,
  close,
  headingId,
  popupId,
  isModal,
  useStrongSneezeguard,
  passthroughMouseEvents,
  ...content
}: OpenModalProps & { scrolls: boolean }) {
  const box = useRef<HTMLDialogElement>(null);
  useLayer({
    element: () => (passthroughMouseEvents ? box.current : box.current?.parentElement?.parentElement),
    close: reason => {
      // Without a project there is nothing to go back to.
      const canLeave = getUIStore()?.appStatus !== AppStatus.NoProject;
      if (reason === 'escape-key' && canLeave) close?.onClose(true);
    },
    box: () => box.current,
    takesKeyboard: !passthroughMouseEvents,
  });

  const drawn = <WrappedComponent {...content} />;
  return (
    <ModalOverlay
      box={{ top: 0, left: 0, width: window.innerWidth, height: window.innerHeight }}
      isModal={isModal?.() ?? false}
      useStrongSneezeguard={useStrongSneezeguard}
      passthroughMouseEvents={passthroughMouseEvents}
    >
      <Box
        ref={box}
        open
        tabIndex={0}
        aria-modal={!passthroughMouseEvents || undefined}
        aria-labelledby={headingId}
        style={style}
        onClick={event => event.stopPropagation()}
        onKeyDown={event => box.current && constrainTab(box.current, event.nativeEvent)}
      >
        <ModalCloseButton {...close} />
        {scrolls ? <DialogScrollArea>{drawn}</DialogScrollArea> : drawn}
      </Box>
    </ModalOverlay>
  );
}

export const Modal = (props: OpenModalProps) => <Dialog {...props} scrolls />;
/** As large as its content makes it. */
export const ResponsiveModal = (props: OpenModalProps) => <Dialog {...props} scrolls={false} />;

const Box = styled.dialog`
  position: absolute;
  box-sizing: border-box;
  max-width: 100vw;
  max-height: 100vh;
  margin: 0;
  padding: 0;
  overflow: hidden;
  border: 1px solid ${({ theme }) => theme.chromeBorderColor};
  border-radius: ${({ theme }) => theme.popupBorderRadius};
  background: ${({ theme }) => theme.popupBackground};
  box-shadow: ${({ theme }) => theme.popupShadow};
  color: ${({ theme }) => theme.textColor(3)};
  ${() => getAnimationCSSForElement('modal')}

  &:focus {
    outline: none;
  }
  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('modal')}
  }
`;

const DialogScrollArea = styled(ScrollAreaContainer)`
  border-radius: inherit;
`;
