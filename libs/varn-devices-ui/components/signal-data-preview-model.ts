import type { Dataset } from 'libs/chart-dataset/dataset';
import { localise } from 'libs/localisation/localise';
import { DatasetChannelDescriptors } from 'libs/varn-channels/dataset-channel-descriptors';
import { DataPreviewBase } from 'libs/varn-data-preview/data-preview-base';
import { kDefaultPreviewChannelsOptions } from 'libs/varn-data-preview/preview-channels-model';
import { DataPreviewDependenciesAccessImpl } from 'libs/varn-data-preview/preview-dependencies';

export const kSignalIsOffText = localise('cancellable-device-settings-view-content.', 'This signal is off');
const kNoSignalText = 'The hardware does not support sampling for this signal';

/** At first a second is that wide. */
const kPixelsPerSecond = 100;

export const calculateSuitableInitialTicksPerPixel = ({ samplingRate }: { readonly samplingRate: number }): number =>
  samplingRate / kPixelsPerSecond;

/** Generators make regions wherever something is sampled, also where it is only looked at. */
const kLaneOptions = { ...kDefaultPreviewChannelsOptions, showRegions: false };

/** One signal as a device gives it now. */
export class SignalDataPreviewModel extends DataPreviewBase {
  /** Why there is nothing to be seen. */
  noDataReason: () => string | undefined = () => undefined;
  private descriptors: DatasetChannelDescriptors | undefined;
  private isDisposed = false;

  constructor(dataset: Dataset, deviceManager?: object) {
    super(dataset, new DataPreviewDependenciesAccessImpl(kLaneOptions), undefined, deviceManager);
  }

  /** Some inputs have settings and no signal. */
  showSignal(dataset: Dataset, recordedSignalIndex: number, ticksPerPixel: number): void {
    const signal = dataset.signals.ofInput(recordedSignalIndex);
    this.noDataReason = () => {
      if (!signal) return kNoSignalText;
      return signal.isEnabledDisplayed ? undefined : kSignalIsOffText;
    };
    this.descriptors = new DatasetChannelDescriptors(dataset, signal ? [signal] : []);
    this.descriptors.onCreate();
    this.create(this.descriptors);
    this.main?.scrollable?.zoomTo(ticksPerPixel);
  }

  override dispose(): void {
    if (this.isDisposed) return;
    this.isDisposed = true;
    super.dispose();
    this.descriptors?.dispose();
  }
}
