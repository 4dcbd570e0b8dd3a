import { PromiseWithResolve } from 'libs/utility/promise';
import { type CalcResult, collectValues } from './calc-result';
import type { RangeRegion, ValuesForRegions } from './range-calc-interfaces';

const kRetryAfterMs = 20_000;

/** Collects the values of a group's regions for a summary. Each region counts once, whatever the engine answers. */
export class QueuedCalcsTask {
  /** By region id, in the order of the regions. */
  private readonly values = new Map<string, CalcResult['number']>();
  private readonly unanswered = new Map<string, RangeRegion>();
  private readonly outcome = new PromiseWithResolve<ValuesForRegions>();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private isQueued = false;
  private hasAnswers = false;
  isDone = false;

  constructor(
    readonly summaryCalc: object,
    private readonly ask: (region: RangeRegion, task: QueuedCalcsTask) => void,
  ) {}

  get valuesPromise(): Promise<ValuesForRegions> {
    return this.outcome.promise;
  }

  addKnown(regionId: string, result: CalcResult): void {
    this.take(regionId, result);
  }
  /** Asks now unless it was asked for already, and once more when nothing comes for a while. */
  addOpen(region: RangeRegion, isAsked: boolean): void {
    this.values.set(region.id, undefined);
    this.unanswered.set(region.id, region);
    if (!isAsked) this.ask(region, this);
  }
  setAllQueued(): void {
    this.isQueued = true;
    this.settleWhenComplete();
    if (!this.isDone) this.retryLater();
  }
  private retryLater(): void {
    this.hasAnswers = false;
    this.timer = setTimeout(() => {
      if (this.hasAnswers) this.retryLater();
      else for (const region of [...this.unanswered.values()]) this.ask(region, this);
    }, kRetryAfterMs);
  }

  pushRequestedResult(regionId: string, result: CalcResult): void {
    if (this.isDone || !this.unanswered.delete(regionId)) return;
    this.hasAnswers = true;
    this.take(regionId, result);
    this.settleWhenComplete();
  }

  /** As it is now: the cell may be blanked before all values are there. */
  private take(regionId: string, { number }: CalcResult): void {
    this.values.set(regionId, number);
  }

  reject(): void {
    this.settle({ success: false, reason: 'cancelled' });
  }

  private settleWhenComplete(): void {
    if (!this.isQueued || this.unanswered.size > 0) return;
    this.settle(collectValues(this.values.values()));
  }
  private settle(outcome: ValuesForRegions): void {
    if (this.isDone) return;
    this.isDone = true;
    clearTimeout(this.timer);
    this.outcome.resolve(outcome);
  }
}
