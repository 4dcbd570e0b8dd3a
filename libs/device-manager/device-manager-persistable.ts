/** What is stored of a recording's devices. */
import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { objectNoRefs } from 'libs/persistence/references';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import { auto } from 'libs/serialiser/auto';
import { observable, runInAction } from 'mobx';

@persistableClass('DeviceManagerPersistState')
export class DeviceManagerPersistState extends Persistable {
  /** From the first recordings; only carried along. */
  @varnSerializable({ ...auto }) accessor deviceTypeToUseIfAvailable: unknown;
  /** All settings as the engine's text: filled for a save, and taken out after reading. */
  @varnSerializable() @observable accessor _deviceManagerSettingsStr: string | undefined;
  /** Each signal may have a sampling rate of its own. */
  @varnSerializable() @observable accessor _multiRate = false;
}

export class DeviceManagerPersistable extends Persistable {
  @varnSerializable(objectNoRefs()) accessor state = new DeviceManagerPersistState();

  get deviceTypeToUseIfAvailable(): unknown {
    return this.state.deviceTypeToUseIfAvailable;
  }
  set deviceTypeToUseIfAvailable(type: unknown) {
    this.state.deviceTypeToUseIfAvailable = type;
  }
  get _deviceManagerSettingsStr(): string | undefined {
    return this.state._deviceManagerSettingsStr;
  }
  set _deviceManagerSettingsStr(settings: string | undefined) {
    runInAction(() => {
      this.state._deviceManagerSettingsStr = settings;
    });
  }
  get _multiRate(): boolean {
    return this.state._multiRate;
  }
  set _multiRate(multiRate: boolean) {
    runInAction(() => {
      this.state._multiRate = multiRate;
    });
  }
}
