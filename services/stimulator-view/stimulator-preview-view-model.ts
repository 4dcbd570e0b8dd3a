import { kDefaultStimOutputSamplesPerSec, SysEventType } from 'engine/protocol/enums';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { action, autorun, observable, reaction, runInAction, untracked, when } from 'mobx';
import { StimulatorPreviewBase } from './stimulator-preview-base';
import {
  kInitialStimPreviewTicks,
  type PreviewedProtocol,
  StimulatorPreviewDataset,
} from './stimulator-preview-dataset';

/** Steps of the playback in a second. */
const kRefreshRateHz = 20;
/** Keeps what has to be made at once for a view that is zoomed out: half a minute of a wide window. */
const kMaxTicksPerPixel = 500;
const kMaxExponent = 4;

/**
 * The small chart of what a protocol plays. There is no sampling behind it: the waveform is made as far as the view shows it, and
 * step by step while it is played.
 */
export class StimulatorPreviewViewModel {
  readonly dataset: StimulatorPreviewDataset;
  readonly preview: StimulatorPreviewBase;
  /** Data can be shown and played. */
  @observable accessor datasetReady = false;
  /** Of 2: how many times as fast as the clock it is played. */
  @observable accessor exponent = 0;
  private cancelPlayback = false;
  private playback = Promise.resolve();
  /** Data were made outside playback, and the lane is to show them when they have arrived. */
  private redrawRequested = false;
  private isDisposed = false;
  private readonly stops: (() => void)[] = [];
  private running = Promise.resolve();
  private waiting: { isRestart: boolean; isNewWaveform: boolean; done: Promise<void> } | undefined;

  constructor(readonly protocol: PreviewedProtocol) {
    this.dataset = new StimulatorPreviewDataset(protocol);
    this.preview = new StimulatorPreviewBase(this.dataset);
    const { dataset } = this;
    this.preview.main?.blocksView.blockPixelMap.setMaxTicksPerPixel(kMaxTicksPerPixel);
    this.stops.push(
      reaction(
        () => protocol.waveformCalculationFunction.previewCalculation,
        () => void this.onWaveformCalculationChange(),
      ),
    );
    try {
      dataset.startSampling(kDefaultStimOutputSamplesPerSec);
      this.generateData(kInitialStimPreviewTicks);
    } catch (error) {
      console.error(error);
    }
    void this.listenForDatasetReady();
    this.stops.push(
      when(
        () => (this.scrollable?.width ?? 0) > 0 && (dataset.blockLengths[0] ?? 0) >= kInitialStimPreviewTicks,
        () => this.preview.displayAllData(),
      ),
    );
    dataset.registerSysEventObserver(this.onSysEvent);
  }

  // For the controls

  get isPlaying(): boolean {
    return this.dataset.isPlaying;
  }
  get playbackSpeed(): number {
    return 2 ** this.exponent;
  }
  /** "1/4", "2" */
  get formattedPlaybackSpeed(): string {
    return this.exponent < 0 ? `1/${2 ** -this.exponent}` : String(this.playbackSpeed);
  }
  get atMaxSpeed(): boolean {
    return this.exponent >= kMaxExponent;
  }
  get atMinSpeed(): boolean {
    return this.exponent <= -kMaxExponent;
  }
  get recordingUpdates() {
    return this.preview.main?.recordingUpdates;
  }
  get playbackController(): this | undefined {
    return this.recordingUpdates && this;
  }
  get scrollable() {
    return this.preview.main?.scrollable;
  }
  @action faster(): void {
    this.exponent = Math.min(this.exponent + 1, kMaxExponent);
  }
  @action slower(): void {
    this.exponent = Math.max(this.exponent - 1, -kMaxExponent);
  }
  onZoomIn(): void {
    this.scrollable?.zoomIn();
  }
  onZoomOut(): void {
    this.scrollable?.zoomOut();
  }
  autoScale(): void {
    this.preview.main?.autoscaleAll();
  }

  // Playing

  start(): void {
    if (!this.datasetReady || this.isPlaying || !this.dataset.isSampling) return;
    this.protocol.waveformCalculationFunction.setIsOutputSampling(true);
    this.cancelPlayback = false;
    this.playback = this.streamData();
  }
  /** After the step that is being played. */
  stop(): void {
    if (!this.datasetReady || !this.isPlaying) return;
    this.cancelPlayback = true;
    this.protocol.waveformCalculationFunction.setIsOutputSampling(false);
  }
  restart(): Promise<void> {
    return this.regenerate({ isRestart: true });
  }

