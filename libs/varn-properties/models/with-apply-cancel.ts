import { LazyEffects } from 'libs/varn-effects/lazy-effects';
import type { Constructor } from 'libs/varn-mixins/constructor';
import { isPropertiesPanelsContainer, type PropertiesPanelsContainer } from './panels-container';

interface ApplyCancellable {
  apply(): void;
  cancel(): void;
}

interface Base extends ApplyCancellable {
  applyAsync?(): Promise<unknown>;
  cancelAsync?(): Promise<unknown>;
  onDidFirstShow?(container: PropertiesPanelsContainer): void;
}

interface WithApplyCancel {
  readonly effects: LazyEffects;
  readonly container: PropertiesPanelsContainer | undefined;
  onDidFirstShow(container: PropertiesPanelsContainer): void;
  apply(): void;
  cancel(): void;
  applyAsync(): Promise<void>;
  cancelAsync(): Promise<void>;
  /** Ends when nothing runs or waits any more; fails with what fails. */
  completeEffects(): Promise<void>;
}

export const isApplyCancellable = (object: unknown): object is ApplyCancellable => {
  const { apply, cancel } = (object ?? {}) as Partial<ApplyCancellable>;
  return typeof apply === 'function' && typeof cancel === 'function';
};

/** Makes a view model close its view when its edits were applied or cancelled. A failure leaves the view open. */
export const withApplyCancel =
  () =>
  <B extends Constructor<Base>>(BaseClass: B): B & Constructor<WithApplyCancel> => {
    class EditingViewModel extends BaseClass implements WithApplyCancel {
      readonly effects = new LazyEffects();
      container: PropertiesPanelsContainer | undefined;
      private isClosed = false;

      override onDidFirstShow(container: PropertiesPanelsContainer): void {
        if (isPropertiesPanelsContainer(container)) this.container = container;
        this.isClosed = false;
        super.onDidFirstShow?.(container);
      }

      override apply(): void {
        super.apply();
        this.close();
      }

      override cancel(): void {
        super.cancel();
        this.close();
      }

      // Properties, as callers take them off the object.
      private readonly ofBase = { applyAsync: super.applyAsync, cancelAsync: super.cancelAsync };
      override applyAsync = () => this.run(this.ofBase.applyAsync, 'view model async apply');
      override cancelAsync = () => this.run(this.ofBase.cancelAsync, 'view model async cancel');

      async completeEffects(): Promise<void> {
        await this.effects.completeActiveEffect();
      }

      private run(step: (() => Promise<unknown>) | undefined, description: string): Promise<void> {
        if (step) this.effects.add(() => step.call(this), description);
        const closed = this.completeEffects().then(() => this.close());
        closed.catch(() => undefined); // the queue reported it, and buttons do not wait
        return closed;
      }

      /** Once: a button pressed twice would close the view behind this one, too. */
      private close(): void {
        if (this.isClosed) return;
        this.isClosed = true;
        this.container?.closeActiveTab(true);
      }
    }
    return EditingViewModel as unknown as B & Constructor<WithApplyCancel>;
  };
