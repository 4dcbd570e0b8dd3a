/** The rows of an open context menu and the submenu beside them. */
import { autoUpdate, flip, offset, shift, useFloating } from '@floating-ui/react';
import type { PointerAim } from 'libs/varn-dom/pointer-aim';
import styled, { css } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import {
  createContext,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useRef,
} from 'react';
import { Icon } from '../icon';
import { highlightedCss, menuItemCss, menuPanelCss } from '../menu-css';
import { Text } from '../text/text';
import type { ContextMenuItem } from './context-menu-item';
import type { ContextMenuModel } from './context-menu-model';

/**
 * What the rows of one menu share. It goes to them by context, so that the nested lists only have
 * to pass items on.
 */
export interface ContextMenuSession {
  model: ContextMenuModel;
  isCompact: boolean;
  /**
   * A preference only: a submenu without room on that side flips to the other.
   */
  submenusOnLeft?: boolean;
  aim: PointerAim;
  choose(item: ContextMenuItem): void;
}

const Session = createContext<ContextMenuSession | undefined>(undefined);

/**
 * Fails at once for a row that is rendered outside `ContextMenuPanel`, which alone provides the
 * session.
 */
function useSession(): ContextMenuSession {
  const session = useContext(Session);
  if (!session) throw new Error('The rows of a context menu stand in a menu');
  return session;
}

/** The panel with all rows. It takes the keys for them. */
export const ContextMenuPanel = observer(function ContextMenuPanel(session: ContextMenuSession) {
  // The props object itself serves as the context value. Submenus are rendered inside this panel,
  // so their keys bubble up to this one handler and their own panels need none.
  const { model, choose } = session;
  return (
    <Session value={session}>
      <Panel role="menu" onKeyDown={event => handleOnKeyDown(event, model, choose)}>
        {createContextMenuItems(model.items)}
      </Panel>
    </Session>
  );
});

/**
 * `isUnderHeading` has three states: left out for the menu itself and for submenus beside it, true
 * below a heading, false below an ordinary row. Only the last indents. The index in the key keeps
 * rows with equal labels apart.
 */
export const createContextMenuItems = (items: readonly ContextMenuItem[], isUnderHeading?: boolean): ReactNode[] =>
  items.map((item, index) => (
    <ContextMenuItemImpl
      key={item.isSeparator ? `separator-${index}` : `${item.label}${index}`}
      item={item}
      isIndented={isUnderHeading === false}
    />
  ));

/**
 * Cases that return leave the key to the browser and to handlers further out; those that break
 * have dealt with it, and it stops here.
 */
function handleOnKeyDown(event: KeyboardEvent, model: ContextMenuModel, choose: (item: ContextMenuItem) => void): void {
  const { key } = event;
  switch (key) {
    case 'Escape':
    case ' ': // the browser clicks the row
      return;
    case 'Enter':
      // A dim row or the parent of a submenu can have the focus too, so `choose` itself has to
      // pass over these.
      if (model.focusedItem) choose(model.focusedItem);
      break;
    // Moves on like the down arrow, which keeps the focus from leaving the menu.
    case 'Tab':
      model.updateFocusedItem('ArrowDown');
      break;
    case 'ArrowDown':
    case 'ArrowUp':
    case 'ArrowLeft':
    case 'ArrowRight':
      // The four cases narrow `key` to a `MenuDirection`. Where no row lies that way the focus
      // stays, but the key is still used up.
      model.updateFocusedItem(key);
      break;
    default:
      console.warn(`unexpected key detected in context menu: ${key}`);
      return;
  }
  // Otherwise Enter would also click the focused button and choose a second time, and the arrows
  // could scroll what lies behind.
  event.preventDefault();
  event.stopPropagation();
}

interface RowProps {
  item: ContextMenuItem;
  /** It is listed under the row that it belongs to. */
  isIndented?: boolean;
}

/**
 * The order of the tests matters: a separator comes first, then a row whose submenu opens beside
 * it, and what remains is drawn with its children listed below it.
 */
export const ContextMenuItemImpl = observer(function ContextMenuItemImpl({ item, isIndented }: RowProps) {
  const { childrenItems } = item;
  if (item.isSeparator) return <Separator role="separator" aria-label={item.ariaLabel} />;
  if (childrenItems && item.expandChildren) return <ExpandedParent item={item} />;
  return (
    <>
      <Row item={item} isIndented={isIndented} />
      {childrenItems && createContextMenuItems(childrenItems, item.title ?? false)}
    </>
  );
});

interface DrawnRowProps extends RowProps {
  hasSubmenu?: boolean;
  isOpen?: boolean;
  /**
   * Gets the button, by which the submenu is placed.
   */
  reference?: (element: HTMLElement | null) => void;
}

