import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import { auto } from 'libs/serialiser/auto';
import type { DeviceProxyId } from 'libs/zorbel-sys/zorbel-types';

/** A device that an action added to a recording, with all that the engine needs to put it back. */
@persistableClass('PersistableDeviceHolder')
export class PersistableDeviceHolder extends Persistable {
  @varnSerializable() accessor className = '';
  @varnSerializable() accessor classGuid = '';
  @varnSerializable() accessor indexInClass = 0;
  @varnSerializable() accessor numInputsAdded = 0;
  /** The engine's own. */
  @varnSerializable({ ...auto }) accessor deviceHolderInfo: object = {};

  /** Without arguments, the holder is about to be read. */
  constructor(id?: DeviceProxyId, deviceHolderInfo: object = {}, numInputsAdded = 0) {
    super();
    if (!id) return;
    this.className = id.className;
    this.classGuid = id.classGuid;
    this.indexInClass = id.indexInClass;
    this.deviceHolderInfo = deviceHolderInfo;
    this.numInputsAdded = numInputsAdded;
  }

  get deviceProxyId(): DeviceProxyId {
    const { className, classGuid, indexInClass } = this;
    return { className, classGuid, indexInClass };
  }
}
