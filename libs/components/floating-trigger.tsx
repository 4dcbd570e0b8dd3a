/** The element that a popover, tooltip or menu belongs to: a child of the caller's, or a plain button around it. */
import { useMergeRefs } from '@floating-ui/react';
import { cloneElement, type HTMLProps, isValidElement, type ReactElement, type ReactNode, type Ref } from 'react';

export interface TriggerProps extends Omit<HTMLProps<HTMLElement>, 'ref' | 'children'> {
  /** The one child is the trigger. Its own properties win over those given here. */
  asChild?: boolean;
  children?: ReactNode;
  ref?: Ref<HTMLElement>;
}

interface FloatingTriggerProps extends TriggerProps {
  isOpen: boolean;
  references: Ref<HTMLElement>[];
  getReferenceProps(own?: HTMLProps<Element>): Record<string, unknown>;
}

type AnyElement = ReactElement<HTMLProps<Element> & { ref?: Ref<HTMLElement> }>;

export function FloatingTrigger({
  asChild = false,
  children,
  ref: ownRef,
  isOpen,
  references,
  getReferenceProps,
  ...rest
}: FloatingTriggerProps) {
  const child = asChild && isValidElement(children) ? (children as AnyElement) : undefined;
  const ref = useMergeRefs([...references, ownRef, child?.props.ref]);
  const state = { 'data-state': isOpen ? 'open' : 'closed' };
  if (child) {
    // What the child leaves open, such as its id, must not wipe out the one that names the menu.
    const given = Object.entries({ ...rest, ...child.props }).filter(([, value]) => value !== undefined);
    return cloneElement(child, { ...getReferenceProps(Object.fromEntries(given)), ref, ...state });
  }
  return (
    <button type="button" ref={ref} {...state} {...getReferenceProps(rest)}>
      {children}
    </button>
  );
}
