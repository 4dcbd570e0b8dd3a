/** Hardware as others speak of it: without the engine's object, so that it can be compared and stored. */
import type { PhysicalDeviceInfo } from 'engine/protocol/types';
import { isQuellanR } from 'libs/device-manager/identify-device';
import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { varnSerializable } from 'libs/persistence/varn-serializable';

/** Names a unit, with what it can record and stimulate. */
export type DeviceDescriptor = Pick<
  PhysicalDeviceInfo,
  'id' | 'modelName' | 'serial' | 'numAnalogInputs' | 'numDigitalInputs' | 'numAnalogOutputs' | 'numDigitalOutputs'
>;

/** Two units never share an id or a serial number. A device that has neither is nobody's match. */
export const descriptorsMatch = (
  a: Pick<DeviceDescriptor, 'id' | 'serial'>,
  b: Pick<DeviceDescriptor, 'id' | 'serial'>,
): boolean => (a.id || a.serial) !== '' && a.id === b.id && a.serial === b.serial;

const kDefaults: PhysicalDeviceInfo = {
  id: '',
  modelName: '',
  displayName: '',
  serial: '',
  deviceError: '',
  isPrimary: true,
  isSupported: true,
  needsRestart: false,
  isSampling: false,
  connectionError: false,
  inUseByCompatibleApplication: false,
  kvrError: false,
  numAnalogInputs: 4,
  numDigitalInputs: 2,
  numAnalogOutputs: 0,
  numDigitalOutputs: 0,
};

/** Answers questions about hardware of which not everything may be known. */
export class PhysicalDeviceInfoModel {
  readonly info: PhysicalDeviceInfo;

  constructor(known: Partial<PhysicalDeviceInfo>) {
    this.info = { ...kDefaults, ...known };
  }

  equals(other: PhysicalDeviceInfoModel): boolean {
    return descriptorsMatch(this.info, other.info);
  }

  /** Without hardware there is still a record, of a device that has no inputs. */
  isActualDevice(): boolean {
    return isQuellanR(this.info.serial) || this.info.numAnalogInputs > 0;
  }

  readyForSampling(): boolean {
    const { info } = this;
    const isUsable = info.isSupported && info.isPrimary && this.isActualDevice() && !info.isSampling;
    const hasTrouble =
      info.needsRestart || info.inUseByCompatibleApplication || info.connectionError || info.deviceError !== '';
    return isUsable && !hasTrouble;
  }
}

/** A descriptor in a stored action. */
@persistableClass('PersistablePhysicalDeviceDescriptor')
export class PersistablePhysicalDeviceDescriptor extends Persistable implements DeviceDescriptor {
  @varnSerializable() accessor id: string;
  @varnSerializable() accessor modelName: string;
  @varnSerializable() accessor serial: string;
  @varnSerializable() accessor numAnalogInputs: number;
  @varnSerializable() accessor numDigitalInputs: number;
  @varnSerializable() accessor numAnalogOutputs: number;
  @varnSerializable() accessor numDigitalOutputs: number;

  constructor(
    id = '',
    modelName = '',
    serial = '',
    numAnalogInputs = 0,
    numDigitalInputs = 0,
    numAnalogOutputs = 0,
    numDigitalOutputs = 0,
  ) {
    super();
    this.id = id;
    this.modelName = modelName;
    this.serial = serial;
    this.numAnalogInputs = numAnalogInputs;
    this.numDigitalInputs = numDigitalInputs;
    this.numAnalogOutputs = numAnalogOutputs;
    this.numDigitalOutputs = numDigitalOutputs;
  }

  static create(descriptor: DeviceDescriptor): PersistablePhysicalDeviceDescriptor {
    const { id, modelName, serial, numAnalogInputs, numDigitalInputs, numAnalogOutputs, numDigitalOutputs } =
      descriptor;
    return new PersistablePhysicalDeviceDescriptor(
      id,
      modelName,
      serial,
      numAnalogInputs,
      numDigitalInputs,
      numAnalogOutputs,
      numDigitalOutputs,
    );
  }
  static fromInfo(info: PhysicalDeviceInfo): PersistablePhysicalDeviceDescriptor {
    return PersistablePhysicalDeviceDescriptor.create(info);
  }

  override toString(): string {
    return this.modelName;
  }

  toDescriptor(): DeviceDescriptor {
    const { id, modelName, serial, numAnalogInputs, numDigitalInputs, numAnalogOutputs, numDigitalOutputs } = this;
    return { id, modelName, serial, numAnalogInputs, numDigitalInputs, numAnalogOutputs, numDigitalOutputs };
  }
}
