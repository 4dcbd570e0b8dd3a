/** The layer on which popups and dialogs stand: it catches the pointer and may dim what lies below. */
import styled, { useTheme } from 'libs/varn-styled-components';
import type { MouseEvent, ReactNode } from 'react';
import { kZIndexOfLayers } from './portal';

/**
 * For buttons that have to act at the first press, as one that stops a stimulus. A message may open over the window at any
 * moment, and the press that closes it must not be lost on them.
 */
export const kActsUnderOverlays = { 'data-acts-under-overlays': true };

/** For each layer that takes the presses beside its content: the only way on which one reaches what lies below. */
export function pressThrough({ button, currentTarget, clientX, clientY }: MouseEvent): void {
  if (button !== 0) return;
  const page = currentTarget.ownerDocument;
  const buttons = [...page.querySelectorAll<HTMLElement>('[data-acts-under-overlays]')];
  if (buttons.length === 0) return;
  // The browser finds nothing in what is inert, as all is that lies below a popover.
  const inert = [...page.querySelectorAll('[inert]')];
  for (const one of inert) one.removeAttribute('inert');
  const below = page.elementsFromPoint(clientX, clientY);
  for (const one of inert) one.setAttribute('inert', '');
  buttons.find(one => below.includes(one))?.click();
}

interface ModalOverlayProps {
  /** Pixels from the corner of the container. */
  box: { top: number; left: number; width: number; height: number };
  /** In the middle of the container instead. */
  isCenter?: boolean;
  onOverlayClick?: (event: MouseEvent) => void;
  passthroughMouseEvents?: boolean;
  isModal?: boolean;
  useStrongSneezeguard?: boolean;
  children?: ReactNode;
}

export function ModalOverlay({
  box,
  isCenter,
  onOverlayClick,
  passthroughMouseEvents,
  isModal,
  useStrongSneezeguard,
  children,
}: ModalOverlayProps) {
  const background = useTheme().otherColor('reference');
  const press = (event: MouseEvent) => {
    pressThrough(event);
    onOverlayClick?.(event);
    event.stopPropagation();
  };
  return (
    <div>
      <Cover
        onMouseDown={press}
        onClick={event => event.stopPropagation()}
        style={{
          background,
          opacity: useStrongSneezeguard ? 0.7 : isModal ? 0.2 : 0,
          pointerEvents: passthroughMouseEvents ? 'none' : 'auto',
        }}
      />
      <Place style={isCenter ? { top: '50%', left: '50%', width: 0, height: 0 } : box}>{children}</Place>
    </div>
  );
}

const Cover = styled.div`
  position: absolute;
  z-index: ${kZIndexOfLayers};
  top: 0;
  left: 0;
  width: 100%;
  height: 100%;
`;

const Place = styled.div`
  position: absolute;
  z-index: ${kZIndexOfLayers};
  pointer-events: none;

  & > * {
    pointer-events: auto;
  }
`;
