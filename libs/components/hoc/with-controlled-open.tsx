import type { OwnsPopup } from 'libs/varn-state/ui-store-mixins';
import { observer } from 'mobx-react-lite';
import type { ComponentType } from 'react';
import { accessUIStorePopups, type PopupAccess } from '../active-popups';
import { getDisplayName } from './get-display-name';

type Popups = OwnsPopup | undefined;

interface ControlledOpenOptions<Model, Navigator> {
  /** Whether the popup should be open now. Without it the button decides by itself. */
  show?(model: Model, popups: Popups): boolean;
  onUserOpen?(model: Model, popups: Popups): void;
  onUserClose?(model: Model, popups: Popups): void;
  /** Once the popup shows its first tab. */
  onDidOpen?(model: Model, firstViewModel: unknown, popups: Popups, navigator: Navigator): void;
  popupAccess?: PopupAccess;
}

interface HandedToButton<Navigator> {
  show?: boolean;
  onOpen?(): void;
  onClose?(): void;
  onDidOpen?(firstViewModel: unknown, navigator: Navigator): void;
}

/** Lets the program open and close the popup of a button as well as the user, through the stack of active popups. */
export const withControlledOpen =
  <Model, Navigator = unknown>(options: ControlledOpenOptions<Model, Navigator> = {}) =>
  <P extends { model: Model } & HandedToButton<Navigator>>(
    Button: ComponentType<P>,
  ): ComponentType<Omit<P, keyof HandedToButton<Navigator>>> => {
    const { popupAccess = accessUIStorePopups } = options;
    const WithControlledOpen = observer((props: { model: Model }) => {
      const { model } = props;
      const handed: HandedToButton<Navigator> = {
        show: options.show?.(model, popupAccess()),
        onOpen: () => options.onUserOpen?.(model, popupAccess()),
        onClose: () => options.onUserClose?.(model, popupAccess()),
        onDidOpen: (first, navigator) => options.onDidOpen?.(model, first, popupAccess(), navigator),
      };
      return <Button {...(props as unknown as P)} {...handed} />;
    });
    WithControlledOpen.displayName = `withControlledOpen(${getDisplayName(Button)})`;
    return WithControlledOpen as unknown as ComponentType<Omit<P, keyof HandedToButton<Navigator>>>;
  };
