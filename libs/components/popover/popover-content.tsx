import { FloatingArrow, FloatingFocusManager, FloatingPortal, useMergeRefs } from '@floating-ui/react';
import { getActiveTheme } from 'app/theme/active-theme';
import type { Theme } from 'app/theme/theme-interfaces';
import styled, { useTheme } from 'libs/varn-styled-components';
import type { HTMLAttributes, Ref, RefObject } from 'react';
import { PopoverCloseButton } from '../close-button';
import { isReferenceHidden, useFloatingLayer } from '../floating-open-state';
import { FloatingOverlayWrapper } from '../floating-overlay-wrapper';
import { floatingRootOf, kZIndexOfLayers } from '../portal';
import { usePopoverContext } from './popover';

export interface IntentOverrides {
  backgroundColor?: string;
  borderColor?: string;
}

interface PopoverContentProps extends HTMLAttributes<HTMLDivElement> {
  /** For the panel and its arrow. */
  intentOverrides?: IntentOverrides;
  /** What gets the focus first: an element, or its number in the order of the Tab key, from 0. */
  initialFocus?: number | RefObject<HTMLElement | null>;
  /** False for content that brings an arrow of its own. */
  hasArrow?: boolean;
  ref?: Ref<HTMLDivElement>;
}

export const getDefaultBackgroundColor = (theme: Theme = getActiveTheme()): string => theme.popupBackground;
export const getDefaultBorderColor = (theme: Theme = getActiveTheme()): string => theme.chromeBorderColor;

/** What a screen reader and the keyboard still reach while a popover holds the focus. */
const kAlwaysWithinReach = ['menu-bar', 'notification-portal', 'shell-dialogs'];

/** The panel, which exists only while the popover is open. */
export function PopoverContent(props: PopoverContentProps) {
  const { open, refs, overlay, context, modalFocus } = usePopoverContext();
  if (!open) return null;
  const trigger = refs.domReference.current;
  const page = trigger?.ownerDocument ?? document;
  return (
    <FloatingPortal root={floatingRootOf(trigger)}>
      <FloatingOverlayWrapper overlay={overlay} onPress={event => context.onOpenChange(false, event, 'outside-press')}>
        <FloatingFocusManager
          context={context}
          modal={modalFocus}
          initialFocus={props.initialFocus}
          outsideElementsInert={overlay.active}
          getInsideElements={() =>
            kAlwaysWithinReach.map(id => page.getElementById(id)).filter(found => found !== null)
          }
        >
          <Panel {...props} />
        </FloatingFocusManager>
      </FloatingOverlayWrapper>
    </FloatingPortal>
  );
}

function Panel({ intentOverrides, initialFocus, hasArrow = true, children, style, ref, ...rest }: PopoverContentProps) {
  const { refs, context, floatingStyles, getFloatingProps, arrowRef, setOpen, ...state } = usePopoverContext();
  const theme = useTheme();
  useFloatingLayer(context);
  const trigger = refs.domReference.current;
  return (
    <DefaultStyledPopoverContentContainer
      ref={useMergeRefs([refs.setFloating, ref])}
      aria-labelledby={state.labelId ?? (rest['aria-label'] ? undefined : trigger?.id)}
      aria-describedby={state.descriptionId}
      $intentOverrides={intentOverrides}
      {...getFloatingProps(rest)}
      style={{ ...style, ...floatingStyles, visibility: isReferenceHidden(state) ? 'hidden' : 'visible' }}
    >
      {hasArrow && (
        <FloatingArrow
          ref={arrowRef}
          context={context}
          width={12}
          height={7}
          strokeWidth={1}
          fill={intentOverrides?.backgroundColor ?? getDefaultBackgroundColor(theme)}
          stroke={intentOverrides?.borderColor ?? getDefaultBorderColor(theme)}
        />
      )}
      {children}
      {state.showDefaultCloseButton && setOpen && <PopoverCloseButton onClick={() => setOpen(false)} />}
    </DefaultStyledPopoverContentContainer>
  );
}

export const DefaultStyledPopoverContentContainer = styled.div<{ $intentOverrides?: IntentOverrides }>`
  z-index: ${kZIndexOfLayers};
  box-sizing: border-box;
  width: max-content;
  max-width: calc(100vw - 10px);
  padding: 12px 14px;
  border: 1px solid ${({ theme, $intentOverrides }) => $intentOverrides?.borderColor ?? getDefaultBorderColor(theme)};
  border-radius: ${({ theme }) => theme.popupBorderRadius};
  background: ${({ theme, $intentOverrides }) => $intentOverrides?.backgroundColor ?? getDefaultBackgroundColor(theme)};
  box-shadow: ${({ theme }) => theme.popupShadow};
  color: ${({ theme }) => theme.textColor(3)};
  font-size: ${({ theme }) => theme.fontSize};
  line-height: 1.4;
  pointer-events: auto;

  &:focus {
    outline: none;
  }
`;
