import { isLostContact } from 'engine/devices/lost-contact';
import { type RecordMode, SysEventType, TMessageSeverity } from 'engine/protocol/enums';
import type { SysEventData } from 'engine/protocol/event-data';
import type { SamplingAnswer } from 'engine/protocol/types';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { PromiseWithResolve } from 'libs/utility/promise';
import { findShell } from 'libs/varn-project/find-shell';
import { kWindowRequests } from 'libs/window-manager/window-requests';
import type { ZorbelRecordingImpl } from 'libs/zorbel/zorbel-recording';
import type { SysDeviceEvent } from 'libs/zorbel-sys/zorbel-types';
import { action, computed, observable } from 'mobx';
import type { StopInformation } from './recording-interfaces';
import { SamplingErrors } from './sampling-errors';
import { SamplingState } from './sampling-state';

export { SamplingState } from './sampling-state';

export enum SamplingStatus {
  Idle = 1,
  Starting = 2,
  Sampling = 3,
  Stopping = 4,
}

const kStatusOfState: Record<SamplingState, SamplingStatus> = {
  [SamplingState.kIdle]: SamplingStatus.Idle,
  [SamplingState.kStartSamplingRequested]: SamplingStatus.Starting,
  [SamplingState.kPreparing]: SamplingStatus.Sampling,
  [SamplingState.kRunning]: SamplingStatus.Sampling,
  [SamplingState.kStopSamplingRequested]: SamplingStatus.Stopping,
  [SamplingState.kPaused]: SamplingStatus.Stopping,
};

/** In these a request changes nothing. */
const kStartedStates = [SamplingState.kStartSamplingRequested, SamplingState.kPreparing, SamplingState.kRunning];
const kStoppedStates = [SamplingState.kIdle, SamplingState.kStopSamplingRequested];

/** What the session asks of its recording. */
export interface SessionOwner {
  readonly id: string;
  readonly status: 'uninitialized' | 'ready';
  readonly dataset: Dataset;
  readonly deviceManager: DeviceManager;
  readonly zorbelRecording: ZorbelRecordingImpl | undefined;
  reconnectToDevice(rescanDevices: boolean): void;
}

/** One call of the engine, until it has answered. */
class SamplingRequest {
  readonly deviceFailed = new PromiseWithResolve<'device error'>();
  readonly devicesCleanedUp = new PromiseWithResolve();
  /** Settles when the request has ended. */
  done: Promise<void> = Promise.resolve();

  constructor(readonly isStart: boolean) {}
}

let lastHolder = 0;

/**
 * Starts and stops the sampling of one recording. Requests, the engine's answers and its events may come in any order: the
 * state follows the events, and however a run ends, the session is idle afterwards and the computer may sleep again. A stop
 * has ended when the last samples are on the disk.
 */
export class SessionRecording extends SamplingErrors<SessionOwner> {
  @observable accessor samplingState = SamplingState.kIdle;
  blockedPowerSaveMode = false;
  private requests: readonly SamplingRequest[] = [];
  private latestRequest: SamplingRequest | undefined;
  /** A name of its own, since several recordings may sample at a time. */
  private readonly powerSaveHolder = `sampling ${++lastHolder}`;

  @computed get status(): SamplingStatus {
    const status = kStatusOfState[this.samplingState];
    if (status === undefined) console.warn(`Unknown samplingState: ${this.samplingState}`);
    return status ?? SamplingStatus.Idle;
  }
  get isSampling(): boolean {
    return this.status === SamplingStatus.Sampling;
  }
  /** The first samples are still to come. */
  get isPreparing(): boolean {
    return this.samplingState === SamplingState.kPreparing;
  }
  get idle(): boolean {
    return this.status === SamplingStatus.Idle;
  }
  get disconnectedDeviceError(): boolean {
    return this.idle && this.recording.deviceManager.missingDevices.length > 0;
  }

