/** A menu that drops from its trigger, with menus inside it. All act as one: a chosen item closes them together. */
import { FloatingFocusManager, FloatingList, FloatingNode, FloatingPortal, FloatingTree } from '@floating-ui/react';
import { createContext, type ReactNode, useContext } from 'react';
import { FloatingOverlayWrapper } from '../floating-overlay-wrapper';
import { FloatingTrigger, type TriggerProps } from '../floating-trigger';
import { floatingRootOf } from '../portal';
import { MenuPanel } from './menu-parts';
import { type DropdownMenuOptions, type DropdownMenuState, MenuContext, useDropdownMenu } from './use-dropdown-menu';

/**
 * Has no default state, so that a part used outside a dropdown can be told from one inside a
 * closed dropdown.
 */
const DropdownRootMenuContext = createContext<DropdownMenuState | undefined>(undefined);

export function useDropdownRootMenuContext(): DropdownMenuState {
  const state = useContext(DropdownRootMenuContext);
  if (!state) throw new Error('Dropdown components must be wrapped in <DropdownMenu />');
  return state;
}

interface DropdownMenuProps extends DropdownMenuOptions {
  /** A `DropdownTrigger` and a `DropdownRootMenu`. */
  children?: ReactNode;
}

/**
 * Each dropdown has a tree of its own. Items announce a click on the events of their tree, so a
 * choice here is not heard by another dropdown.
 */
export const DropdownMenu = (props: DropdownMenuProps) => (
  <FloatingTree>
    <DropdownMenuComponent {...props} />
  </FloatingTree>
);

/** Its state is a node of the tree, so it stands inside one. */
export function DropdownMenuComponent({ children, ...options }: DropdownMenuProps) {
  // The hook's node id has to be the one given to `FloatingNode`, since that is how menus further
  // in find their parent in the tree.
  const menu = useDropdownMenu(options);
  return (
    <FloatingNode id={menu.nodeId}>
      <DropdownRootMenuContext value={menu}>{children}</DropdownRootMenuContext>
    </FloatingNode>
  );
}

/**
 * The button goes to two refs. `setReference` makes it the element that the menu is placed by, and
 * the root menu also picks its portal from it.
 */
export function DropdownTrigger(props: TriggerProps) {
  const { refs, item, isOpen, getReferenceProps } = useDropdownRootMenuContext();
  return (
    <FloatingTrigger
      {...props}
      isOpen={isOpen}
      references={[refs.setReference, item.ref]}
      getReferenceProps={getReferenceProps}
    />
  );
}

interface DropdownRootMenuProps {
  className?: string;
  children?: ReactNode;
}

/**
 * Gives its state out once more as `MenuContext`, which is what the items read. The list around
 * them collects their elements and labels in the refs of the state, and a press on the overlay
 * closes the menu through `onOpenChange` with its reason. The focus manager is not modal, so focus
 * is not trapped inside.
 */
export function DropdownRootMenu({ className, children }: DropdownRootMenuProps) {
  const menu = useDropdownRootMenuContext();
  const { context, refs, isOpen, overlay } = menu;
  // Stands after the hook, which has to run at every render. A closed menu has no items mounted,
  // so they register anew at each opening.
  if (!isOpen) return null;
  return (
    <MenuContext value={menu}>
      <FloatingList elementsRef={menu.elementsRef} labelsRef={menu.labelsRef}>
        <FloatingPortal root={floatingRootOf(refs.domReference.current)}>
          <FloatingOverlayWrapper
            overlay={overlay}
            onPress={event => context.onOpenChange(false, event, 'outside-press')}
          >
            <FloatingFocusManager context={context} modal={false}>
              <MenuPanel menu={menu} className={className}>
                {children}
              </MenuPanel>
            </FloatingFocusManager>
          </FloatingOverlayWrapper>
        </FloatingPortal>
      </FloatingList>
    </MenuContext>
  );
}
