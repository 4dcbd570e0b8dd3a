import { getActiveTheme, getActiveThemeId } from 'app/theme/active-theme';
import { rgbStringToRgb, rgbToHex } from 'libs/color/utility';
import type { Constructor } from 'libs/varn-mixins/constructor';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import type { WindowId } from 'libs/window-manager/ipc-window-manager';
import { ProxyState } from 'libs/window-manager/proxy-state';
import { getWindowManager, type WindowManager, type WindowTarget } from 'libs/window-manager/window-manager';
import { type DataRecord, type KeysOfWindow, kThemeToggleDataKey } from 'libs/window-manager/window-requests';
import type { WindowBounds } from 'libs/window-manager/window-state';
import { observable, observableRef, reaction, runInAction } from 'mobx';
import { covers } from './covers';

interface HasWindow {
  /** Tells this object's requests for a window from those of others. */
  readonly windowRequestId: string;
  readonly keys?: KeysOfWindow;
  onReceiveData?(record: DataRecord): void;
  /** When the window has gone, whoever closed it, and no other one takes its place. */
  onClose?(): void;
  onThemeChanged?(): void;
}

/**
 * Gives an object one child window of a kind that is fed with data records. The window opens where the last one was, or in a free
 * place when it would hide another one there. What is sent while there is none is dropped.
 */
export const withWindow =
  (type: string, defaultTitle: string) =>
  <Base extends Constructor<HasWindow>>(BaseClass: Base) =>
    class WithWindow extends BaseClass implements WindowTarget {
      readonly type = type;
      @observable accessor id: WindowId | undefined;
      @observableRef accessor bounds: WindowBounds | undefined;
      /** What was asked for last: a window that begins with this, or none. */
      @observableRef private accessor wanted: DataRecord | undefined;
      waitingForWindowClosing = false;
      private underWay: Promise<void> | undefined;
      private stopFollowingTheme: (() => void) | undefined;
      private answers: ProxyState | undefined;

      get canBeCreated(): boolean {
        return this.wanted === undefined;
      }
      get windowManager(): WindowManager {
        return getWindowManager();
      }

      private get hidesAnother(): boolean {
        return this.windowManager.openWindows.some(
          ({ waitingForWindowClosing, bounds }) => !waitingForWindowClosing && covers(this.bounds, bounds),
        );
      }

      /** A window that is there comes to the front instead, if that is wanted. */
      readonly createWindow = async (initialData: DataRecord, focus = true): Promise<void> => {
        if (this.wanted) {
          if (focus) this.focusWindow();
          return;
        }
        this.setWanted(initialData);
        await this.carryOut();
      };

      /** One that is still being made is closed as soon as it is there; nobody waits for that. */
      readonly closeWindow = async (): Promise<void> => {
        this.setWanted(undefined);
        const isThere = this.id !== undefined;
        const closed = this.carryOut();
        if (isThere) await closed;
        else closed.catch(() => {}); // whoever wanted it hears of it
      };

      /** A window that is being made or closed is waited for. Then only the last wish counts. */
      private async carryOut(): Promise<void> {
        if (!this.isAsWanted) this.underWay ??= this.followWish();
        await this.underWay;
      }
      private async followWish(): Promise<void> {
        try {
          while (!this.isAsWanted) await (this.wanted ? this.open(this.wanted) : this.close());
        } finally {
          this.underWay = undefined;
        }
        if (!this.wanted) this.onClose?.();
      }
      private get isAsWanted(): boolean {
        return (this.wanted === undefined) === (this.id === undefined);
      }

      private async open(initialData: DataRecord): Promise<void> {
        if (this.hidesAnother) this.onResize(undefined);
        try {
          const id = await this.windowManager.createWindow(this, {
            bounds: this.bounds,
            title: defaultTitle,
            backgroundColor: rgbToHex(rgbStringToRgb(getActiveTheme().background)),
            theme: getActiveThemeId(),
            initialData,
          });
          runInAction(() => {
            this.id = id;
          });
          this.answers = this.keys && new ProxyState(String(id), this.keys);
          this.windowManager.registerResizeCallback({ id, callback: this.onResize });
          this.windowManager.registerMainDataCallback({ id, callback: this.receiveData });
        } catch (error) {
          this.setWanted(undefined);
          throw error;
        }
        this.stopFollowingTheme = reaction(() => getUIStore()?.theme, this.updateTheme);
      }

      private async close(): Promise<void> {
        this.waitingForWindowClosing = true;
        try {
          await this.windowManager.closeWindow(this);
          this.cleanUpWindow();
        } finally {
          this.waitingForWindowClosing = false;
        }
      }

      readonly cleanUpWindow = (): void => {
        const { id } = this;
        if (id === undefined) return;
        this.windowManager.unregisterResizeCallback({ id, callback: this.onResize });
        this.windowManager.unregisterMainDataCallback({ id, callback: this.receiveData });
        this.answers?.dispose();
        this.stopFollowingTheme?.();
        this.stopFollowingTheme = undefined;
        runInAction(() => {
          this.id = undefined;
        });
        if (this.waitingForWindowClosing) return;
        // By the user.
        this.setWanted(undefined);
        this.onClose?.();
      };

      readonly sendDataTo = (record: DataRecord): void => this.windowManager.sendDataToChild(this, record);
      readonly receiveData = (record: DataRecord): void => this.onReceiveData?.(record);
      readonly focusWindow = (): void => this.windowManager.focusWindow(this);
      readonly onResize = (bounds: WindowBounds | undefined): void => {
        runInAction(() => {
          this.bounds = bounds;
        });
      };
      /** The window has the other of the two themes then. */
      readonly updateTheme = (): void => {
        this.sendDataTo({ dataKey: kThemeToggleDataKey, data: {} });
        this.onThemeChanged?.();
      };

      private setWanted(initialData: DataRecord | undefined): void {
        runInAction(() => {
          this.wanted = initialData;
        });
      }
    };