  /** Why the last run ended, or did not begin, when nobody has asked for its end. */
  get failure(): string | undefined {
    return this.latestRequest?.isStart && this.errorNotifications.length > 0 ? this.latestMessage : undefined;
  }

  // Requests

  /** Fails while there is a run. */
  startSampling(recordMode?: RecordMode): Promise<void> {
    if (this.samplingState !== SamplingState.kIdle) {
      throw new Error(`Attempting to start sampling when already sampling. Current status: ${this.status}`);
    }
    this.clearSamplingErrors();
    return this.setSampling(true, recordMode);
  }

  /** Fails when there is nothing to stop. */
  stopSampling(): Promise<void> {
    if (this.samplingState === SamplingState.kIdle) {
      if (!this.engineMaySample) {
        throw new Error(`Attempting to stop recording when not currently recording. Current status: ${this.status}`);
      }
      console.warn(
        `Mismatch between Sampling component and device manager sampling state when attempting to stop recording (samplingState: ${this.samplingState})`,
      );
    }
    return this.setSampling(false);
  }

  /** Never fails: what goes wrong is shown to the user. A repeated start ends at once, a repeated stop with the first. */
  setSampling(startSampling: boolean, recordMode?: RecordMode): Promise<void> {
    const isRepeated = (startSampling ? kStartedStates : kStoppedStates).includes(this.samplingState);
    // The session may have ended a run that the engine has not.
    const isOverdue = !startSampling && this.samplingState === SamplingState.kIdle && this.engineMaySample;
    if (isRepeated && !isOverdue) {
      const stop = startSampling ? undefined : this.requests.findLast(({ isStart }) => !isStart);
      return stop?.done ?? Promise.resolve();
    }
    this.setState(startSampling ? SamplingState.kStartSamplingRequested : SamplingState.kStopSamplingRequested);
    const request = new SamplingRequest(startSampling);
    this.latestRequest = request;
    this.requests = [...this.requests, request];
    request.done = this.carryOut(request, recordMode).finally(() => {
      this.requests = this.requests.filter(other => other !== request);
    });
    return request.done;
  }

  private get engineMaySample(): boolean {
    return this.recording.deviceManager.isSampling || this.requests.some(({ isStart }) => isStart);
  }

  private async carryOut(request: SamplingRequest, recordMode: RecordMode | undefined): Promise<void> {
    const { isStart } = request;
    let answer: Promise<SamplingAnswer | undefined> = Promise.resolve(undefined);
    try {
      const { dataset, zorbelRecording } = this.recording;
      // Every signal needs its place in the blocks before data arrives.
      dataset.refreshSignalData(dataset.signals.ids);
      if (!zorbelRecording) throw new Error(`The recording ${this.recording.id} is not open in the engine`);
      answer = zorbelRecording.setSampling(isStart, recordMode);
      const ended = isStart ? answer : this.whenStopped(request, answer);
      const outcome = await Promise.race([ended, request.deviceFailed.promise]);
      if (outcome === 'device error' || (isStart && !outcome)) this.onSetSamplingError();
      else this.takeAnswer(request, outcome);
    } catch (error) {
      this.onSetSamplingError(error);
    }
    // After a device error too: who stops goes on to save, or to close the file.
    if (!isStart) await answer;
  }

  /** A stop that was refused is followed by no event. */
  private async whenStopped(request: SamplingRequest, answer: Promise<SamplingAnswer | undefined>) {
    const result = await answer;
    if (result?.type !== 'SET_RECORDING_FAILED') await request.devicesCleanedUp.promise;
    return result;
  }

  private takeAnswer(request: SamplingRequest, answer: SamplingAnswer | undefined): void {
    if (!answer) {
      this.onRecordStart();
      return;
    }
    switch (answer.type) {
      case 'RECORDING_PENDING':
        // The engine's events move the state on.
        this.onRecordStart();
        break;
      case 'RECORDING_STARTED':
        this.onSetSamplingSucceeded(answer.type);
        break;
      case 'RECORDING_STOPPED':
        // An earlier run's end says nothing of the one that was asked for since.
        if (request === this.latestRequest) this.onSetSamplingSucceeded(answer.type);
        break;
      default:
        this.onSetSamplingFailed(answer);
    }
  }

