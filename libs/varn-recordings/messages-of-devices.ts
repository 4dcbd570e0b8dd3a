import { TMessageFlags } from 'engine/protocol/enums';
import type { SamplingSuspenderSys } from 'engine/protocol/types';
import { concernsSampling, type SysDeviceEvent } from 'libs/zorbel-sys/zorbel-types';
import {
  askWhetherToBegin,
  askWhetherToStop,
  type SamplingOfMessage,
  showDeviceMessage,
  tellOfForcedStop,
} from './device-messages';

interface SampledRecording {
  readonly id: string;
  readonly deviceManager: { setSampling(startSampling: boolean): Promise<unknown> };
  readonly sessionRecording: { onSamplingCancelled(): void; onRecordStart(): void };
}

/** What the devices of a recording say. The device manager has marked messages that end sampling, or may end it. */
export class MessagesOfDevices {
  /** Held by a device that has asked whether to sample. */
  private samplingSuspender: SamplingSuspenderSys | undefined;

  constructor(private readonly recording: SampledRecording) {}

  handle(event: SysDeviceEvent): void {
    if (!concernsSampling(event)) return;
    const { flags = 0, samplingSuspender } = event;
    const messageType = flags & TMessageFlags.kMessageTypeMask;
    const sampling = this.samplingOfMessages;
    if (samplingSuspender) {
      this.answerWaitingDevice(false);
      this.samplingSuspender = samplingSuspender;
      askWhetherToBegin(event, sampling);
    } else if (messageType === TMessageFlags.kMessageQueryStop) askWhetherToStop(event, sampling);
    else if (messageType === TMessageFlags.kMessageForceStop) tellOfForcedStop(event, sampling);
    else showDeviceMessage(event, sampling);
  }

  answerWaitingDevice(allowSampling: boolean): void {
    this.samplingSuspender?.release(allowSampling);
    this.samplingSuspender = undefined;
  }

  private get samplingOfMessages(): SamplingOfMessage {
    const { deviceManager, sessionRecording, id: recordingId } = this.recording;
    return {
      recordingId,
      stopSampling: () => void deviceManager.setSampling(false).catch(error => console.warn(error)),
      preventSampling: () => this.answerWaitingDevice(false),
      cancelSampling: () => {
        this.answerWaitingDevice(false);
        sessionRecording.onSamplingCancelled();
      },
      allowSampling: () => {
        sessionRecording.onRecordStart();
        this.answerWaitingDevice(true);
      },
    };
  }
}
