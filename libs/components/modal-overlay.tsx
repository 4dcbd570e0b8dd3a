/** The layer on which popups and dialogs stand: it catches the pointer and may dim what lies below. */
import styled, { useTheme } from 'libs/varn-styled-components';
import type { MouseEvent, ReactNode } from 'react';
import { kZIndexOfLayers } from './portal';

/**
 * For buttons that have to act at the first press, as one that stops a stimulus. A message may open over the window at any
 * moment, and the press that closes it must not be lost on them.
 */
export const kActsUnderOverlays = { 'data-acts-under-overlays': true };

function findButtonBelow({ currentTarget, clientX, clientY }: MouseEvent): HTMLElement | undefined {
  const page = currentTarget.ownerDocument;
  const buttons = [...page.querySelectorAll<HTMLElement>('[data-acts-under-overlays]')];
  if (buttons.length === 0) return undefined;
  const below = page.elementsFromPoint(clientX, clientY);
  return buttons.find(button => below.includes(button));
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
    if (event.button === 0) findButtonBelow(event)?.click();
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
