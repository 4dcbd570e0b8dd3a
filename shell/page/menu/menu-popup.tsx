import { autoUpdate, flip, offset, shift, size, useFloating } from '@floating-ui/react';
import { type ReactNode, useContext } from 'react';
import { createPortal } from 'react-dom';
import { Icon } from 'shell/page/icons';
import { ariaShortcut, combinationText } from 'shell/page/keys/combination';
import { styled } from 'styled-components';
import type { DrawnItem, Label } from './drawn-menu';
import { MenuContext } from './menu-context';
import { isUsable, type MenuPlace } from './menu-place';

interface MenuPopupProps {
  items: readonly DrawnItem[];
  label: string;
  /** The keys of the items that lead here; their number is the menu's level. */
  path: readonly string[];
  /** What is open; absent when this menu is not. */
  place: MenuPlace | undefined;
  /** The item that opens the menu. */
  children(reference: (element: HTMLElement | null) => void): ReactNode;
}

/** An item that opens a menu, and the menu while it is open. */
export function MenuPopup({ items, label, path, place, children }: MenuPopupProps) {
  const { layer, aim, go, choose } = useContext(MenuContext);
  const level = path.length;
  const { refs, floatingStyles } = useFloating({
    open: place !== undefined,
    strategy: 'fixed',
    transform: false,
    placement: level === 1 ? 'bottom-start' : 'right-start',
    middleware: [
      // A submenu's first item stands beside the item that opens it: past the border and padding of both menus.
      level === 1 ? offset(2) : offset({ mainAxis: 8, crossAxis: -6 }),
      level > 1 && flip({ crossAxis: false }),
      shift({ padding: 4 }),
      size({
        padding: 4,
        apply: ({ availableHeight, elements }) => {
          elements.floating.style.maxHeight = `${availableHeight}px`;
        },
      }),
    ],
    whileElementsMounted: autoUpdate,
  });

  const follow = (event: React.MouseEvent) => {
    event.stopPropagation(); // or the menu that this one belongs to would follow as well
    const over = (event.target as Element).closest<HTMLElement>('[data-place]')?.dataset.place;
    const item = items.find(({ key }) => placeName([...path, key]) === over);
    const openMenu = place && place.open > level ? placeName(place.path.slice(0, level + 1)) : undefined;
    const submenu = [...(layer?.children ?? [])].find(menu => (menu as HTMLElement).dataset.menuOf === openMenu);
    aim.follow({ x: event.clientX, y: event.clientY }, submenu?.getBoundingClientRect(), () => {
      if (!item || !isUsable(item)) go({ path, open: level }, 'pointer');
      else go({ path: [...path, item.key], open: item.kind === 'menu' ? level + 1 : level }, 'pointer');
    });
  };
  const unfollow = () => {
    aim.stop();
    if (place?.open === level) go({ path, open: level }, 'pointer');
  };

  return (
    <>
      {children(refs.setReference)}
      {place &&
        layer &&
        createPortal(
          <Popup
            ref={refs.setFloating}
            role="menu"
            aria-label={label}
            data-menu-of={placeName(path)}
            style={floatingStyles}
            onMouseDown={event => event.preventDefault()}
            onMouseMove={follow}
            onMouseLeave={unfollow}
          >
            {items.map(item => (
              <PopupItem key={item.key} item={item} path={path} place={place} onChoose={() => choose(item)} />
            ))}
          </Popup>,
          layer,
        )}
    </>
  );
}

interface PopupItemProps {
  item: DrawnItem;
  path: readonly string[];
  place: MenuPlace;
  onChoose(): void;
}

