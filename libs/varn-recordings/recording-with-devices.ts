/*
 * Connects a recording to the engine's events and to two sources of device events: the search for
 * hardware and its own device manager. Engine events go to the session recording first, then by
 * type to the sampling state and the listeners, or to the messages shown for devices. A finished
 * search leads either to default devices being added, while the recording still waits for them, or
 * to a reconnection. Both run through effect queues of their own. A device that asks before
 * sampling leaves a suspender here, which the user's answer releases.
 */
import { DeviceEvent, SysEventType, TMessageFlags, TMessageSeverity } from 'engine/protocol/enums';
import type { PhysicalDeviceInfo, SamplingSuspenderSys } from 'engine/protocol/types';
import type { DeviceManagerEvent } from 'libs/device-manager/device-manager-interfaces';
import { isEventSource } from 'libs/event-listeners/event-listeners';
import type { DevicesEvent, DevicesImpl } from 'libs/varn-devices/devices';
import { LazyEffects } from 'libs/varn-effects/lazy-effects';
import type { NotificationAction } from 'libs/varn-errors/error-display';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import type { ZorbelRecordingImpl } from 'libs/zorbel/zorbel-recording';
import type { SysDeviceEvent } from 'libs/zorbel-sys/zorbel-types';
import { observable, runInAction } from 'mobx';
import type { ChartSampling } from './chart-sampling';
import { lookupRecordingFromDataset } from './dataset-recording-migration';
import {
  askWhetherToBegin,
  askWhetherToStop,
  type SamplingOfMessage,
  showDeviceMessage,
  showDeviceNotification,
  tellOfForcedStop,
} from './device-messages';
import { RecordingPersistableBase } from './recording-base';
import type { SamplingEventsListener } from './recording-interfaces';
import type { SessionRecording } from './sampling';
import { getStopInformation } from './stop-information';

/** How a recording follows the engine and its devices, and keeps connected to them. */
export abstract class RecordingWithDevices extends RecordingPersistableBase {
  /**
   * While it is undefined, a reconnection gets no answer and reports neither success nor failure.
   */
  zorbelRecording: ZorbelRecordingImpl | undefined;
  devicesRef: DevicesImpl | undefined;
  samplingState: ChartSampling | undefined;
  /**
   * Replaced on each change and not altered in place, so a listener may add or remove one while
   * tellListeners is still going through the old array.
   */
  listeners: readonly SamplingEventsListener[] = [];
  abstract readonly id: string;
  abstract readonly sessionRecording: SessionRecording;
  protected abstract readonly isDisposed: boolean;

  /** A new recording that has yet to get the best device there is. */
  awaitingDefaultDevices = false;
  suppressingAddDefaultDevices = false;
  /**
   * Observable, so that views can follow it; setReconnecting changes it within an action.
   */
  @observable accessor reconnectingToDevice = false;
  protected readonly reconnectEffect = new LazyEffects();
  protected readonly addDefaultDeviceEffect = new LazyEffects();
  /** Held by a device that has asked whether to sample. */
  private samplingSuspender: SamplingSuspenderSys | undefined;
  private unregisterFromDevices: (() => void) | undefined;
  private unregisterFromDeviceManager: (() => void) | undefined;

  // Listeners

  addSamplingEventsListener(listener: SamplingEventsListener): void {
    // Adding the same listener twice has no effect, so it hears an event once and a single removal
    // is enough.
    if (!this.listeners.includes(listener)) this.listeners = [...this.listeners, listener];
  }
  removeSamplingEventsListener(listener: SamplingEventsListener): void {
    this.listeners = this.listeners.filter(other => other !== listener);
  }
  onRecordingUpdate(): void {
    this.tellListeners(listener => listener.onRecordingUpdate());
  }
  onRecordingUpdateSlow(): void {
    this.tellListeners(listener => listener.onRecordingUpdateSlow?.());
  }
  onRecordingUpdateVerySlow(): void {
    this.tellListeners(listener => listener.onRecordingUpdateVerySlow?.());
  }

  /** One that fails keeps nothing from the others. */
  private tellListeners(tell: (listener: SamplingEventsListener) => void): void {
    for (const listener of this.listeners) {
      try {
        tell(listener);
      } catch (error) {
        console.error(error);
      }
    }
  }

  // Events of the engine

