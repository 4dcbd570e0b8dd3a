/** Mixins that keep the view models of properties popups in step with the window's stack of active popups. */
import type { Constructor } from 'libs/varn-mixins/constructor';
import { isPropertiesPanelsContainer } from 'libs/varn-properties/models/panels-container';
import type { PopupDescriptor } from 'libs/varn-state/ui-store-mixins';
import { reaction } from 'mobx';
import { accessUIStorePopups, type PopupAccess } from './active-popups';

interface ShownViewModel {
  onDidFirstShow?(container: unknown): void;
  onDidHide?(): void;
  dispose?(): void;
}

interface ControlledPopupOptions<ViewModel> {
  /** What stands for the view model on the stack. */
  onOpen(viewModel: ViewModel): PopupDescriptor | undefined;
  accessActivePopup?: PopupAccess;
}

/** Lists a popup when it is first shown, unless whoever opened it has, and takes it off the list when it hides. */
export const withControlledPopup =
  <ViewModel extends object>({ onOpen, accessActivePopup = accessUIStorePopups }: ControlledPopupOptions<ViewModel>) =>
  <Base extends Constructor<ViewModel & ShownViewModel>>(BaseClass: Base): Base & Constructor<{ token?: string }> =>
    // The base is only known to be some view model, which the compiler cannot derive from.
    class extends (BaseClass as unknown as Constructor<ShownViewModel>) {
      token: string | undefined;

      override onDidFirstShow(container: unknown): void {
        super.onDidFirstShow?.(container);
        const popups = accessActivePopup();
        if (!popups) return;
        const own = onOpen(this as unknown as ViewModel);
        const listed = own && popups.find(value => value?.type === own.type);
        this.token = listed?.token ?? popups.pushActivePopup(own as PopupDescriptor);
      }

      override onDidHide(): void {
        super.onDidHide?.();
        if (this.token) accessActivePopup()?.removeActivePopup(this.token);
      }
    } as unknown as Base & Constructor<{ token?: string }>;

interface SubPropertiesOptions<ViewModel> {
  /** The `type` of the active popup that selects the tab. */
  propertiesType: string;
  subPropertiesInfo: { model(viewModel: ViewModel): unknown; id: string };
  accessActivePopup?: PopupAccess;
}

/** Switches a properties panel to one of its tabs when a popup of a certain type becomes the active one. */
export const withControlledSubProperties =
  <ViewModel extends object>({
    propertiesType,
    subPropertiesInfo,
    accessActivePopup = accessUIStorePopups,
  }: SubPropertiesOptions<ViewModel>) =>
  <Base extends Constructor<ViewModel & ShownViewModel>>(BaseClass: Base): Base =>
    class extends (BaseClass as unknown as Constructor<ShownViewModel>) {
      private panels: unknown;
      private readonly stopFollowing: () => void;

      // biome-ignore lint/suspicious/noExplicitAny: the language asks it of mixins
      constructor(...args: any[]) {
        super(...args);
        const popups = accessActivePopup();
        this.stopFollowing = popups
          ? reaction(
              () => popups.activePopup?.type,
              type => {
                const { panels } = this;
                if (type !== propertiesType || !isPropertiesPanelsContainer(panels)) return;
                panels.navigateTo(subPropertiesInfo.model(this as unknown as ViewModel), subPropertiesInfo.id);
              },
            )
          : () => undefined;
      }

      override onDidFirstShow(container: unknown): void {
        super.onDidFirstShow?.(container);
        this.panels = container;
      }

      override dispose(): void {
        super.dispose?.();
        this.stopFollowing();
      }
    } as unknown as Base;
