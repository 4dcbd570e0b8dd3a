import { PromiseWithResolve } from 'libs/utility/promise';
import { DateTime } from 'luxon';
import { action, observableRef } from 'mobx';

type State = 'initial' | 'started' | 'cancelling' | 'cancelled' | 'calculating-summaries' | 'finished';

/**
 * How far the table is worked out: first its calculations are made, some at a time, then the summaries. A run can be cancelled
 * while it makes calculations, which it notices before the next ones. What does not fit the state changes nothing.
 */
export class ChunkLoadState {
  state: State = 'initial';
  /** There until a run has come to its end; one that was cancelled leaves it to the next. */
  @observableRef accessor promiseResolver: PromiseWithResolve | undefined = new PromiseWithResolve();
  timeStarted: DateTime | undefined;
  private completion: PromiseWithResolve | undefined;

  @action start(): boolean {
    if (this.state !== 'initial' && !this.isComplete) return false;
    this.state = 'started';
    this.promiseResolver ??= new PromiseWithResolve();
    this.timeStarted = DateTime.now();
    return true;
  }
  cancel(): State {
    if (this.state === 'started') this.state = 'cancelling';
    return this.state;
  }
  finishCancelling(): boolean {
    if (this.state !== 'cancelling') return false;
    this.state = 'cancelled';
    this.complete();
    return true;
  }
  calculateSummaries(): State {
    if (this.state === 'started') this.state = 'calculating-summaries';
    return this.state;
  }
  @action finish(): State {
    if (this.state !== 'calculating-summaries') return this.state;
    this.state = 'finished';
    const { promiseResolver } = this;
    this.promiseResolver = undefined;
    promiseResolver?.resolve();
    this.complete();
    return this.state;
  }
  /** Forgotten first: those who wait may begin anew. */
  private complete(): void {
    const { completion } = this;
    this.completion = undefined;
    completion?.resolve();
  }

  get isComplete(): boolean {
    return this.state === 'cancelled' || this.state === 'finished';
  }
  get finished(): boolean {
    return this.promiseResolver === undefined;
  }
  waitForComplete(): Promise<void> | undefined {
    if (this.isComplete) return undefined;
    this.completion ??= new PromiseWithResolve();
    return this.completion.promise;
  }
}
