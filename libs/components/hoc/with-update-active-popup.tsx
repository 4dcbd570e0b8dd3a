/*
 * Enters a popup in the UI store when `show` turns true and takes it out when the popup closes,
 * `show` turns false or the component unmounts. The token from the push ties that entry to the
 * `onClose` and `isModal` handed to the wrapped component.
 */
import { getUIStore } from 'libs/varn-state/ui-store-access';
import type { PopupDescriptor } from 'libs/varn-state/ui-store-mixins';
import { type ComponentType, useLayoutEffect, useState } from 'react';
import { getDisplayName } from './get-display-name';

interface Handed {
  onClose(dismissedByEscapeKey?: boolean): void;
  /** While the popup is listed and only its own buttons may close it. */
  isModal(): boolean;
}

interface OwnProps {
  show?: boolean;
  onClose?(dismissedByEscapeKey?: boolean): void;
}

/** Lists a popup among the window's active ones while it is shown. */
export const withUpdateActivePopup =
  (descriptor: PopupDescriptor) =>
  <P extends object>(Wrapped: ComponentType<P>): ComponentType<Omit<P, keyof Handed> & OwnProps> => {
    const WithUpdateActivePopup = (props: OwnProps) => {
      const { show = false, onClose } = props;
      const [token, setToken] = useState<string>();

      useLayoutEffect(() => {
        const store = show ? getUIStore() : undefined;
        // Without a store nothing is listed: `token` stays undefined and `isModal` gives false.
        if (!store) return;
        const pushed = store.pushActivePopup(descriptor);
        setToken(pushed);
        return () => {
          store.removeActivePopup(pushed);
          setToken(undefined);
        };
      }, [show]);

      const handed: Handed = {
        // The entry goes before the owner is told. If the owner leaves `show` true, the effect
        // does not run again and the popup stays unlisted.
        onClose: dismissedByEscapeKey => {
          if (token) getUIStore()?.removeActivePopup(token);
          setToken(undefined);
          onClose?.(dismissedByEscapeKey);
        },
        // A descriptor that leaves the flag out does not make the popup modal, as only an explicit
        // false counts.
        isModal: () => token !== undefined && descriptor.dismissibleByOverlay === false,
      };
      return <Wrapped {...(props as P)} {...handed} />;
    };
    WithUpdateActivePopup.displayName = `withUpdateActivePopup(${getDisplayName(Wrapped)})`;
    return WithUpdateActivePopup as ComponentType<Omit<P, keyof Handed> & OwnProps>;
  };
