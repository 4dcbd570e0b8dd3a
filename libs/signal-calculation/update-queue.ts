import { PromiseWithResolve } from 'libs/utility/promise';
import { Result } from 'libs/utility/result';

export interface CalculationUpdate {
  /** Of the calculation. */
  id: string;
  do(): Promise<Result<unknown>>;
}

/**
 * Runs the updates of a dataset's calculations one at a time, in the order in which they were asked for. Of one calculation
 * only one waits; whoever asks meanwhile shares it, and hears of the last that ran.
 */
export class UpdateQueue {
  private queuedUpdates: CalculationUpdate[] = [];
  private readonly outstandingPromises = new Map<string, PromiseWithResolve<Result<unknown>>>();
  private queueEffect: PromiseWithResolve | undefined;

  requestUpdate(update: CalculationUpdate): Promise<Result<unknown>> {
    if (!this.isQueued(update.id)) this.queuedUpdates.push(update);
    const outstanding = this.outstandingPromises.get(update.id) ?? new PromiseWithResolve<Result<unknown>>();
    this.outstandingPromises.set(update.id, outstanding);
    void this.runUpdates();
    return outstanding.promise;
  }
  outstandingUpdate(id: string): Promise<Result<unknown>> | undefined {
    return this.outstandingPromises.get(id)?.promise;
  }

  /** For a calculation that goes: another one may get its id. */
  drop(id: string): void {
    if (!this.isQueued(id)) return;
    this.queuedUpdates = this.queuedUpdates.filter(update => update.id !== id);
    this.settle(id, Result.error('The calculation was removed.'));
  }

  async completeEffects(): Promise<void> {
    await this.queueEffect?.promise;
  }

  private async runUpdates(): Promise<void> {
    if (this.queueEffect) return;
    const effect = new PromiseWithResolve();
    this.queueEffect = effect;
    for (let update = this.queuedUpdates.shift(); update; update = this.queuedUpdates.shift()) {
      let result: Result<unknown>;
      try {
        result = await update.do();
      } catch (error) {
        console.error(error);
        result = Result.error(String(error));
      }
      if (!this.isQueued(update.id)) this.settle(update.id, result);
    }
    this.queueEffect = undefined;
    effect.resolve();
  }

  private isQueued(id: string): boolean {
    return this.queuedUpdates.some(update => update.id === id);
  }
  private settle(id: string, result: Result<unknown>): void {
    const outstanding = this.outstandingPromises.get(id);
    this.outstandingPromises.delete(id);
    outstanding?.resolve(result);
  }
}