function PopupItem({ item, path, place, onChoose }: PopupItemProps) {
  const { system, go } = useContext(MenuContext);
  if (item.kind === 'separator') return <Separator role="separator" />;
  const itemPath = [...path, item.key];
  const isHighlighted = place.path[path.length] === item.key;
  const shared = {
    'aria-disabled': !item.enabled || undefined,
    'data-menu-id': item.item.menuId,
    'data-place': placeName(itemPath),
    $highlighted: isHighlighted,
    tabIndex: -1,
  };
  if (item.kind === 'menu') {
    const isOpen = isHighlighted && place.open > path.length;
    const open = () => item.enabled && go({ path: itemPath, open: itemPath.length }, 'pointer');
    return (
      <MenuPopup items={item.items} label={item.label.text} path={itemPath} place={isOpen ? place : undefined}>
        {reference => (
          <Row ref={reference} role="menuitem" aria-haspopup="menu" aria-expanded={isOpen} onClick={open} {...shared}>
            <LabelText label={item.label} />
            <Icon name="chevronRight" size={12} />
          </Row>
        )}
      </MenuPopup>
    );
  }
  const { checked } = item.item;
  const isCheckable = item.item.type === 'checkbox' || checked !== undefined;
  return (
    <Row
      role={isCheckable ? 'menuitemcheckbox' : 'menuitem'}
      aria-checked={isCheckable ? checked === true : undefined}
      aria-keyshortcuts={item.accelerator && ariaShortcut(item.accelerator, system)}
      // The release runs the item, so that one can press on the bar, drag and let go here.
      onMouseUp={event => event.button === 0 && onChoose()}
      onClick={onChoose}
      {...shared}
    >
      {checked && <Check name="check" size={14} />}
      <LabelText label={item.label} />
      {item.accelerator && <Accelerator aria-hidden>{combinationText(item.accelerator, system)}</Accelerator>}
    </Row>
  );
}

export function LabelText({ label: { text, letterAt } }: { label: Label }) {
  const { lettersShown } = useContext(MenuContext);
  if (letterAt === undefined || !lettersShown) return <Words>{text}</Words>;
  return (
    <Words>
      {text.slice(0, letterAt)}
      <u>{text[letterAt]}</u>
      {text.slice(letterAt + 1)}
    </Words>
  );
}

/** Names a place in the menus in an attribute. */
export function placeName(path: readonly string[]): string {
  return path.join('\n');
}

const Popup = styled.div`
  box-sizing: border-box;
  width: max-content;
  min-width: 220px;
  max-width: min(480px, calc(100vw - 8px));
  padding: 5px;
  overflow: hidden auto;
  scrollbar-width: thin;
  scrollbar-color: var(--scrollbarThumb) transparent;
  background: var(--chromeColor);
  border: 1px solid var(--chromeBorderColor);
  border-radius: var(--popupBorderRadius);
  box-shadow: var(--popup-shadow);
  outline: 0;
`;

const Row = styled.div<{ $highlighted: boolean }>`
  position: relative;
  display: flex;
  align-items: center;
  gap: 24px;
  height: 26px;
  padding: 0 8px 0 26px;
  border-radius: 3px;
  outline: 0;
  white-space: nowrap;
  color: ${({ $highlighted }) => ($highlighted ? 'var(--textColor-4)' : 'var(--lightTextColor)')};
  background: ${({ $highlighted }) => ($highlighted ? 'var(--itemHighlightColor)' : 'none')};
  &[aria-disabled] {
    opacity: 0.5;
  }
`;

const Words = styled.span`
  flex: 1;
  overflow: hidden;
  text-overflow: ellipsis;
  line-height: 20px;
  u {
    text-decoration-thickness: 1px;
    text-underline-offset: 2px;
  }
`;

const Check = styled(Icon)`
  position: absolute;
  left: 6px;
  color: var(--accentHigh-ink);
`;

const Accelerator = styled.span`
  flex: none;
  margin-left: 24px;
  font-size: 12px;
  color: var(--textColor-1);
  [role^='menuitem']:focus & {
    color: inherit;
  }
`;

const Separator = styled.div`
  height: 1px;
  margin: 3px 6px;
  background: var(--chromeBorderColor);
`;