const Row = observer(function Row({ item, isIndented, hasSubmenu, isOpen, reference }: DrawnRowProps) {
  const { model, isCompact, aim, choose } = useSession();
  const element = useRef<HTMLButtonElement>(null);
  const { focusedItem } = model;
  const isFocused = focusedItem === item;
  // A parent stays highlighted while the focus is on one of its children.
  const isOnPath = isFocused || (focusedItem !== undefined && model.getParent(focusedItem) === item);

  // The model decides and the browser's focus follows it, at the first rendering as well. Key
  // events then start from the row that the model means.
  useLayoutEffect(() => {
    if (isFocused) element.current?.focus();
  }, [isFocused]);

  // Both have to be set together. The model holds a single row with a visible submenu, so taking
  // another row closes the one before.
  const take = () => {
    model.setFocusedItem(item);
    model.setItemWithVisibleExpandedChildren(item);
  };
  const follow = (event: MouseEvent) => {
    // Measured at each move, because the submenu may have opened or moved since; undefined while
    // none is open.
    const submenu = element.current?.ownerDocument.querySelector('[data-context-submenu]')?.getBoundingClientRect();
    aim.follow({ x: event.clientX, y: event.clientY }, submenu, take);
  };
  // Serves both mouse buttons, and keeps the browser's own menu from opening over this one.
  // Pressing the parent of a submenu chooses nothing.
  const act = (event: MouseEvent) => {
    event.preventDefault();
    if (!hasSubmenu) choose(item);
  };

  return (
    <RowButton
      ref={found => {
        // The element has two users: the focus effect here and the placing of the submenu.
        element.current = found;
        reference?.(found);
      }}
      type="button"
      role={item.checked === undefined ? 'menuitem' : 'menuitemcheckbox'}
      aria-checked={item.checked}
      aria-label={item.ariaLabel}
      aria-disabled={!item.enabled}
      aria-haspopup={hasSubmenu ? 'menu' : undefined}
      aria-expanded={hasSubmenu ? isOpen : undefined}
      tabIndex={isFocused ? 0 : -1}
      onMouseMove={follow}
      onMouseLeave={() => aim.stop()}
      onMouseDown={take}
      onClick={act}
      onContextMenu={act}
      $isHighlighted={isOnPath}
      $isHeading={item.title}
      $isIndented={isIndented}
      $isCompact={isCompact}
    >
      {item.checked && <Check iconId="vki-tick" size={14} />}
      <Words>{renderLabel(item)}</Words>
      {hasSubmenu && <Caret iconId="vki-caret-right" size={12} />}
    </RowButton>
  );
});

/** Its submenu opens beside it, wherever the window has room. */
const ExpandedParent = observer(function ExpandedParent({ item }: RowProps) {
  const { model, submenusOnLeft } = useSession();
  const rows = item.childrenItems ?? [];
  // An empty list never opens; its row then counts as one without a submenu and can be chosen.
  const isOpen = rows.length > 0 && model.itemWithVisibleExpandedChildren === item;
  // Without room at the side the submenu flips to the other one; too close to the upper or lower
  // edge, it is shifted until 4 pixels are left.
  const { refs, floatingStyles } = useFloating({
    open: isOpen,
    strategy: 'fixed',
    transform: false,
    placement: submenusOnLeft ? 'left-start' : 'right-start',
    // Past the border and padding of both menus, so that the first rows stand side by side.
    middleware: [offset({ mainAxis: 8, crossAxis: -6 }), flip({ crossAxis: false }), shift({ padding: 4 })],
    whileElementsMounted: autoUpdate,
  });
  return (
    <>
      <Row item={item} hasSubmenu={rows.length > 0} isOpen={isOpen} reference={refs.setReference} />
      {isOpen && (
        <Panel
          ref={refs.setFloating}
          role="menu"
          aria-label={item.ariaLabel}
          data-context-submenu
          style={{ ...floatingStyles, zIndex: 1 }}
        >
          {createContextMenuItems(rows)}
        </Panel>
      )}
    </>
  );
});

/**
 * A heading keeps full opacity even when it is disabled, so its text has to show the difference by
 * its intent.
 */
export function renderLabel(item: ContextMenuItem): ReactNode {
  if (item.isSeparator) return null;
  if (!item.title) return item.label;
  return (
    <Text
      weight="semibold"
      alignment="left"
      relativeSize={-1}
      intent={item.enabled ? 'muted' : 'dim'}
      lineHeightInEm={1.5}
    >
      {item.label}
    </Text>
  );
}

const Panel = styled.div`
  ${menuPanelCss}
  min-width: 200px;
  max-height: inherit; /* of the popup, which is placed by it */
`;

interface RowStyle {
  $isHighlighted: boolean;
  $isHeading?: boolean;
  $isIndented?: boolean;
  $isCompact: boolean;
}

/** Does nothing under the pointer; the keyboard comes by it on its way to the rows below. */
const headingCss = css`
  &&[aria-disabled='true'] {
    opacity: 1;
  }
  &:focus-visible {
    ${highlightedCss}
  }
`;

/**
 * A heading begins at 8 pixels, a plain row at 26 and an indented one at 42. The rules that depend
 * on the row stand behind the shared ones in order to override them.
 */
const RowButton = styled.button<RowStyle>`
  ${menuItemCss}
  padding-left: ${({ $isHeading, $isIndented }) => ($isHeading ? 8 : $isIndented ? 42 : 26)}px;
  ${({ $isCompact }) => $isCompact && 'height: 20px;'}
  ${({ $isHighlighted, $isHeading }) => $isHighlighted && !$isHeading && css`${highlightedCss}`}
  ${({ $isHeading }) => $isHeading && headingCss}
`;

/**
 * Taken out of the flow, so that labels line up with or without a tick. At 6 pixels from the left
 * and 14 wide it ends at 20, short of the label at 26.
 */
const Check = styled(Icon)`
  position: absolute;
  left: 6px;
  color: ${({ theme }) => theme.starkAccentColor};
`;

/**
 * Takes all the free width, which pushes the caret to the right end.
 */
const Words = styled.span`
  flex: 1;
  overflow: hidden;
  text-overflow: ellipsis;
`;

const Caret = styled(Icon)`
  margin-left: 24px;
`;

/**
 * One pixel and two margins of 3 make the 7 of `kSeparatorHeight`, by which the menu's height is
 * reckoned; they have to change together.
 */
const Separator = styled.div`
  height: 1px;
  margin: 3px 6px;
  background: ${({ theme }) => theme.chromeBorderColor};
`;
