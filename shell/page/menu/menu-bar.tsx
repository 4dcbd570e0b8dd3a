/*
 * Draws the application menu as a bar with popups and steers it by pointer and keyboard. Its state
 * is one `MenuPlace`: a path of item keys and how many menus are open along it, or undefined while
 * the menus are not in use. Handlers work out the next place and pass it to `go`; after the render
 * a layout effect focuses the element whose `data-place` matches. `leave` closes everything and
 * returns the focus to where it was before the bar took it, and `choose` runs an item only after
 * that.
 */
import { endTyping } from 'libs/components/settle-typing';
import { PointerAim } from 'libs/varn-dom/pointer-aim';
import {
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { createGlobalStyle, styled } from 'styled-components';
import { watchAccessKeys } from './access-keys';
import type { ApplicationMenu } from './application-menu';
import type { DrawnItem } from './drawn-menu';
import { MenuContext } from './menu-context';
import {
  byLetter,
  closeOne,
  highlighted,
  keptPlace,
  type MenuPlace,
  moveAlongBar,
  moveWithin,
  openHighlighted,
} from './menu-place';
import { LabelText, MenuPopup, placeName } from './menu-popup';

/**
 * Draws the application menu at the top of the main window, into the page's "menu-bar" element, and gives the page below
 * it its room. Returns what removes it.
 */
export function installMenuBar(element: HTMLElement, menu: ApplicationMenu): () => void {
  const root = createRoot(element);
  root.render(<MenuBar menu={menu} />);
  return () => root.unmount();
}

const nowhere: MenuPlace = { path: [], open: 0 };

export function MenuBar({ menu }: { menu: ApplicationMenu }) {
  // React needs the same snapshot until the store changes. `getDrawn` returns the array that `set`
  // stored, so it does not set off render after render.
  const bar = useSyncExternalStore(menu.subscribe, menu.getDrawn);
  const [wantedPlace, setPlace] = useState<MenuPlace>();
  // Worked out in each render, so a rebuilt menu takes effect at once and not one effect later.
  const place = wantedPlace && keptPlace(bar, wantedPlace);
  const [lettersShown, showLetters] = useState(false);
  // State and not a ref, since the context has to be handed out anew once the element exists.
  const [layer, setLayer] = useState<HTMLElement | null>(null);
  const element = useRef<HTMLDivElement>(null);
  const formerFocus = useRef<Element | null>(null);
  const ledBy = useRef<'pointer' | 'keyboard'>('keyboard');
  // `go`, `leave` and the access key callbacks outlive a render. Through this ref they see the bar
  // and place drawn last, not those of the render that made them.
  const latest = useRef({ bar, place });
  useLayoutEffect(() => {
    latest.current = { bar, place };
  });

  const go = useCallback((next: MenuPlace, by: 'pointer' | 'keyboard' = 'keyboard') => {
    const active = document.activeElement;
    // Only a focus outside the bar is noted. Steps from item to item would otherwise replace it,
    // and `leave` would return the focus to a menu item.
    if (!element.current?.contains(active)) formerFocus.current = active;
    ledBy.current = by;
    setPlace(next);
  }, []);

  /** Items act on whatever has the focus, so it is back in its place before anything else happens. */
  const leave = useCallback(() => {
    // Draws the closed menus before going on. The layout effect runs with it, so
    // `latest.current.place` is undefined afterwards and a second `choose` does nothing.
    flushSync(() => {
      setPlace(undefined);
      showLetters(false);
    });
    const target = formerFocus.current;
    formerFocus.current = null;
    if (target instanceof HTMLElement || target instanceof SVGElement) target.focus({ preventScroll: true });
    const active = document.activeElement;
    // The former element may be gone, or be one that takes no focus, such as the body. The bar
    // must not keep the keyboard then.
    if (active instanceof HTMLElement && element.current?.contains(active)) active.blur();
  }, []);

  const choose = useCallback(
    (item: DrawnItem) => {
      if (!latest.current.place || item.kind !== 'item' || !item.enabled) return;
      leave();
      // Between the two calls on purpose: before `leave`, the text field would get the focus back
      // afterwards; after `run`, the item would start while the field still has the keyboard.
      if (item.item.endsTyping) endTyping(document);
      menu.run(item.item);
    },
    [leave, menu],
  );

  useEffect(() => {
    menu.openByLetter = letter => {
      const found = byLetter(latest.current.bar, nowhere, letter);
      if (!found) return false;
      showLetters(true);
      go(openHighlighted(latest.current.bar, found.place));
      return true;
    };
    const ending = watchAccessKeys(window, {
      // An open menu takes them, also when Alt comes up.
      showLetters: shown => showLetters(shown || latest.current.place !== undefined),
      focusBar: () => {
        // Alt and F10 work as a switch: pressed again while the bar is in use, they leave it.
        if (latest.current.place) return leave();
        showLetters(true);
        go(moveWithin(latest.current.bar, nowhere, 'first'));
      },
    });
    return () => {
      menu.openByLetter = undefined;
      ending();
    };
  }, [menu, go, leave]);

  const isLost = wantedPlace !== undefined && place === undefined;
  useEffect(() => {
    // A rebuilt menu no longer has what was open. Not from within the effect: leaving draws at once.
    if (isLost) queueMicrotask(leave);
  }, [isLost, leave]);

  const isActive = place !== undefined;
  useEffect(() => {
    if (!isActive) return;
    const leaveOutside = (event: Event) => {
      if (!(event.target instanceof Node && element.current?.contains(event.target))) leave();
    };
    // In the capture phase the menus close, and the focus returns, before the pressed element
    // handles the event.
    window.addEventListener('pointerdown', leaveOutside, true);
    window.addEventListener('blur', leave);
    return () => {
      window.removeEventListener('pointerdown', leaveOutside, true);
      window.removeEventListener('blur', leave);
    };
  }, [isActive, leave]);

  // The focus goes with the highlight, so that assistance reads the item out.
  const focused = place && placeName(place.path.slice(0, place.open + 1));
  // With three keys in the path and `open` 1, `focused` covers the first two, so the focus is on
  // an item of the one open menu. Depending on the name keeps renders that do not move the
  // highlight from focusing again.
  useLayoutEffect(() => {
    if (focused === undefined) return;
    const candidates = element.current?.querySelectorAll<HTMLElement>('[data-place]') ?? [];
    // Compared here and not in the selector, because keys may come from labels and could hold
    // characters that need escaping.
    const target = [...candidates].find(candidate => candidate.dataset.place === focused);
    // Scrolling under the pointer would bring another item beneath it; the keyboard needs its item
    // scrolled into view.
    target?.focus({ preventScroll: ledBy.current === 'pointer' });
  }, [focused]);

  const type = (letter: string) => {
    const found = place && byLetter(bar, place, letter);
    if (!found) return;
    const item = highlighted(bar, found.place);
    // A letter that belongs to one item runs it or opens its submenu. A shared letter only moves
    // the highlight, and Enter decides.
    if (found.only && item?.kind === 'item') choose(item);
    else go(found.only ? openHighlighted(bar, found.place) : found.place);
  };

  const onKeyDown = (event: React.KeyboardEvent) => {
    // `watchAccessKeys` deals with Alt and F10, and a modifier pressed alone does not yet tell
    // which shortcut will follow.
    if (!place || ['Alt', 'F10', 'Control', 'Shift', 'Meta'].includes(event.key)) return;
    // These are no access letters: whoever presses a shortcut means it, as to mark what is being recorded.
    if (event.ctrlKey || event.metaKey || /^F\d+$/.test(event.key)) return leave();
    // While the menus have the keyboard, no other key means anything to the rest of the program.
    event.preventDefault();
    event.stopPropagation();
    showLetters(true);
    const item = highlighted(bar, place);
    switch (event.key) {
      case 'ArrowDown':
        return go(place.open === 0 ? openHighlighted(bar, place) : moveWithin(bar, place, 'next'));
      case 'ArrowUp':
        return go(place.open === 0 ? openHighlighted(bar, place, 'last') : moveWithin(bar, place, 'previous'));
      case 'ArrowRight':
        return go(
          place.open > 0 && item?.kind === 'menu' ? openHighlighted(bar, place) : moveAlongBar(bar, place, 'next'),
        );
      case 'ArrowLeft':
        // From a submenu, Left closes just that one. With one menu open, or none, it moves to the
        // previous menu in the bar.
        return go((place.open > 1 && closeOne(place)) || moveAlongBar(bar, place, 'previous'));
      case 'Home':
        return go(moveWithin(bar, place, 'first'));
      case 'End':
        return go(moveWithin(bar, place, 'last'));
      case 'Escape': {
        const outer = closeOne(place);
        // Whoever opened the menu with the pointer never sent the keyboard into the bar.
        const isOut = !outer || (outer.open === 0 && ledBy.current === 'pointer');
        return isOut ? leave() : go(outer);
      }
      // The default is prevented above, so the focus returns to its former place and does not move
      // on from there.
      case 'Tab':
        return leave();
      case 'Enter':
      case ' ':
        return item?.kind === 'item' ? choose(item) : go(openHighlighted(bar, place));
      default:
        // Named keys such as `Delete` have longer names; only a single character can be an access
        // letter.
        if (event.key.length === 1) type(event.key);
    }
  };

  const aim = useMemo(() => new PointerAim(), []);
  const { system } = menu;
  const context = useMemo(
    () => ({ system, lettersShown, layer, aim, go, choose }),
    [system, lettersShown, layer, aim, go, choose],
  );

  return (
    <MenuContext value={context}>
      <PageBelowBar />
      <Frame ref={element} onKeyDown={onKeyDown}>
        <Bar role="menubar" aria-label="Application menu">
          {bar.map(
            item => item.kind === 'menu' && <BarMenu key={item.key} item={item} place={place} onLeave={leave} />,
          )}
        </Bar>
        <div ref={setLayer} />
      </Frame>
    </MenuContext>
  );
}

interface BarMenuProps {
  item: Extract<DrawnItem, { kind: 'menu' }>;
  place: MenuPlace | undefined;
  onLeave(): void;
}

function BarMenu({ item, place, onLeave }: BarMenuProps) {
  const { go } = useContext(MenuContext);
  // The bar can highlight a menu without opening it, with `open` at 0.
  const isOpen = place !== undefined && place.open > 0 && place.path[0] === item.key;
  const open = () => {
    // The path ends at the menu itself, so it opens with none of its items highlighted and the
    // focus on its button.
    if (item.enabled) go({ path: [item.key], open: 1 }, 'pointer');
  };
  return (
    <MenuPopup items={item.items} label={item.label.text} path={[item.key]} place={isOpen ? place : undefined}>
      {reference => (
        <BarButton
          ref={reference}
          type="button"
          role="menuitem"
          aria-haspopup="menu"
          aria-expanded={isOpen}
          aria-disabled={!item.enabled || undefined}
          data-menu-id={item.item.menuId}
          data-place={item.key}
          tabIndex={-1}
          onMouseDown={event => {
            event.preventDefault(); // the press would take the focus before it is noted
            if (event.button !== 0) return;
            if (isOpen) onLeave();
            else open();
          }}
          onMouseEnter={() => {
            // Hovering changes menus only while one is open; otherwise crossing the bar does
            // nothing.
            if (place && place.open > 0 && !isOpen) open();
          }}
          onClick={event => {
            if (event.detail === 0 && !isOpen) open(); // assistance clicks without a press
          }}
        >
          <LabelText label={item.label} />
        </BarButton>
      )}
    </MenuPopup>
  );
}

/** The portals still begin at the window's corner, so that window coordinates stay true. */
const PageBelowBar = createGlobalStyle`
  body { box-sizing: border-box; padding-top: var(--menu-bar-height); }
  #reactMain { position: relative; }
`;

const Frame = styled.div`
  position: fixed;
  inset: 0 0 auto 0;
  z-index: 1000000000;
  font: 400 var(--fontSize) / 1 var(--font);
  cursor: default;
  user-select: none;
`;

/**
 * `Frame` is fixed and takes no room in the page, so the body's padding in `PageBelowBar` must use
 * the same height variable.
 */
const Bar = styled.div`
  box-sizing: border-box;
  height: var(--menu-bar-height);
  display: flex;
  align-items: center;
  padding: 0 4px;
  overflow-x: auto;
  scrollbar-width: none;
  background: var(--chromeColor);
  border-bottom: 1px solid var(--chromeBorderColor);
`;

/**
 * The disabled rule stands last because it is as specific as those for hover and focus and has to
 * win over them. With `aria-disabled` the button can still take the focus, as `disabled` would not
 * allow.
 */
const BarButton = styled.button`
  flex: none;
  height: 22px;
  margin: 0;
  padding: 0 9px;
  border: 0;
  border-radius: var(--radius);
  background: none;
  color: var(--lightTextColor);
  font: inherit;
  white-space: nowrap;
  outline: 0;
  &:hover {
    background: var(--subtleItemHighlightColor);
  }
  &:focus,
  &[aria-expanded='true'] {
    background: var(--itemHighlightColor);
    color: var(--textColor-4);
  }
  &[aria-disabled] {
    opacity: 0.5;
    background: none;
  }
`;
