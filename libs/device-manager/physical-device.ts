import type { PhysicalDeviceInfo, PhysicalDeviceSys } from 'engine/protocol/types';
import { assert } from 'libs/utility/assert';
import { PhysicalDeviceInfoModel } from 'libs/varn-devices/physical-device-info';
import { observable, observableRef, runInAction } from 'mobx';

/**
 * A unit of hardware as it was when last asked. Made freely and dropped: the engine's object stands for a real device, which
 * nobody gives back, so disposing of a wrapper leaves it alone.
 */
export class PhysicalDevice {
  @observableRef accessor info: PhysicalDeviceInfo = new PhysicalDeviceInfoModel({}).info;
  @observable accessor displayName = '';
  isDisposed = false;

  constructor(readonly sys: PhysicalDeviceSys) {
    this.refreshFromZorbel();
  }

  refreshFromZorbel(): void {
    assert(!this.isDisposed, 'A physical device was asked for its state after it had been disposed');
    if (this.isDisposed) return;
    runInAction(() => {
      this.info = this.sys.getPhysicalDeviceInfo() ?? this.info;
      this.displayName = this.sys.getDisplayName();
    });
  }

  dispose(): void {
    assert(!this.isDisposed, 'A physical device was disposed twice');
    this.isDisposed = true;
  }
}
