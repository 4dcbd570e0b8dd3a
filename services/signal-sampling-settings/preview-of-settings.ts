import { RecordMode } from 'engine/protocol/enums';
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalDeviceSettings } from 'libs/chart-dataset/signal-device-settings';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceSettingsDescriptor } from 'libs/device-manager/device-manager-interfaces';
import type { DeviceProxy } from 'libs/device-manager/device-proxy';
import { requireExists } from 'libs/utility/assert';
import { PromiseWithResolve } from 'libs/utility/promise';
import { isDeviceUISignalPreview } from 'libs/varn-devices-ui/device-ui-elements';
import { CancellableDeviceSettingsViewContent } from 'libs/varn-devices-ui/settings-view-content';
import type { PanelContainer } from 'libs/varn-devices-ui/settings-views';
import { lookupRecordingFromDataset } from 'libs/varn-recordings/dataset-recording-migration';
import type { Recording } from 'libs/varn-recordings/recording';
import { reaction, runInAction } from 'mobx';
import { SamplingButtonVM } from 'services/toggle-sampling-view-button/sampling-button-vm';
import { applyOneOffActions, type OneOffAction } from './one-off-actions';

/** The hardware is free a moment after a recording has ended. */
const kRetryMs = 100;
const kMaxTries = 20;

/** Of panels that were closed. The next one of the same recording waits until that has its hardware back. */
const endings = new WeakMap<Recording, Promise<void>>();

/** The device that gives the signal is there. */
export const isConnected = ({ device }: SignalDeviceSettings): boolean =>
  (device as DeviceProxy | undefined)?.physicalDevice !== undefined;

/** The settings of a signal as the recording has them. */
export class ShownSettings {
  readonly content = CancellableDeviceSettingsViewContent.create();

  constructor(
    readonly signal: Signal,
    readonly originalStreamSettings: SignalDeviceSettings,
  ) {}

  get descriptor(): DeviceSettingsDescriptor | undefined {
    const { deviceId, index } = this.originalStreamSettings;
    return deviceId && { type: 'stream', deviceId, streamIndex: index };
  }
  get originalDeviceManager(): DeviceManager {
    return this.originalStreamSettings.deviceManager.unwrap() as DeviceManager;
  }

  get isConnected(): boolean {
    return isConnected(this.originalStreamSettings);
  }

  show(container?: PanelContainer): void {
    const { originalStreamSettings: settings, originalDeviceManager: deviceManager } = this;
    this.showFor(deviceManager, container);
    this.content.deviceSettingsArrived(settings);
  }
  protected showFor(deviceManager: DeviceManager, container?: PanelContainer): void {
    const { descriptor } = this;
    const dataset = deviceManager.dataset.unwrap();
    if (descriptor) this.content.show(dataset, deviceManager, descriptor, undefined, container);
    else this.content.failed('The device of this signal is not part of the recording any more');
  }
  async disposeAsync(): Promise<void> {
    await this.content.disposeAsync();
  }
}

/**
 * A copy of the settings to be tried out: it samples into a dataset of its own for as long as the panel is open. The recording
 * lends it the hardware, and stops monitoring meanwhile.
 */
export class EditedSettings extends ShownSettings {
  private readonly clone = this.originalStreamSettings.cloneForPreviewSampling();
  readonly recording: Recording;
  /** Pressed again when the recording has its hardware back. */
  actionsToPerform: readonly OneOffAction[] = [];
  private wasMonitoring = false;
  private wasScheduled = false;
  private isClosing = false;
  private readonly closing = new PromiseWithResolve();
  private setUp: Promise<void> | undefined;
  private disposal: Promise<void> | undefined;
  private stopFollowingSettings: (() => void) | undefined;
  private stopFollowingHardware: (() => void) | undefined;

  constructor(signal: Signal, streamSettings: SignalDeviceSettings) {
    super(signal, streamSettings);
    this.recording = requireExists(lookupRecordingFromDataset(signal.dataset), 'The signal belongs to no recording');
  }

  get deviceManager(): DeviceManager {
    return this.clone.deviceManager as DeviceManager;
  }

  override get isConnected(): boolean {
    return isConnected(this.clone.settingsAccess);
  }

  /** A schedule, or the user, may start the recording while the panel is open. What runs keeps its settings. */
  get isHeldByRecording(): boolean {
    return this.recording.isSampling;
  }

