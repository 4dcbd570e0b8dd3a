import type { PhysicalDeviceInfo } from 'engine/protocol/types';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceManagerEvent } from 'libs/device-manager/device-manager-interfaces';
import { isEventSource } from 'libs/event-listeners/event-listeners';
import type { DevicesEvent, DevicesImpl } from 'libs/varn-devices/devices';
import { LazyEffects } from 'libs/varn-effects/lazy-effects';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import type { ZorbelRecordingImpl } from 'libs/zorbel/zorbel-recording';
import { observable, runInAction, when } from 'mobx';

interface ConnectedRecording {
  readonly state: { awaitsDevices: boolean };
  readonly deviceManager: DeviceManager;
  readonly devicesRef: DevicesImpl | undefined;
  readonly zorbelRecording: ZorbelRecordingImpl | undefined;
  readonly sessionRecording: { clearSamplingErrors(): void };
  readonly isDisposed: boolean;
  readonly isInProject: boolean;
}

/** Keeps a recording connected to its devices, and finds the first ones for a new recording. */
export class DeviceConnection {
  suppressingAddDefaultDevices = false;
  @observable accessor reconnectingToDevice = false;
  private readonly reconnectEffect = new LazyEffects();
  private readonly addDefaultDeviceEffect = new LazyEffects();
  private unregisterFromDevices: (() => void) | undefined;
  private unregisterFromDeviceManager: (() => void) | undefined;

  constructor(private readonly recording: ConnectedRecording) {}

  registerWithDevices(): void {
    this.unregisterFromDevices?.();
    const { devicesRef: devices } = this.recording;
    if (!devices || !isEventSource(devices)) return;
    devices.register(this.onDevicesEvent);
    this.unregisterFromDevices = () => devices.unregister(this.onDevicesEvent);
  }
  registerWithDeviceManager(): void {
    this.unregisterFromDeviceManager?.();
    const { deviceManager } = this.recording;
    deviceManager.register(this.onDeviceManagerEvent);
    // Also by those that the user has chosen: when they are removed later, none comes by itself.
    const stopWaiting = when(
      () => deviceManager.deviceProxies.length > 0,
      () => {
        this.recording.state.awaitsDevices = false;
      },
    );
    this.unregisterFromDeviceManager = () => {
      deviceManager.unregister(this.onDeviceManagerEvent);
      stopWaiting();
    };
  }
  dispose(): void {
    this.unregisterFromDevices?.();
    this.unregisterFromDeviceManager?.();
  }
  async completeEffects(): Promise<void> {
    for (const effect of [this.addDefaultDeviceEffect, this.reconnectEffect]) await effect.completeActiveEffect();
  }

  private readonly onDevicesEvent = ({ type }: DevicesEvent): void => {
    if (type !== 'search completed') return;
    if (this.recording.state.awaitsDevices) void this.addAnyDefaultDevices(this.recording.isInProject);
    else void this.reconnectToDeviceAsync(false);
  };

  private readonly onDeviceManagerEvent = ({ type }: DeviceManagerEvent): void => {
    if (type !== 'hardware scan completed') return;
    const { deviceManager, sessionRecording } = this.recording;
    if (deviceManager.deviceProxies.every(({ canSample }) => canSample)) sessionRecording.clearSamplingErrors();
  };

  /** Never fails. Rescanning also looks for hardware that has answered no more. */
  async reconnectToDeviceAsync(rescanDevices: boolean): Promise<void> {
    if (this.recording.isDisposed) return;
    await this.reconnectEffect
      .add(() => this.reconnect(rescanDevices), 'reconnecting to the devices of a recording')
      .completeActiveEffect();
  }

  private async reconnect(rescanDevices: boolean): Promise<void> {
    const { recording } = this;
    this.setReconnecting(true);
    try {
      const answer = await recording.zorbelRecording?.reconnectToDevices(rescanDevices);
      if (recording.isDisposed) return;
      if (answer?.type === 'RECORDING_AVAILABLE') recording.deviceManager.refreshDevices();
      else if (answer) {
        if (answer.type === 'HUNG_DEVICE_NEEDS_RESTART') answer.device.needsRestart = true;
        this.onReconnectToDeviceFailed(answer.device);
      }
    } catch (error) {
      this.onReconnectToDeviceFailed(undefined, new Error(getErrorObject(error).message));
    }
    // The hardware may be in another state now.
    recording.devicesRef?.updateAvailableDevices();
    this.setReconnecting(false);
  }

  /** The state of each device says what is wrong with it. */
  private onReconnectToDeviceFailed(device?: PhysicalDeviceInfo, error?: Error): void {
    const { deviceManager } = this.recording;
    if (error) console.warn('The devices of a recording could not be reached', error);
    else console.warn(`${device?.displayName} is not ready to sample`);
    deviceManager.refreshDevices();
    void deviceManager.emit({ type: 'reconnect to device failed' });
  }

  private setReconnecting(isReconnecting: boolean): void {
    runInAction(() => {
      this.reconnectingToDevice = isReconnecting;
    });
  }

  /** Never fails. Without free hardware the recording goes on waiting for the next search. */
  async addAnyDefaultDevices(asUserAction: boolean): Promise<void> {
    if (this.suppressingAddDefaultDevices) return;
    const { deviceManager } = this.recording;
    await this.addDefaultDeviceEffect
      .add(
        async () => void (await deviceManager.addAnyDefaultDevices(asUserAction)),
        'adding default devices to recording',
      )
      .completeActiveEffect()
      .catch(() => {}); // the queue has reported it
  }
}
