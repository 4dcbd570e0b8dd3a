import { useCallback, useEffect, useState } from 'react';
import { AppModalAccess } from './components/app-modal-access';

let access = new AppModalAccess();

export const getAppModalAccess = (): AppModalAccess => access;

/** Returns what puts the one before back. */
export function setAppModalAccess(newAccess: AppModalAccess): () => void {
  const before = access;
  access = newAccess;
  return () => {
    access = before;
  };
}

/** The open state of a popup that closes when an application modal opens. */
export function usePopupOpen(isInitiallyOpen = false): [isOpen: boolean, setIsOpen: (isOpen: boolean) => void] {
  const [isOpen, setIsOpen] = useState(isInitiallyOpen);
  useEffect(() => {
    if (isInitiallyOpen) access.setActiveModalSetter(setIsOpen);
  }, [isInitiallyOpen]);
  const setAndRegister = useCallback((open: boolean) => {
    setIsOpen(open);
    access.setActiveModalSetter(open ? setIsOpen : undefined);
  }, []);
  return [isOpen, setAndRegister];
}
