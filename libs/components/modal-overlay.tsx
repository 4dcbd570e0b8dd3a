/** The layer on which popups and dialogs stand: it catches the pointer and may dim what lies below. */
import styled, { useTheme } from 'libs/varn-styled-components';
import type { MouseEvent, ReactNode } from 'react';
import { kCoversPage } from './acts-at-press';
import { kZIndexOfLayers } from './portal';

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
    onOverlayClick?.(event);
    event.stopPropagation();
  };
  return (
    <div>
      <Cover
        {...kCoversPage}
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
