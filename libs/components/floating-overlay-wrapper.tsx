import { FloatingOverlay } from '@floating-ui/react';
import type { ReactNode } from 'react';
import { kCoversPage } from './acts-at-press';
import { kZIndexOfLayers } from './portal';

export interface OverlayOptions {
  /** A layer over the window takes all presses beside the content. */
  active: boolean;
  /** Meanwhile the page does not scroll. */
  lockScroll: boolean;
}

interface FloatingOverlayWrapperProps {
  overlay: OverlayOptions;
  /** A press beside the content. Nothing beneath gets it but what acts at the press. */
  onPress?: (event: MouseEvent) => void;
  children?: ReactNode;
}

export const FloatingOverlayWrapper = ({ overlay, onPress, children }: FloatingOverlayWrapperProps) =>
  overlay.active ? (
    <FloatingOverlay
      {...kCoversPage}
      lockScroll={overlay.lockScroll}
      style={{ zIndex: kZIndexOfLayers, pointerEvents: 'auto' }}
      onMouseDown={event => {
        event.stopPropagation();
        if (event.target !== event.currentTarget) return;
        event.preventDefault(); // the focus goes back to the trigger, not to the page
        onPress?.(event.nativeEvent);
      }}
      onClick={event => event.stopPropagation()}
    >
      {children}
    </FloatingOverlay>
  ) : (
    children
  );
