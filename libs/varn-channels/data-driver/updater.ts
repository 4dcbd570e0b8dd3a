import { clearRequestTimeout, type RequestTimeoutHandle, requestTimeout } from 'libs/utility/timing';

/** Calls its target's `update` once, some time after the first of any number of requests. */
export class Updater {
  private pending: RequestTimeoutHandle | undefined;

  constructor(
    private readonly target: { update(): void },
    public hasFutureUpdate = false,
  ) {}

  triggerFutureUpdate(delayms: number): void {
    if (this.hasFutureUpdate) return;
    this.hasFutureUpdate = true;
    this.pending = requestTimeout(
      () => {
        this.hasFutureUpdate = false;
        this.target.update();
      },
      delayms,
      this.pending,
    );
  }

  dispose(): void {
    clearRequestTimeout(this.pending);
    this.hasFutureUpdate = false;
  }
}
