/** A panel that opens beside its trigger, with an arrow between them. It draws nothing itself. */
import { createContext, type ReactNode, useContext } from 'react';
import { type PopoverOptions, type PopoverState, usePopover } from './use-popover';

const PopoverContext = createContext<PopoverState | undefined>(undefined);

export function usePopoverContext(): PopoverState {
  const state = useContext(PopoverContext);
  if (!state) throw new Error('Popover components must be wrapped in <Popover />');
  return state;
}

export const Popover = ({ children, ...options }: PopoverOptions & { children?: ReactNode }) => (
  <PopoverContext value={usePopover(options)}>{children}</PopoverContext>
);
