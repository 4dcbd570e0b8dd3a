/*
 * Turns a source that changes silently into observable state. A task copies the fields of its
 * source once when it is made and then at each poll, and its state is worked out from these copies
 * and from whether a cancel was accepted. One interval follows the work until onFinish has been
 * called; a second one starts with an accepted cancel and runs until its outcome is known. Either
 * of them can start the one timeout after which the owner is asked to drop the task from its list.
 */
import { action, computed, observable, observableRef } from 'mobx';
import { getHost } from 'shell/host/current-host';
import {
  kTaskStateMap,
  type TaskMetadata,
  type TaskSource,
  TaskState,
  type TaskStateText,
} from './varn-task-manager-interfaces';
import { kFinishWaitLengthMs, kMinimumTaskLengthMs, kPollingFrequencyMs } from './varn-task-manager-timing';

type Timer = ReturnType<typeof setInterval>;

/** One entry of the task list: shows what its source says of itself, until a while after the end of the work. */
export class VarnTask {
  @observable accessor isFinished = false;
  @observable accessor progress = 0;
  @observable accessor progressIsIndeterminate = false;
  @observable accessor finishedCancelling: TaskSource['finishedCancelling'] = 'unknown';
  @observable accessor error: string | undefined;
  @observable accessor zorbelTaskState: TaskState | undefined;
  @observableRef accessor extraData: unknown;
  /** A request to cancel was accepted. */
  @observable accessor cancel = false;

  /**
   * Holds back onFinish for quick work. The time until the task is forgotten does not depend on
   * it.
   */
  private readonly isSeenUntil = Date.now() + kMinimumTaskLengthMs;
  private progressPoll: Timer | undefined;
  private cancelPoll: Timer | undefined;
  private willBeForgotten = false;

  constructor(
    /** Unique in the list. */
    readonly id: string,
    readonly name: string,
    readonly zorbelTask: TaskSource,
    readonly metadata: TaskMetadata,
    private readonly forget: (task: VarnTask) => void,
  ) {
    // Without this first look, a source that is already finished would appear as running until the
    // first poll.
    this.pullState();
    this.progressPoll = setInterval(() => this.pollProgress(), kPollingFrequencyMs);
  }

  /**
   * False from the moment a cancel is accepted, even if the source is still at work.
   */
  @computed get isRunning(): boolean {
    return !this.isFinished && !this.cancel;
  }
  get isSuccessfullyComplete(): boolean {
    return this.isFinished;
  }
  /** A finished source may never say how the cancelling went. */
  @computed get isCancelling(): boolean {
    return this.cancel && !this.isFinished && this.finishedCancelling === 'unknown';
  }
  /**
   * Asks the source itself at each call. A task whose cancel was accepted no longer blocks.
   */
  get isBlocking(): boolean {
    return Boolean(this.zorbelTask.isBlocking) && this.isRunning;
  }

  /**
   * The order decides: the engine's word goes before all else, then an error, and an end before
   * the outcome of a cancel. Work that finished although its cancelling succeeded is therefore
   * "complete".
   */
  @computed get state(): TaskStateText {
    if (this.zorbelTaskState !== undefined) return kTaskStateMap[this.zorbelTaskState] ?? 'error';
    if (this.error) return 'error';
    if (this.isRunning) return 'running';
    if (this.isCancelling) return 'cancelling';
    if (this.isFinished) return 'complete';
    return this.finishedCancelling === 'success' ? 'cancelled' : 'failed cancel';
  }

  /**
   * The source is asked last, so finished or blocking work never hears of the request.
   */
  tryCancel(): boolean {
    if (this.isFinished || this.isBlocking || !this.zorbelTask.tryCancel()) return false;
    action(() => {
      this.cancel = true;
    })();
    // A repeated request keeps the interval that is there; a second one would be left running,
    // since a single handle is stored.
    this.cancelPoll ??= setInterval(() => this.pollCancelling(), kPollingFrequencyMs);
    return true;
  }

  /** What a click on the task's name does: shows the file that it wrote. */
  onClick(): (() => void) | undefined {
    const { file } = this.metadata;
    if (!file || this.state !== 'complete') return undefined;
    return () => {
      getHost()
        .reveal(file)
        .catch(error => console.warn(`${file} could not be shown in its folder.`, error));
    };
  }

  /**
   * One action, so that observers see the fields change together and not, say, an end without its
   * error.
   */
  @action pullState(): void {
    const { isFinished, progress, progressIsIndeterminate, finishedCancelling, error, zorbelTaskState, extraData } =
      this.zorbelTask;
    this.zorbelTaskState = zorbelTaskState;
    this.error = error;
    this.isFinished = isFinished;
    this.progress = progress;
    this.finishedCancelling = finishedCancelling;
    this.progressIsIndeterminate = progressIsIndeterminate;
    // A source that stops giving extra data leaves the last value in place.
    if (extraData !== undefined) this.extraData = extraData;
  }

  private pollProgress(): void {
    this.pullState();
    const { zorbelTaskState } = this;
    const isEndedByEngine = zorbelTaskState !== undefined && zorbelTaskState !== TaskState.kRunning;
    // Counts from the poll that first sees the end, not from onFinish. Work that is finished at 10
    // ms is reported at 1010 and forgotten at 20,010.
    if (this.isFinished) this.forgetLater();
    if (isEndedByEngine || (Date.now() > this.isSeenUntil && !this.isRunning)) {
      // Stopped before the callback, so that a callback that throws is not called again 10 ms
      // later.
      clearInterval(this.progressPoll);
      this.metadata.onFinish?.(this.error, this);
    }
  }

  private pollCancelling(): void {
    this.pullState();
    if (this.isCancelling) return;
    clearInterval(this.cancelPoll);
    this.forgetLater();
  }

  private forgetLater(): void {
    // Both polls can come here, and the progress poll does so repeatedly while it waits for the
    // minimum time. The first call sets the timeout.
    if (this.willBeForgotten) return;
    this.willBeForgotten = true;
    setTimeout(() => this.forget(this), kFinishWaitLengthMs);
  }
}
