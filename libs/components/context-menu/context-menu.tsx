/** Gives its content a menu that opens at the pointer, or under the content when that is a button. */
import { Pos2d } from 'libs/geometry';
import { PointerAim } from 'libs/varn-dom/pointer-aim';
import styled from 'libs/varn-styled-components';
import { type MouseEvent, type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import type { AppearFrom } from '../hoc/popup-placement';
import { withPopup } from '../hoc/with-popup';
import type { ContextMenuItem } from './context-menu-item';
import { ContextMenuModel } from './context-menu-model';
import { ContextMenuPanel } from './context-menu-rows';

const kContextMenuWidth = 200;

interface ContextMenuProps {
  /** Called at every opening. Without rows there is no menu. */
  items: () => readonly ContextMenuItem[];
  children?: ReactNode;
  /** A click opens the menu below the content. Otherwise the right button does, at the pointer. */
  buttonMode?: boolean;
  appearFrom?: AppearFrom;
  /** Before the rows are asked for. */
  onContextMenu?: (event: MouseEvent) => void;
  onClose?: (dismissedByEscapeKey: boolean) => void;
  disabled?: boolean;
  className?: string;
  ariaLabel?: string;
  submenusOnLeft?: boolean;
}

export function ContextMenu({
  items,
  children,
  buttonMode,
  appearFrom = 'top left',
  onContextMenu,
  onClose,
  disabled,
  className,
  ariaLabel,
  submenusOnLeft,
}: ContextMenuProps) {
  const [model] = useState(() => new ContextMenuModel());
  const [aim] = useState(() => new PointerAim());
  const [isShown, setShown] = useState(false);
  const [pointer, setPointer] = useState(Pos2d.zero);

  const openContextMenu = (event: MouseEvent) => {
    if (disabled) return;
    onContextMenu?.(event);
    const rows = items();
    // A menu around this one does not open as well, nor does the browser's own.
    event.stopPropagation();
    if (!buttonMode) event.preventDefault();
    if (rows.length === 0) return;
    model.reset(rows);
    setPointer(Pos2d.from(event.clientX, event.clientY));
    setShown(true);
  };
  const closeContextMenu = (dismissedByEscapeKey = false) => {
    onClose?.(dismissedByEscapeKey);
    setShown(false);
    aim.stop();
    model.reset();
  };
  const doContextMenuAction = (item: ContextMenuItem) => {
    if (!item.enabled) return;
    if (item.childrenItems) return model.setItemWithVisibleExpandedChildren(item);
    // The menu is gone and the focus back in its place when the command runs.
    flushSync(() => closeContextMenu());
    item.callback?.();
  };

  return (
    <Container
      className={className}
      role={ariaLabel && 'group'}
      aria-label={ariaLabel}
      {...(buttonMode ? { onClick: openContextMenu } : { onContextMenu: openContextMenu })}
    >
      {children}
      <Anchor $isButton={buttonMode}>
        <ContextMenuPopup
          show={isShown}
          at={buttonMode ? undefined : pointer}
          appearFrom={appearFrom}
          popupId="context menu"
          popupStyle="dropdown"
          backgroundColor="transparent"
          expectedWidth={kContextMenuWidth}
          expectedHeight={model.contextMenuHeight()}
          close={{ onClose: closeContextMenu }}
          choose={doContextMenuAction}
          {...{ model, aim, submenusOnLeft }}
          isCompact={model.isCompactMode()}
        />
      </Anchor>
    </Container>
  );
}

export const ContextMenuPopup = withPopup()(ContextMenuPanel);

const Container = styled.div`
  position: relative;
`;

/** The button itself, or a point that goes where the pointer is. */
const Anchor = styled.div<{ $isButton?: boolean }>`
  position: absolute;
  inset: ${({ $isButton }) => ($isButton ? '0' : '0 auto auto 0')};
  pointer-events: none;
`;
