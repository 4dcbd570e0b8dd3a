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

/**
 * Makes a view model close its view when its edits were applied or cancelled. The first press of a button decides: until what
 * it began has failed, which leaves the view open, others do nothing.
 */
export const withApplyCancel =
  () =>
  <B extends Constructor<Base>>(BaseClass: B): B & Constructor<WithApplyCancel> => {
    class EditingViewModel extends BaseClass implements WithApplyCancel {
      readonly effects = new LazyEffects();
      container: PropertiesPanelsContainer | undefined;
      /** What ends the view, from the press on. */
      private end: Promise<void> | undefined;

      override onDidFirstShow(container: PropertiesPanelsContainer): void {
        if (isPropertiesPanelsContainer(container)) this.container = container;
        this.end = undefined;
        super.onDidFirstShow?.(container);
      }

      override apply(): void {
        this.runNow(() => super.apply());
      }

      override cancel(): void {
        this.runNow(() => super.cancel());
      }

      // Properties, as callers take them off the object.
      private readonly ofBase = { applyAsync: super.applyAsync, cancelAsync: super.cancelAsync };
      override applyAsync = () => this.run(this.ofBase.applyAsync, 'view model async apply');
      override cancelAsync = () => this.run(this.ofBase.cancelAsync, 'view model async cancel');

      async completeEffects(): Promise<void> {
        await this.effects.completeActiveEffect();
      }

      private runNow(step: () => void): void {
        if (this.end) return;
        this.end = Promise.resolve();
        try {
          step();
        } catch (error) {
          this.end = undefined;
          throw error;
        }
        this.close();
      }

      private run(step: (() => Promise<unknown>) | undefined, description: string): Promise<void> {
        if (this.end) return this.end;
        if (step) this.effects.add(() => step.call(this), description);
        const end = this.completeEffects().then(() => this.close());
        this.end = end;
        // The queue reported it, and buttons do not wait.
        end.catch(() => {
          this.end = undefined;
        });
        return end;
      }

      private close(): void {
        this.container?.closeActiveTab(true, this);
      }
    }
    return EditingViewModel as unknown as B & Constructor<WithApplyCancel>;
  };
