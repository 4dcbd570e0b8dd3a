import type { Constructor } from 'libs/varn-mixins/constructor';
import { isPropertiesPanelsContainer, type PropertiesPanelsContainer } from './panels-container';

interface Base {
  onDidFirstShow?(container?: PropertiesPanelsContainer): void;
  dispose(): void;
}

/** Makes a view model close its view when it is disposed, which happens once only. */
export const closeTabOnDispose =
  () =>
  <B extends Constructor<Base>>(BaseClass: B): B => {
    class ClosesTab extends BaseClass {
      disposing = false;
      panelContainer: PropertiesPanelsContainer | undefined;

      override onDidFirstShow(container?: PropertiesPanelsContainer): void {
        if (isPropertiesPanelsContainer(container)) this.panelContainer = container;
        super.onDidFirstShow?.(container);
      }

      override dispose(): void {
        if (this.disposing) return; // the tab disposes its model as it closes
        this.disposing = true;
        super.dispose();
        this.panelContainer?.closeActiveTab(true, this);
      }
    }
    return ClosesTab;
  };
