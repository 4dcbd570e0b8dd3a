/** What the events of a dataset say. Whoever raises one and whoever hears of it both have its data from here. */
import type { DeviceEvent, SysEventType, TMessageSeverity } from './enums';
import type { AnnotationRecord, DeviceProxyId, SamplingSuspenderSys, TickPosition } from './types';

/** What an event says that is about signals. Without channels it concerns all of them. */
export interface SignalsData {
  type: 'signals data';
  channelIds?: readonly string[];
  /** More was computed; what there was holds. */
  appended?: boolean;
  /** All data from here on are gone: a service that died had not written them. */
  lostFrom?: TickPosition | undefined;
}

export interface SysDeviceEvent {
  type: 'device event' | 'device manager event';
  /** TMessageFlags */
  flags: number;
  severity: TMessageSeverity;
  deviceEvent: DeviceEvent;
  /** AlertTypes */
  alertFlags?: number;
  message: string;
  deviceName?: string;
  streamInDevice?: { deviceProxyId?: DeviceProxyId; streamIndex?: number; outputIndex?: number };
  /** One notification for each such text. */
  onceOnly?: string;
  /** What was told with this text is over. */
  takesBack?: string;
  samplingSuspender?: SamplingSuspenderSys;
}

/** What a device tells of itself. Whoever passes it on says which device that is. */
export type DeviceMessage = Pick<SysDeviceEvent, 'flags' | 'severity' | 'message'> & Partial<SysDeviceEvent>;

export interface RecordStart {
  recordFlags: number;
  blockIndex: number;
  blockLengthTicks: number;
  blockSecsPerTick: number;
}

/** An annotation that a device or a stimulus made while sampling. */
export interface SysEventAnnotationInfo {
  annotationSys: AnnotationRecord;
  /** The output that caused it. */
  deviceInfo?: { deviceProxyId: DeviceProxyId; outputIndex: number };
  /** Its properties win over the annotation's own. */
  sysPrototype?: { properties: Partial<AnnotationRecord['properties']> };
}

/** What is told with an annotation that was just made. */
export type CommentInfo = Omit<SysEventAnnotationInfo, 'annotationSys'>;

interface DataOfEvents {
  [SysEventType.kOnRecordStart]: RecordStart;
  [SysEventType.kOnSetupChannels]: SignalsData;
  [SysEventType.kOnUpdateChannels]: SignalsData;
  [SysEventType.kOnInputHardwareChanged]: SignalsData;
  [SysEventType.kOnBlockDataError]: SignalsData;
  [SysEventType.kOnDeviceManagerError]: SysDeviceEvent;
  [SysEventType.kOnDeviceEvent]: SysDeviceEvent;
  [SysEventType.kOnAnnotationEvent]: SysEventAnnotationInfo;
}

/** Events that are not listed have none. */
export type SysEventData<Type extends SysEventType> = Type extends keyof DataOfEvents ? DataOfEvents[Type] : undefined;
