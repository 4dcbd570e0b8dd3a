/*
 * Relays the sampling events of one dataset to a listener, with each call wrapped in a MobX action
 * so that observers react once to everything it changes. The constructor subscribes right away. A
 * record start sets the ChartSampling going, whose three update callbacks pass on to the listener,
 * and a sampling stop ends it. Whoever creates an instance has to call dispose, which ends both
 * the subscription and the updates.
 */
import { SysEventType } from 'engine/protocol/enums';
import type { SysEventData } from 'engine/protocol/event-data';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { ChartSampling } from 'libs/varn-recordings/chart-sampling';
import type { SamplingEventsListener } from 'libs/varn-recordings/recording-interfaces';
import { getStopInformation } from 'libs/varn-recordings/stop-information';
import { runInAction } from 'mobx';

/** Tells lanes of the sampling into a dataset that belongs to no recording, with every frame, until it is disposed. */
export class SamplingUpdates {
  private readonly frames: ChartSampling;

  constructor(
    private readonly dataset: Dataset,
    private readonly receiver: SamplingEventsListener,
  ) {
    // Reports that nothing is sampling and ignores requests to change that, so ChartSampling
    // cannot stop the engine through it.
    const notStoppedHere = { isSampling: false, setSamplingAsync: async () => {} };
    this.frames = new ChartSampling(notStoppedHere, {
      onRecordingUpdate: () => runInAction(() => receiver.onRecordingUpdate()),
      onRecordingUpdateSlow: () => runInAction(() => receiver.onRecordingUpdateSlow?.()),
      onRecordingUpdateVerySlow: () => runInAction(() => receiver.onRecordingUpdateVerySlow?.()),
    });
    dataset.registerSysEventObserver(this.onSysEvent);
  }

  dispose(): void {
    this.dataset.unregisterSysEventObserver(this.onSysEvent);
    this.frames.onRecordingStopped();
  }

  /**
   * An arrow function in a field keeps its this and its identity, which unregistering in dispose
   * relies on.
   */
  private readonly onSysEvent = (_error: Error | null, type: SysEventType, data?: object): void =>
    runInAction(() => {
      const { dataset, receiver } = this;
      switch (type) {
        case SysEventType.kOnRecordStart: {
          const { recordFlags } = data as SysEventData<typeof type>;
          this.frames.onRecordingStarted();
          receiver.onRecordingStarted(dataset.samplingTickSource, recordFlags);
          break;
        }
        // The end of a record leaves the frames going, since they end with kOnSamplingStopped.
        case SysEventType.kOnRecordEnd:
          receiver.onRecordEnd(dataset, getStopInformation(dataset));
          break;
        case SysEventType.kOnSamplingStopped:
          receiver.onRecordingStopped(dataset, getStopInformation(dataset));
          this.frames.onRecordingStopped();
      }
    });
}
