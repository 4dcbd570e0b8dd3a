/*
 * Holds the latest value for display and a count of open requests, which `sendRequest` raises
 * after a delay and `receivedValue` lowers.
 */
import { numberToNiceString } from 'libs/utility/format';
import { type RequestTimeoutHandle, requestTimeout } from 'libs/utility/timing';
import { action, observable } from 'mobx';

/** A value with the requests for it that are still open. */
export class RangeCalcValue {
  @observable accessor value: number | string;
  @observable accessor numRequestsInFlight = 0;
  private timer: RequestTimeoutHandle | undefined;

  constructor(value: number | string = 0) {
    this.value = value;
  }
  get isCalculating(): boolean {
    return this.numRequestsInFlight > 0;
  }
  get displayValue(): string {
    // Text is shown unchanged; only numbers are formatted.
    return typeof this.value === 'string' ? this.value : numberToNiceString(this.value, 4);
  }
  @action receivedValue(value: number | string): void {
    this.numRequestsInFlight--;
    this.value = value;
  }
  /** Requests in quick succession count as one. */
  sendRequest(): void {
    // The timer runs this after `sendRequest` has returned, so the change needs an action of its
    // own.
    const count = action(() => {
      this.numRequestsInFlight++;
    });
    this.timer = requestTimeout(count, 200, this.timer);
  }
}
