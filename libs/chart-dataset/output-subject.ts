/*
 * Ties one output of a device, named by proxy id and index, to a subject, and converts that tie to
 * and from its stored form. Reading builds the object from data that fits the schema, and writing
 * gives the same shape back. The device itself is looked up only on request, so an entry can exist
 * before its device manager does. Changes of subject by name are handed to the owning
 * DatasetSubjects.
 */
import { makeOutputProxyInfo, type OutputProxyInfo, proxyIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';
import { observableRef } from 'mobx';
import { z } from 'zod';
import type { DatasetSubjects } from './dataset-subjects';
import type { DatasetDeviceManager, DatasetDeviceProxy } from './dataset-types';
import { SubjectDescriptor, SubjectDescriptorSchema } from './subject-descriptor';

export const DeviceProxyIdSchema = z.object({
  className: z.string(),
  classGuid: z.string(),
  indexInClass: z.number(),
});

/**
 * The stored key is deviceId, while the class calls the same value deviceProxyId; read and write
 * translate between the two.
 */
export const OutputSubjectSchema = z.object({
  deviceId: DeviceProxyIdSchema,
  outputIndex: z.number(),
  subject: SubjectDescriptorSchema,
});

export type StoredOutputSubject = z.infer<typeof OutputSubjectSchema>;

/** The subject that an output of a device stimulates, which the output's annotations carry. */
export class OutputSubject {
  /** Without a name when the output has none. */
  @observableRef accessor subject: SubjectDescriptor;

  /** The devices may be connected later. */
  constructor(
    readonly datasetSubjects: DatasetSubjects,
    private readonly connectedDevices: DatasetDeviceManager | undefined,
    readonly deviceProxyId: StoredOutputSubject['deviceId'],
    readonly outputIndex: number,
    subject: SubjectDescriptor,
  ) {
    this.subject = subject;
  }

  static read(
    owner: DatasetSubjects,
    deviceManager: DatasetDeviceManager | undefined,
    { deviceId, outputIndex, subject }: StoredOutputSubject,
  ): OutputSubject {
    return new OutputSubject(owner, deviceManager, deviceId, outputIndex, SubjectDescriptor.read(subject));
  }

  /** There while the recording is in use. */
  get deviceManager(): DatasetDeviceManager {
    // A manager given at construction wins; otherwise the owner's is asked for at each access, so
    // one that is set later is found too.
    return this.connectedDevices ?? this.datasetSubjects.deviceManager;
  }
  /** Of outputs whose device the recording has. */
  get deviceProxy(): DatasetDeviceProxy {
    return this.deviceManager.proxyFromId(this.deviceProxyId);
  }
  get outputProxyInfo(): OutputProxyInfo {
    return makeOutputProxyInfo(this.deviceProxy, this);
  }

  /**
   * The subject is left out of the comparison, so an entry still matches its replacement from
   * withNewSubject.
   */
  isSameOutput({ deviceProxyId, outputIndex }: Pick<OutputSubject, 'deviceProxyId' | 'outputIndex'>): boolean {
    return proxyIdsAreEqual(this.deviceProxyId, deviceProxyId) && this.outputIndex === outputIndex;
  }

  /**
   * Leaves this object as it is, and passes on connectedDevices rather than the deviceManager
   * getter, so the copy also keeps looking up its manager late.
   */
  withNewSubject(subject: SubjectDescriptor): OutputSubject {
    const { datasetSubjects, connectedDevices, deviceProxyId, outputIndex } = this;
    return new OutputSubject(datasetSubjects, connectedDevices, deviceProxyId, outputIndex, subject);
  }

  /**
   * Does not assign the subject here: the owner receives this entry with a new descriptor and
   * decides how the change is made.
   */
  uaSetSubject(name: string): void {
    this.datasetSubjects.uaSetOutputSubject(this, new SubjectDescriptor(name));
  }

  write(): StoredOutputSubject {
    const { deviceProxyId: deviceId, outputIndex, subject } = this;
    return { deviceId, outputIndex, subject: subject.write() };
  }
}