  @action onSetSamplingSucceeded(type: 'RECORDING_STARTED' | 'RECORDING_STOPPED'): void {
    if (type === 'RECORDING_STARTED') this.onRecordStart();
    else this.onSamplingEnded();
  }

  @action onSetSamplingFailed(answer: { type: string; reason?: string }): void {
    this.setShowSamplingFailedReason(true);
    const { type, reason = '' } = answer;
    if (type === 'SET_RECORDING_FAILED' && !isLostContact(reason)) {
      this.samplingFailed(reason);
    }
    this.recording.reconnectToDevice(true);
    this.recording.deviceManager.onSetSamplingAvailableChanged();
    this.onSamplingEnded();
  }

  /** The devices themselves tell the user what is wrong. */
  @action onSetSamplingError(error?: unknown): void {
    if (error) console.warn('Sampling was not started or stopped', error);
    this.recording.reconnectToDevice(true);
    this.onSamplingEnded();
  }
  onSamplingStoppedUnexpectedly(_info: StopInformation): void {
    this.onSetSamplingError();
  }

  // Events of the engine

  /** The recording acts on each event after this. */
  @action onSysEvent(_error: Error | null, type: SysEventType, data?: object): void {
    switch (type) {
      case SysEventType.kOnPrepareForSampling:
        this.setState(SamplingState.kPreparing);
        break;
      case SysEventType.kOnRecordStart:
        this.setState(SamplingState.kRunning);
        this.onRecordStart();
        break;
      case SysEventType.kOnSamplingStopped:
        this.setState(SamplingState.kPaused);
        break;
      case SysEventType.kOnCleanupAfterSampling:
        this.onSamplingEnded();
        for (const { devicesCleanedUp } of this.requests) devicesCleanedUp.resolve();
        break;
      case SysEventType.kOnDeviceManagerError:
        if (!endsRequests(data as SysEventData<typeof type> | undefined)) break;
        for (const { deviceFailed } of this.requests) deviceFailed.resolve('device error');
    }
  }

  /** At every start of a block, and already when the engine is about to begin. */
  onRecordStart(): void {
    if (this.samplingState === SamplingState.kIdle || this.blockedPowerSaveMode) return;
    this.blockedPowerSaveMode = true;
    findShell()?.messages.send(kWindowRequests.kBlockPowerSaveMode, this.powerSaveHolder);
  }

  @action onSamplingEnded(): void {
    if (this.samplingState !== SamplingState.kIdle) {
      if (this.blockedPowerSaveMode) {
        findShell()?.messages.send(kWindowRequests.kUnblockPowerSaveMode, this.powerSaveHolder);
      }
      this.blockedPowerSaveMode = false;
      this.setState(SamplingState.kIdle);
    }
    for (const proxy of this.recording.deviceManager.deviceProxies) proxy.clearDeviceOutputMessages();
  }

  /** The run is given up, while the engine is still ending it. */
  @action onSamplingCancelled(): void {
    this.recording.deviceManager.onSamplingChanged();
    this.onSamplingEnded();
  }

  @action onSampingStopped(info: StopInformation): void {
    if (info.isHardwareFailure) this.recording.reconnectToDevice(true);
    this.onSamplingEnded();
  }

  /** For a new attempt: what kept the devices from sampling may be over. */
  override clearSamplingErrors(refreshDevices = true): void {
    if (refreshDevices) this.recording.deviceManager.onSetSamplingAvailableChanged();
    super.clearSamplingErrors();
  }

  @action private setState(state: SamplingState): void {
    this.samplingState = state;
  }
}

const endsRequests = (event: SysDeviceEvent | undefined): boolean =>
  !event || (event.type === 'device manager event' && event.severity === TMessageSeverity.kMessageError);
