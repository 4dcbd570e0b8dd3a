import { kCoversPage } from 'libs/components/acts-at-press';
import { type ReactNode, useEffect, useId, useLayoutEffect, useRef } from 'react';
import { Icon } from 'shell/page/icons';
import { styled } from 'styled-components';
import { IconButton } from './controls';

interface ModalProps {
  /** For tests: `data-dialog`. */
  name: 'message' | 'open' | 'save';
  title: string;
  width: number;
  height?: number;
  describedBy?: string;
  /** Escape or the close button. */
  onCancel(): void;
  onKeyDown?(event: React.KeyboardEvent): void;
  children: ReactNode;
}

/**
 * A window over the page. The browser itself makes everything else inert, also what lies above all portals, and gives the
 * focus back at the end.
 */
export function Modal({ name, title, width, height, describedBy, onCancel, onKeyDown, children }: ModalProps) {
  const dialog = useRef<HTMLDialogElement>(null);
  const titleId = useId();
  useLayoutEffect(() => {
    const element = dialog.current;
    element?.showModal();
    return () => {
      // The inner one first: each gives the focus back to where it was when it opened.
      for (const inner of element?.querySelectorAll<HTMLDialogElement>('dialog[open]') ?? []) inner.close();
      element?.close();
    };
  }, []);
  useEffect(
    // React hears no events while it changes the page: whoever has the focus again is told now.
    () => () => void document.activeElement?.dispatchEvent(new FocusEvent('focusin', { bubbles: true })),
    [],
  );
  return (
    <Cover
      {...kCoversPage}
      ref={dialog}
      data-dialog={name}
      role={name === 'message' ? 'alertdialog' : 'dialog'}
      aria-labelledby={titleId}
      aria-describedby={describedBy}
      tabIndex={-1} // a click between the controls must not leave the keys to the page
      onCancel={event => {
        event.preventDefault(); // the answer closes it
        event.stopPropagation();
        onCancel();
      }}
      onKeyDown={event => {
        event.stopPropagation(); // one dialog may lie in another
        onKeyDown?.(event);
        if (event.isDefaultPrevented()) return;
        if (event.key === 'Escape') onCancel();
        else if (event.key !== 'Tab' || !wrapFocus(event.currentTarget, event.shiftKey)) return;
        event.preventDefault();
      }}
    >
      <Frame style={{ width, height }}>
        <Header>
          <Title id={titleId}>{title}</Title>
          <IconButton type="button" aria-label="Close" tabIndex={-1} onClick={onCancel}>
            <Icon name="cross" />
          </IconButton>
        </Header>
        {children}
      </Frame>
    </Cover>
  );
}

/** The Tab key goes round within the dialog; the browser would have it leave the page at the end. */
function wrapFocus(dialog: HTMLElement, backwards: boolean): boolean {
  const stops = [...dialog.querySelectorAll<HTMLElement>('button, input, select, [tabindex]')].filter(
    element => element.tabIndex >= 0 && element.offsetParent !== null,
  );
  const [last, next] = backwards ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
  if (document.activeElement !== last) return false;
  next?.focus();
  return true;
}

/** As large as the window, so that it gets the presses beside the frame. */
const Cover = styled.dialog`
  width: 100vw;
  max-width: none;
  height: 100vh;
  max-height: none;
  padding: 0;
  border: 0;
  background: none;
  outline: 0;
  &[open] {
    display: flex;
  }
  &::backdrop {
    background: var(--other-reference);
    opacity: 0.7;
  }
  & * {
    box-sizing: border-box;
  }
`;

const Frame = styled.div`
  display: flex;
  flex-direction: column;
  max-width: calc(100vw - 32px);
  max-height: calc(100vh - 32px);
  margin: auto;
  overflow: hidden;
  border: 1px solid var(--chromeBorderColor);
  border-radius: var(--popupBorderRadius);
  background: var(--popupBackground);
  box-shadow: var(--popup-shadow);
  color: var(--textColor-3);
  font: 400 var(--fontSize) / 1 var(--font);
  cursor: default;
  user-select: none;
`;

const Header = styled.div`
  flex: none;
  display: flex;
  align-items: center;
  gap: 8px;
  height: 40px;
  padding: 0 8px 0 16px;
  border-bottom: 1px solid var(--chromeBorderColor);
`;

const Title = styled.h1`
  flex: 1;
  margin: 0;
  overflow: hidden;
  white-space: nowrap;
  text-overflow: ellipsis;
  font-size: 16px;
  font-weight: 600;
  line-height: 24px;
  color: var(--textColor-2);
`;

/** The row of buttons at the foot. */
export const Buttons = styled.div`
  flex: none;
  display: flex;
  align-items: center;
  justify-content: flex-end;
  gap: 8px;
  min-height: 40px;
  padding: 6px 7px;
  border-top: 1px solid var(--chromeBorderColor);
`;
