import { NUMBER_OF_ITEMS_PER_CHUNK } from 'libs/chart-dataset/chunk';
import type { DatasetDataAccess } from 'libs/chart-dataset/data-access';
import type { ChunkDescriptor } from 'libs/chart-dataset/dataset-interfaces';

/** Of a view that moves with the data that come in: there is no use in asking more often than it can show. */
export const kMinimumPixelsToFetch = 2;
/** A little less than a frame has. */
export const kTimerFetcherTimeoutPeriodMs = 14;

const kNoFrame = -1;

/**
 * Follows a plan of chunks to fetch, a few steps with each frame, and never has more than a given number on their way. So the
 * window stays quick, and the engine has room for what others ask. Of short blocks, of which a view may show hundreds, one fetch
 * brings as many as make a whole chunk. A fetch that fails is left to the next plan. After `dispose` it asks for nothing more.
 *
 * The plan for a block that is being sampled goes on as soon as something arrives: its few data would be seen a frame later
 * otherwise, and the browser works for each frame that is asked for.
 */
export class TimerFetcher {
  /** Absent when there is nothing left to do. */
  iter: Iterator<ChunkDescriptor> | undefined;
  periodMs = 0;
  /** The most steps with one frame, and the most fetches on their way. */
  maxFetchesPerTimeout = 0;
  /** The plan follows what is sampled. */
  isLive = false;
  private isGoingOn = false;
  /** They outlive the plan that asked for them. */
  myFetchesInProgress = 0;
  lastFetchTime = 0;
  timeoutHandle = kNoFrame;
  private _postponedFetch: (() => void) | undefined;

  constructor(readonly dataAccess: Pick<DatasetDataAccess, 'getDataChunk' | 'getBlockChannel'>) {}

  static fetcherPeriodms(secsPerPixel: number): number {
    return kMinimumPixelsToFetch * 1000 * secsPerPixel;
  }

  reset(
    iter: Iterator<ChunkDescriptor> | undefined,
    periodMs: number,
    maxFetchesPerTimeout: number,
    isLive = false,
  ): void {
    this.isLive = isLive;
    this._postponedFetch = undefined;
    this.iter = iter;
    this.periodMs = periodMs;
    this.maxFetchesPerTimeout = maxFetchesPerTimeout;
    this.lastFetchTime = performance.now();
  }

  /** Runs once the present plan was followed to its end; not when it is killed. */
  postponeFetch(fetch: () => void): void {
    this._postponedFetch = fetch;
  }

  isFinished(): boolean {
    return this.iter === undefined;
  }
  onFinished(): void {
    this.iter = undefined;
  }
  kill(): void {
    this.onFinished();
    this.clearRequestTimeout();
  }
  dispose(): void {
    this.clearRequestTimeout();
  }

  doFetch(): void {
    if (!this.iter) {
      this.clearRequestTimeout();
      return;
    }
    const isWaiting = this.takeSteps();
    if (this.iter) {
      if (isWaiting || (this.isLive && this.myFetchesInProgress > 0)) this.clearRequestTimeout();
      else this.requestFrame();
      return;
    }
    this.clearRequestTimeout();
    this._postponedFetch?.();
  }

  /** Something has arrived that the plan may have been waiting for. */
  wake(): void {
    if (this.timeoutHandle !== kNoFrame || !this.iter) return;
    const now = performance.now();
    if (now - this.lastFetchTime < this.periodMs) return;
    this.lastFetchTime = now;
    this.doFetch();
  }

  /** Answers whether nothing can be done before something arrives. */
  private takeSteps(): boolean {
    const start = performance.now();
    let isWaiting = true;
    if (this.maxFetchesPerTimeout === 0) this.onFinished(); // nobody has signals to fetch
    for (let steps = 0; steps < this.maxFetchesPerTimeout; steps++) {
      if (!this.iter || this.myFetchesInProgress >= this.maxFetchesPerTimeout) return true;
      const lacking: ChunkDescriptor[] = [];
      const isInTime = () => performance.now() - start <= kTimerFetcherTimeoutPeriodMs;
      for (let items = 0; this.iter && items < NUMBER_OF_ITEMS_PER_CHUNK && isInTime(); ) {
        const { done, value } = this.iter.next();
        if (done) {
          this.onFinished();
          break;
        }
        if (!this.hasAllThereIs(value)) {
          lacking.push(value);
          items += this.countItems(value);
        } else if (this.isLive) break; // it is offered again and again
      }
      if (lacking.length > 0) {
        this.fetch(lacking);
        isWaiting = false;
      }
      if (!this.iter || !isInTime()) return false;
    }
    return isWaiting;
  }

  /** Of a block that fills, or is not known, as many as a chunk may have. */
  private countItems({ blockIndex, channelId, samplesPerItem }: ChunkDescriptor): number {
    const channel = this.dataAccess.getBlockChannel(blockIndex, channelId);
    if (!channel || channel.getIsFilling()) return NUMBER_OF_ITEMS_PER_CHUNK;
    return Math.max(1, channel.numberOfSamples / samplesPerItem);
  }

  /**
   * A plan that follows what is sampled offers its newest chunks with every frame, new data come less often. Any other offers each
   * once: of what is being calculated the end may be known only since the last answer, which had the same samples.
   */
  private hasAllThereIs({ blockIndex, channelId, samplesPerItem, rangeStartItem, chunk }: ChunkDescriptor): boolean {
    const channel = this.dataAccess.getBlockChannel(blockIndex, channelId);
    if (!channel?.getIsFilling()) return false;
    const samples = channel.blockChannelSys.numberOfSamples();
    if (!this.isLive) return samples === 0;
    const items = samplesPerItem === 1 ? samples : 2 * Math.floor(samples / (2 * samplesPerItem));
    return rangeStartItem + (chunk?.lengthUsedAsFloats() ?? 0) >= items;
  }

  /**
   * With all else that the view lacks of the signals: so the first answer holds the picture, and brings it even when the
   * next step of the scrollbar has ended the plan by then.
   */
  private fetch(lacking: readonly ChunkDescriptor[]): void {
    const chunks = lacking.flatMap(chunk => [...(chunk.allInView?.() ?? [chunk])]);
    const fetched = chunks.flatMap(chunk => this.dataAccess.getDataChunk(chunk) ?? []);
    if (fetched.length === 0) return;
    this.myFetchesInProgress++;
    const settle = () => {
      this.myFetchesInProgress--;
      if (this.isLive) this.goOn();
      else if (this.iter) this.requestFrame();
    };
    Promise.allSettled(fetched).then(settle);
  }

  /** Once for all that has arrived together. */
  private goOn(): void {
    if (this.isGoingOn) return;
    this.isGoingOn = true;
    queueMicrotask(() => {
      this.isGoingOn = false;
      this.wake();
    });
  }

  timerFetch = (): void => {
    this.timeoutHandle = kNoFrame;
    const now = performance.now();
    if (now - this.lastFetchTime < this.periodMs) {
      this.requestFrame();
      return;
    }
    this.lastFetchTime = now;
    this.doFetch();
  };

  private requestFrame(): void {
    if (this.timeoutHandle === kNoFrame) this.timeoutHandle = requestAnimationFrame(this.timerFetch);
  }
  clearRequestTimeout(): void {
    if (this.timeoutHandle === kNoFrame) return;
    cancelAnimationFrame(this.timeoutHandle);
    this.timeoutHandle = kNoFrame;
  }
}