  readonly onSysEvent = (error: Error | null, type: SysEventType, data?: object): void => {
    const { dataset } = this;
    // Told ahead of the switch, and of types that the switch does not handle too.
    this.sessionRecording.onSysEvent(error, type, data);
    switch (type) {
      case SysEventType.kOnRecordStart: {
        const { recordFlags } = data as { recordFlags: number };
        // The signal data is refreshed before the sampling state and the listeners hear of the
        // start, so they find it up to date.
        dataset.refreshSignalData(dataset.signals.ids);
        this.samplingState?.onRecordingStarted();
        this.tellListeners(listener => listener.onRecordingStarted(dataset.samplingTickSource, recordFlags));
        break;
      }
      case SysEventType.kOnRecordEnd: {
        // The end of a record concerns the listeners alone; the refresh and the sampling state
        // wait for kOnSamplingStopped.
        const info = getStopInformation(dataset);
        this.tellListeners(listener => listener.onRecordEnd(dataset, info));
        break;
      }
      case SysEventType.kOnSamplingStopped: {
        // Taken before the refresh and the callbacks, so the session recording and the listeners
        // get the same account of the stop.
        const info = getStopInformation(dataset);
        dataset.refreshSignalData(dataset.signals.ids);
        this.samplingState?.onRecordingStopped();
        this.sessionRecording.onSampingStopped(info);
        this.tellListeners(listener => listener.onRecordingStopped(dataset, info));
        break;
      }
      case SysEventType.kOnDeviceManagerError:
      case SysEventType.kOnDeviceEvent:
        // A message that cannot be handled is logged here and does not throw back into the code
        // that delivered the event.
        try {
          this.handleDeviceSysEvent(data as SysDeviceEvent);
        } catch (failure) {
          console.error(getErrorObject(failure).message);
        }
    }
  };

  // Messages of devices. The device manager has marked those that end sampling, or may end it.

  handleDeviceSysEvent(event: SysDeviceEvent): void {
    const { flags = 0, severity, deviceEvent, samplingSuspender } = event;
    // The type is a field within the flags, so it is masked out and compared as a whole. Zero
    // means that the message neither asks for a stop nor forces one.
    const messageType = flags & TMessageFlags.kMessageTypeMask;
    const isTrouble =
      (flags & TMessageFlags.kMessageDeviceError) !== 0 ||
      messageType !== 0 ||
      severity === TMessageSeverity.kMessageError;
    // Drops plain device events that carry no error flag, no message type and no error severity.
    // Events of another kind go on even without trouble.
    if (deviceEvent === DeviceEvent.kDeviceEvent && !isTrouble) return;

    const sampling = this.samplingOfMessages;
    if (samplingSuspender) {
      // One suspender is held at a time: an earlier one is refused before the new one takes its
      // place. The new one is stored before the question is put, so that the answer finds it.
      this.releaseSamplingSuspender(false);
      this.samplingSuspender = samplingSuspender;
      askWhetherToBegin(event, sampling);
    } else if (messageType === TMessageFlags.kMessageQueryStop) askWhetherToStop(event, sampling);
    else if (messageType === TMessageFlags.kMessageForceStop) tellOfForcedStop(event, sampling);
    else showDeviceMessage(event, sampling);
  }

  showDeviceErrorNotification(
    event: SysDeviceEvent,
    actions: readonly NotificationAction[],
    defaultSeverity?: TMessageSeverity,
  ): void {
    showDeviceNotification(event, this.id, actions, defaultSeverity);
  }

  private get samplingOfMessages(): SamplingOfMessage {
    return {
      recordingId: this.id,
      // Nobody waits for this request, so its failure is caught here and would otherwise be an
      // unhandled rejection.
      stopSampling: () => void this.deviceManager.setSampling(false).catch(error => console.warn(error)),
      preventSampling: () => this.releaseSamplingSuspender(false),
      // Refuses the device as preventSampling does, and also tells the session recording that
      // sampling was cancelled.
      cancelSampling: () => {
        this.releaseSamplingSuspender(false);
        this.sessionRecording.onSamplingCancelled();
      },
      // The session recording is told before the device is let go, so it is prepared when sampling
      // goes ahead.
      allowSampling: () => {
        this.sessionRecording.onRecordStart();
        this.releaseSamplingSuspender(true);
      },
    };
  }

  /**
   * Forgets the suspender once it is released, so a second call does nothing, whichever answer it
   * brings.
   */
  protected releaseSamplingSuspender(allowSampling: boolean): void {
    this.samplingSuspender?.release(allowSampling);
    this.samplingSuspender = undefined;
  }

  // Connections

  /** One that was deleted may come back, and lives on until then; what happens to it is no action of the project. */
  protected get isInProject(): boolean {
    // Looks up which recording the project has for this dataset and compares identity. The result
    // decides whether adding default devices counts as a user action.
    return Object.is(lookupRecordingFromDataset(this.dataset), this);
  }

