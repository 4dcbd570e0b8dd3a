/** The state of one menu of a dropdown: its root menu, or a submenu inside it. All menus of a dropdown form one tree. */
import {
  autoUpdate,
  type FloatingTreeType,
  flip,
  hide,
  offset,
  type Placement,
  safePolygon,
  shift,
  size,
  type UseInteractionsReturn,
  useClick,
  useFloating,
  useFloatingNodeId,
  useFloatingParentNodeId,
  useFloatingTree,
  useHover,
  useInteractions,
  useListItem,
  useListNavigation,
  useRole,
  useTypeahead,
} from '@floating-ui/react';
import { createContext, useContext, useEffect, useRef, useState } from 'react';
import type { OverlayOptions } from '../floating-overlay-wrapper';

export interface DropdownMenuOptions {
  /**
   * Heeded by a root menu alone: a submenu is placed at `right-start` whatever stands here.
   */
  rootMenuPlacement?: Placement;
  /**
   * Handed through unchanged in the hook's result; nothing in the hook depends on it.
   */
  overlay?: OverlayOptions;
  /** The menu is never narrower than its trigger. */
  menuWidthMatchesTriggerWidth?: boolean;
}

/** What an open menu gives its items. */
export interface MenuContextValue {
  /**
   * Null while no item is active.
   */
  activeIndex: number | null;
  setActiveIndex(index: number | null): void;
  getItemProps: UseInteractionsReturn['getItemProps'];
  setHasFocusInside(hasFocus: boolean): void;
  isOpen: boolean;
}

/**
 * The defaults are what a root menu finds as its `parent`. Since they do nothing, callers can use
 * `parent` without asking whether there is one.
 */
export const MenuContext = createContext<MenuContextValue>({
  activeIndex: null,
  setActiveIndex: () => undefined,
  getItemProps: () => ({}),
  setHasFocusInside: () => undefined,
  isOpen: false,
});

/** An item was chosen somewhere; a menu opened. */
export const FloatingTreeEventIds = { click: 'click', menuOpen: 'menuopen' } as const;

/**
 * `parentId` is null when the menu that opened is a root menu.
 */
interface MenuOpenEvent {
  parentId: string | null;
  nodeId: string;
}

const kGapPixels = 4;
const kSubmenuDelayMs = 75;

export function useDropdownMenu({
  rootMenuPlacement = 'bottom',
  overlay = { active: true, lockScroll: false },
  menuWidthMatchesTriggerWidth = false,
}: DropdownMenuOptions = {}) {
  const [isOpen, setIsOpen] = useState(false);
  const [hasFocusInside, setHasFocusInside] = useState(false);
  const [activeIndex, setActiveIndex] = useState<number | null>(null);
  // Both lists are filled by the `FloatingList` around the items and share its indexes: list
  // navigation moves through the elements, typeahead searches the labels.
  const elementsRef = useRef<(HTMLElement | null)[]>([]);
  const labelsRef = useRef<(string | null)[]>([]);
  const parent = useContext(MenuContext);
  const tree = useFloatingTree();
  const nodeId = useFloatingNodeId();
  const parentId = useFloatingParentNodeId();
  const item = useListItem();
  // Decides placement, offset and the ways of opening below. It comes from the floating tree, not
  // from `MenuContext`, so a submenu must be drawn within its parent's `FloatingNode`.
  const isSubmenu = parentId != null;

  // The order of the middleware matters: `flip` and `shift` judge the place that `offset` has
  // already moved. For a submenu at `right-start`, that is 4 pixels to the right of its item and 4
  // pixels up.
  const { floatingStyles, refs, context, middlewareData } = useFloating<HTMLElement>({
    nodeId,
    open: isOpen,
    onOpenChange: setIsOpen,
    placement: isSubmenu ? 'right-start' : rootMenuPlacement,
    strategy: 'fixed',
    transform: false,
    middleware: [
      // A submenu's first item stands beside the item that opens it.
      offset({ mainAxis: kGapPixels, alignmentAxis: isSubmenu ? -kGapPixels : 0 }),
      flip(),
      shift(),
      menuWidthMatchesTriggerWidth &&
        size({
          // Sets a minimum only: with a trigger 180 pixels wide the menu gets `180px`, and wider
          // items can still stretch it.
          apply: ({ rects, elements }) => {
            elements.floating.style.minWidth = `${rects.reference.width}px`;
          },
        }),
      hide(),
    ],
    whileElementsMounted: autoUpdate,
  });

  // A submenu opens under a resting mouse after 75 ms, and `safePolygon` keeps it open while the
  // pointer crosses towards it. Its click handling therefore ignores the mouse, and without
  // `toggle` a further press does not close it again. A root menu has no hover and toggles at
  // mousedown.
  const interactions = useInteractions([
    useHover(context, {
      enabled: isSubmenu,
      delay: { open: kSubmenuDelayMs },
      handleClose: safePolygon({ blockPointerEvents: true }),
    }),
    useClick(context, { event: 'mousedown', toggle: !isSubmenu, ignoreMouse: isSubmenu }),
    useRole(context, { role: 'menu' }),
    useListNavigation(context, {
      listRef: elementsRef,
      activeIndex,
      nested: isSubmenu,
      onNavigate: setActiveIndex,
      loop: true,
    }),
    useTypeahead(context, {
      listRef: labelsRef,
      activeIndex,
      // Letters typed while the menu is closed must not move the active item.
      onMatch: index => isOpen && setActiveIndex(index),
    }),
  ]);

  useTreeEvents(tree, { nodeId, parentId, isOpen, close: () => setIsOpen(false) });

  return {
    isOpen,
    setIsOpen,
    hasFocusInside,
    setHasFocusInside,
    activeIndex,
    setActiveIndex,
    elementsRef,
    labelsRef,
    parent,
    tree,
    nodeId,
    item,
    floatingStyles,
    refs,
    context,
    middlewareData,
    ...interactions,
    overlay,
  };
}

export type DropdownMenuState = ReturnType<typeof useDropdownMenu>;

interface TreeNode {
  nodeId: string | undefined;
  parentId: string | null;
  isOpen: boolean;
  close(): void;
}

/** A chosen item closes the whole tree, and a menu that opens closes its open siblings. */
function useTreeEvents(tree: FloatingTreeType | null, { nodeId, parentId, isOpen, close }: TreeNode): void {
  // `close` is new at each render but is no dependency: it only calls a state setter, which React
  // keeps the same, so an older one works as well.
  useEffect(() => {
    if (!tree) return;
    const closeForSibling = (event: MenuOpenEvent) => {
      // Say menu A holds B and C, and C opens: B has the same parent and closes, C recognises its
      // own id and stays, and A stays because its parent is another. Without the first test a menu
      // would close itself on opening.
      if (event.nodeId !== nodeId && event.parentId === parentId) close();
    };
    tree.events.on(FloatingTreeEventIds.click, close);
    tree.events.on(FloatingTreeEventIds.menuOpen, closeForSibling);
    return () => {
      tree.events.off(FloatingTreeEventIds.click, close);
      tree.events.off(FloatingTreeEventIds.menuOpen, closeForSibling);
    };
  }, [tree, nodeId, parentId]);

  // Announces opening alone; closing emits nothing. Outside a floating tree there is nobody to
  // tell.
  useEffect(() => {
    if (isOpen) tree?.events.emit(FloatingTreeEventIds.menuOpen, { parentId, nodeId });
  }, [tree, isOpen, nodeId, parentId]);
}