  private async streamData(): Promise<void> {
    const { dataset, recordingUpdates: lanes } = this;
    if (!lanes) return;
    runInAction(() => {
      dataset.isPlaying = true;
      this.scrollable?.setAutoScroll(true);
    });
    lanes.onRecordingUpdate();
    while (!this.cancelPlayback) {
      try {
        dataset.samplingUpdate((this.playbackSpeed * kDefaultStimOutputSamplesPerSec) / kRefreshRateHz);
      } catch (error) {
        console.error(error);
        this.protocol.waveformCalculationFunction.setIsOutputSampling(false);
        break;
      }
      await new Promise(done => setTimeout(done, 1000 / kRefreshRateHz));
      lanes.onRecordingUpdate();
    }
    runInAction(() => {
      dataset.isPlaying = false;
      lanes.lookAgain();
    });
  }

  // Making the data

  private async listenForDatasetReady(): Promise<void> {
    await this.dataset.completeEffects(SysEventType.kAllQueuedEvents);
    if (this.isDisposed) return;
    runInAction(() => {
      this.datasetReady = true;
    });
    this.autoScale();
    const map = this.preview.main?.blocksView.blockPixelMap;
    if (map) map.constrainRightEdge = false;
    this.stops.push(autorun(() => this.fillView()));
  }

  /** The cached lengths are late: by them the same data would be asked for twice. */
  private fillView(): void {
    const { scrollable } = this;
    if (!this.datasetReady || !scrollable) return;
    const { width, leftEdgeVirtualPixel, blockPixelMap } = scrollable;
    const { ticksPerPixel } = blockPixelMap;
    const { datasetSys } = this.dataset;
    const ticks = datasetSys.numberOfBlocksSys > 0 ? datasetSys.getBlockLengthTicks(0) : 0;
    const dataWidth = untracked(() => blockPixelMap.tickPosToVirtualPix({ blockIndex: 0, offsetInBlock: ticks }));
    if (ticks <= 0 || dataWidth <= 0) return;
    const missing = width - (dataWidth - leftEdgeVirtualPixel);
    if (missing >= 1) untracked(() => this.generateData(missing * ticksPerPixel));
  }

  private generateData(newTicks: number): void {
    const { dataset } = this;
    try {
      dataset.samplingUpdate(newTicks);
    } catch (error) {
      this.protocol.waveformCalculationFunction.setLastErrorIfEmpty(getErrorObject(error));
      void dataset.stopSampling();
    }
    this.redrawRequested = true;
  }

  private readonly onSysEvent = (_error: Error | null, type: SysEventType): void => {
    if (type !== SysEventType.kOnSamplingUpdate || !this.redrawRequested) return;
    this.redrawRequested = false;
    const { dataset } = this;
    if (this.datasetReady && !this.isPlaying) dataset.refreshSignalData([dataset.signalId]);
  };

  onWaveformCalculationChange(): Promise<void> {
    return this.regenerate({ isNewWaveform: true });
  }

  /** One at a time: the dataset allows no more. What is asked for meanwhile is done once, after it. */
  private regenerate({ isRestart = false, isNewWaveform = false }): Promise<void> {
    if (this.waiting) {
      this.waiting.isRestart ||= isRestart;
      this.waiting.isNewWaveform ||= isNewWaveform;
      return this.waiting.done;
    }
    const request = { isRestart, isNewWaveform, done: Promise.resolve() };
    this.waiting = request;
    request.done = this.running.then(async () => {
      this.waiting = undefined;
      if (!this.isDisposed) await this.showWaveform(request);
    });
    this.running = request.done.catch(error => console.error(error));
    return this.running;
  }

  private async showWaveform({ isRestart, isNewWaveform }: { isRestart: boolean; isNewWaveform: boolean }) {
    const { dataset, protocol } = this;
    const wasPlaying = this.isPlaying;
    this.stop();
    await this.playback;
    // Before the data are gone, or the view would ask for as many again.
    if (isRestart) this.preview.displayFirstNTicks(kInitialStimPreviewTicks);
    if (isNewWaveform) this.setDatasetReady(false);
    await dataset.setProtocol(protocol, isRestart);
    if (isNewWaveform) {
      this.setDatasetReady(!dataset.hasBadCalculation);
      if (!dataset.hasBadCalculation) this.autoScale();
    }
    if (wasPlaying && !this.isDisposed) this.start();
  }
  @action private setDatasetReady(isReady: boolean): void {
    this.datasetReady = isReady;
  }

  async dispose(): Promise<void> {
    this.isDisposed = true;
    for (const stop of this.stops) stop();
    this.stop();
    await this.running;
    await this.playback;
    this.preview.dispose();
    this.dataset.unregisterSysEventObserver(this.onSysEvent);
    await this.dataset.dispose();
  }
}