  registerWithDevices(): void {
    // Drops the earlier registration first, so this can be called again when devicesRef has
    // changed. The stored function keeps the object it registered with, and so unregisters from
    // that one and not from its successor.
    this.unregisterFromDevices?.();
    const devices = this.devicesRef;
    if (!devices || !isEventSource(devices)) return;
    devices.register(this.onDevicesEvent);
    this.unregisterFromDevices = () => devices.unregister(this.onDevicesEvent);
  }
  registerWithDeviceManager(): void {
    this.unregisterFromDeviceManager?.();
    const { deviceManager } = this;
    deviceManager.register(this.onDeviceManagerEvent);
    this.unregisterFromDeviceManager = () => deviceManager.unregister(this.onDeviceManagerEvent);
  }
  protected unregisterFromAllDevices(): void {
    this.unregisterFromDevices?.();
    this.unregisterFromDeviceManager?.();
  }

  /**
   * A property and not a method, so the same function object, bound to this recording, is passed
   * to register and to unregister.
   */
  private readonly onDevicesEvent = ({ type }: DevicesEvent): void => {
    if (type !== 'search completed') return;
    // A recording that still waits gets new devices; another one tries those it has. No rescan is
    // asked for, as a search has just ended.
    if (this.awaitingDefaultDevices) void this.addAnyDefaultDevices(this.isInProject);
    else this.reconnectToDevice(false);
  };

  private readonly onDeviceManagerEvent = ({ type }: DeviceManagerEvent): void => {
    if (type !== 'hardware scan completed') return;
    // The condition also holds for an empty list, so a recording without devices has its sampling
    // errors cleared as well.
    if (this.deviceManager.deviceProxies.every(({ canSample }) => canSample)) {
      this.sessionRecording.clearSamplingErrors();
    }
  };

  /** Never fails. Rescanning also looks for hardware that has answered no more. */
  async reconnectToDeviceAsync(rescanDevices: boolean): Promise<void> {
    // A disposed recording starts no reconnection; reconnect looks again after its wait, since
    // disposal may happen meanwhile.
    if (this.isDisposed) return;
    await this.reconnectEffect
      .add(() => this.reconnect(rescanDevices), 'reconnecting to the devices of a recording')
      .completeActiveEffect();
  }
  reconnectToDevice(rescanDevices: boolean): void {
    void this.reconnectToDeviceAsync(rescanDevices);
  }

  private async reconnect(rescanDevices: boolean): Promise<void> {
    this.setReconnecting(true);
    try {
      const answer = await this.zorbelRecording?.reconnectToDevices(rescanDevices);
      if (this.isDisposed) return;
      if (answer?.type === 'RECORDING_AVAILABLE') this.onReconnectToDeviceSucceeded();
      else if (answer) {
        // The mark is set before the failure is handled, so the refresh there already sees a
        // device that needs a restart.
        if (answer.type === 'HUNG_DEVICE_NEEDS_RESTART') answer.device.needsRestart = true;
        this.onReconnectToDeviceFailed(answer.device);
      }
    } catch (error) {
      // Whatever was thrown becomes an Error with its message, and no device is named, because no
      // answer came.
      this.onReconnectToDeviceFailed(undefined, new Error(getErrorObject(error).message));
    }
    // The hardware may be in another state now.
    this.devicesRef?.updateAvailableDevices();
    this.setReconnecting(false);
  }

  onReconnectToDeviceSucceeded(): void {
    this.deviceManager.refreshDevices();
  }
  /** The state of each device says what is wrong with it. */
  onReconnectToDeviceFailed(device?: PhysicalDeviceInfo, error?: Error): void {
    if (error) console.warn('The devices of a recording could not be reached', error);
    else console.warn(`${device?.displayName} is not ready to sample`);
    // Refreshed before the event goes out, so those who hear it find the current state of the
    // devices.
    this.deviceManager.refreshDevices();
    void this.deviceManager.emit({ type: 'reconnect to device failed' });
  }

  private setReconnecting(isReconnecting: boolean): void {
    // Parts of reconnect run after an await, outside a MobX action, so the change to the
    // observable gets its own.
    runInAction(() => {
      this.reconnectingToDevice = isReconnecting;
    });
  }

  // Default devices

  setSuppressAddDefaultDevices(isSuppressed: boolean): void {
    this.suppressingAddDefaultDevices = isSuppressed;
  }

  /** Never fails. Without free hardware the recording goes on waiting for the next search. */
  async addAnyDefaultDevices(asUserAction: boolean): Promise<void> {
    // Leaves awaitingDefaultDevices as it is, so once the suppression is lifted, a later search
    // tries again. Looked at on entry only: an addition that is already queued goes ahead.
    if (this.suppressingAddDefaultDevices) return;
    const add = async () => {
      await this.deviceManager.addAnyDefaultDevices(asUserAction);
      // Asks whether the recording has a device now, not whether this call added one. With none,
      // the flag stays set and the next finished search comes back here.
      if (this.deviceManager.deviceProxies.length > 0) this.awaitingDefaultDevices = false;
    };
    await this.addDefaultDeviceEffect
      .add(add, 'adding default devices to recording')
      .completeActiveEffect()
      .catch(() => {}); // the queue has reported it
  }
}