  override show(container?: PanelContainer): void {
    this.showFor(this.deviceManager, container);
    this.setUp = this.prepare().catch(error => {
      console.warn('Preview setup failed', error);
      // Without a living signal the settings can still be edited.
      if (!this.isClosing && !this.content.editable) this.content.failed((error as Error).message);
    });
  }

  private follow(): void {
    const { content, clone, deviceManager, recording } = this;
    // Not only after changes made here: another front end has other settings.
    this.stopFollowingSettings = reaction(
      () => deviceManager.settings.unwrapOrUndefined(),
      () => content.deviceSettingChanged(clone.settingsAccess),
    );
    // The preview ends when the recording takes the hardware, or when any of that is unplugged.
    this.stopFollowingHardware = reaction(
      () => recording.idle && !deviceManager.isSampling && this.isConnected,
      canGoOn => {
        if (canGoOn) void this.startPreview();
      },
    );
  }

  /** The user may close the panel at any time: each step asks whether it is still wanted. */
  private async prepare(): Promise<void> {
    const { content, clone, deviceManager, recording } = this;
    await endings.get(recording);
    if (this.isClosing) return;
    this.setHardwareLent(true);
    // Also one that has been started and has no samples yet.
    if (recording.isSampling && !recording.isRecording) {
      this.wasMonitoring = true;
      this.wasScheduled = this.isScheduled;
      await recording.setSampling(false);
    }
    await deviceManager.completeEffects();
    if (this.isClosing) return;
    content.deviceSettingsArrived(clone.settingsAccess);
    await content.settingsAreEditable();
    const previews = content.editable?.area.elements.filter(isDeviceUISignalPreview) ?? [];
    await Promise.race([
      Promise.all(previews.map(({ preview }) => preview?.waitForInitialSize())),
      this.closing.promise,
    ]);
    if (this.isClosing) return;
    this.follow();
    await this.startPreview();
  }

  private async startPreview(): Promise<void> {
    const { deviceManager } = this;
    for (let tries = 0; tries < kMaxTries && !deviceManager.refreshSamplingAvailable(); tries++) {
      await Promise.race([new Promise(resolve => setTimeout(resolve, kRetryMs)), this.closing.promise]);
    }
    if (this.isClosing || deviceManager.isSampling || this.isHeldByRecording) return;
    if (deviceManager.refreshSamplingAvailable(true)) {
      this.content.samplingStarted();
      await deviceManager.setSampling(true);
    } else console.warn('The preview cannot sample: the device is not ready');
  }

  /** Before the recording gets the settings, so that its devices are free to take them. */
  async stopPreview(): Promise<void> {
    this.stopFollowingHardware?.();
    if (this.deviceManager.isSampling) await this.deviceManager.setSampling(false);
  }

  /** The panel may go away by itself while it is being closed. */
  override disposeAsync(): Promise<void> {
    if (!this.disposal) {
      this.disposal = this.doDispose();
      endings.set(
        this.recording,
        this.disposal.catch(() => {}),
      );
    }
    return this.disposal;
  }
  private async doDispose(): Promise<void> {
    const { recording, descriptor } = this;
    this.isClosing = true;
    this.closing.resolve();
    await this.setUp;
    this.stopFollowingSettings?.();
    this.stopFollowingHardware?.();
    // Whatever fails here, the recording gets its hardware back.
    for (const step of [() => super.disposeAsync(), () => this.clone.dispose()]) {
      await step().catch(error => console.warn('The preview did not end as it should', error));
    }
    const { deviceManager } = recording;
    // The recording may have been closed together with the panel.
    if (deviceManager.disposed) return;
    deviceManager.establishContextWithProxies();
    deviceManager.refreshDevices();
    this.setHardwareLent(false);
    if (descriptor) await applyOneOffActions(this.actionsToPerform, deviceManager, descriptor.deviceId);
    // Meanwhile the schedule that monitored may have ended, or somebody may have recorded.
    const isWanted = this.isScheduled === this.wasScheduled && deviceManager.recordMode === RecordMode.kMonitor;
    if (this.wasMonitoring && isWanted && recording.idle) await recording.setSampling(true, RecordMode.kMonitor);
  }

  private get isScheduled(): boolean {
    return new SamplingButtonVM(this.recording).scheduleEnabled;
  }

  private setHardwareLent(isLent: boolean): void {
    runInAction(() => {
      for (const proxy of this.recording.deviceManager.deviceProxies) proxy.isLentToPreview = isLent;
    });
  }
}
