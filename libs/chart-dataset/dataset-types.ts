/**
 * The dataset, its signals and its recording as the value types of this folder use them. The classes refer to these value
 * types in turn, so only their shapes are named here.
 */
import type { DatasetSys } from 'engine/protocol/types';
import type { ActionRecording } from 'libs/undohistory/owned-actions';
import type { Maybe } from 'libs/utility/maybe';
import type { DeviceProxyId, OutputsOfDevice } from 'libs/zorbel-sys/zorbel-types';
import type { DatasetMetadata } from './dataset-metadata';
import type { DatasetSubjects } from './dataset-subjects';
import type { SignalId } from './signal-id';
import type { SignalSet } from './signal-set';
import type { SubjectDescriptor } from './subject-descriptor';
import type { Tag } from './tags';

export interface DatasetSignal {
  readonly id: SignalId;
  readonly displayName: string;
  readonly subject: SubjectDescriptor;
  setSubject(subject: SubjectDescriptor): void;
}

export interface DatasetSignals<Signal extends DatasetSignal = DatasetSignal> {
  readonly items: readonly Signal[];
  readonly all: readonly Signal[];
  readonly recorded: readonly Signal[];
  get(id: SignalId): Signal | undefined;
  findAll(name: string, subject?: SubjectDescriptor, units?: string, forBlock?: number): Signal[];
  /** The subject name '' stands for no subject. */
  findSignal(displayName: string, subjectName: string): Signal | undefined;
  findByZorbelId(zorbelId: string): Signal | undefined;
}

export interface DatasetRegion {
  readonly signalSet: SignalSet;
  readonly tags: readonly Tag[];
}

export interface DatasetRegions {
  readonly allRegions: readonly DatasetRegion[];
}

export interface DatasetDeviceManager {
  readonly deviceProxies: readonly DatasetDeviceProxy[];
  proxyFromId(id: DeviceProxyId): DatasetDeviceProxy;
  findProxyFromId(id: DeviceProxyId): DatasetDeviceProxy | undefined;
}

export interface DatasetDeviceProxy extends OutputsOfDevice {
  readonly displayName: string;
}

export interface DatasetOfSignals {
  /** The recording's id. */
  readonly id: string;
  readonly signals: DatasetSignals;
  readonly subjects: DatasetSubjects;
  readonly metadata: DatasetMetadata;
  readonly datasetSys: DatasetSys;
  /** Without the prototype. */
  readonly blocks: readonly object[];
  readonly regions: DatasetRegions;
  readonly annotations: Maybe<{ readonly allTags: readonly Tag[] }>;
  /** Absent until the devices of the recording are connected. */
  readonly deviceManagerRef: DatasetDeviceManager | undefined;
  refreshCalculatedSignalSubjects(): void;
}

export interface RecordingOfDataset extends ActionRecording {
  readonly name: string;
  readonly dataset: DatasetOfSignals;
}
