import type { Constructor } from 'libs/varn-mixins/constructor';
import { actionBound, computed, observableShallow } from 'mobx';
import { getUIStore } from './ui-store-access';

/** What a popup tells of itself. Whoever opens one adds members of its own. */
export interface PopupDescriptor {
  /** The kind of popup, such as "signal" or "recording devices". */
  type?: string;
  /** False for a popup that behaves as a modal. */
  dismissibleByOverlay?: boolean;
  [member: string]: unknown;
}

type Value = PopupDescriptor | undefined;

interface Entry {
  token: string;
  value: Value;
}

/** The stack of open popups, the newest last. An entry without a value stands for no popup. */
export interface OwnsPopup {
  readonly items: readonly Entry[];
  readonly activePopups: readonly Value[];
  readonly activePopup: Value;
  readonly first: Value;
  readonly isAModalPopupActive: boolean;
  makeToken(): string;
  /** Replaces all popups; without a value, also closes the one in the floating properties panel. Answers the token. */
  setActivePopup(value?: PopupDescriptor): string;
  /** Answers the token with which the popup is removed. */
  pushActivePopup(value: PopupDescriptor): string;
  popActivePopup(): void;
  removeActivePopup(token: string): void;
  /** Counted from the newest, which is 0. */
  peek(fromEnd?: number): Value;
  get(token: string): Value;
  find(test: (value: Value) => boolean): Entry | undefined;
}

export const withOwnsPopup =
  () =>
  <Base extends Constructor>(BaseClass: Base): Base & Constructor<OwnsPopup> => {
    let nextToken = 100;

    class WithOwnsPopup extends BaseClass implements OwnsPopup {
      @observableShallow accessor items: Entry[] = [];

      @computed get activePopups(): readonly Value[] {
        return this.items.map(({ value }) => value);
      }
      @computed get activePopup(): Value {
        return this.items.at(-1)?.value;
      }
      @computed get first(): Value {
        return this.items[0]?.value;
      }
      @computed get isAModalPopupActive(): boolean {
        return this.items.some(({ value }) => value?.dismissibleByOverlay === false);
      }

      makeToken(): string {
        return `popup ${nextToken++}`;
      }

      @actionBound setActivePopup(value?: PopupDescriptor): string {
        this.items = [];
        if (!value) {
          const store = getUIStore();
          const close = store?.activePopupCloser;
          // Before it is called: a closer may itself clear the popups.
          store?.setActivePopupCloser?.();
          close?.();
        }
        return this.push(value);
      }

      @actionBound pushActivePopup(value: PopupDescriptor): string {
        return this.push(value);
      }

      @actionBound popActivePopup(): void {
        if (this.items.length === 0) {
          throw new Error('withOwnsPopup.popActivePopup() failed because there are currently no active properties');
        }
        this.items.pop();
      }

      @actionBound removeActivePopup(token: string): void {
        this.items = this.items.filter(item => item.token !== token);
      }

      peek(fromEnd = 0): Value {
        return this.items[this.items.length - 1 - fromEnd]?.value;
      }
      get(token: string): Value {
        return this.items.find(item => item.token === token)?.value;
      }
      find(test: (value: Value) => boolean): Entry | undefined {
        return this.items.find(({ value }) => test(value));
      }

      private push(value: Value): string {
        const token = this.makeToken();
        this.items.push({ token, value });
        return token;
      }
    }
    return WithOwnsPopup;
  };
