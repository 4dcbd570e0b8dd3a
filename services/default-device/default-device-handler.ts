/*
 * Holds changes back until the list of devices is no longer empty. Creating or loading a project
 * registers a callback with the shared devices, and that callback makes the queue try its changes
 * again, until `dispose` takes it off.
 */
import { Persistable, persistableClass } from 'libs/persistence/index';
import { type Maybe, maybe } from 'libs/utility/maybe';
import { type DevicesImpl, getDevices } from 'libs/varn-devices/devices';
import { ChangesQueue } from 'libs/varn-effects/changes-queue';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModel } from 'libs/varn-project/project-model';
import { getShownRecording } from 'libs/varn-recordings/active-recording';

/** Changes that wait until a search has found a device. Old records of the choice of a device refer to it. */
@persistableClass('DefaultDeviceHandler')
export class DefaultDeviceHandler extends Persistable implements ProjectModel {
  private readonly devices: DevicesImpl = getDevices();
  readonly changes = new ChangesQueue(() => this.devices.all.length > 0);
  private project: FullProject | undefined;

  onCreate(project: FullProject): void {
    this.init(project);
  }
  onZorbelLoadComplete(project: FullProject): void {
    this.init(project);
  }
  private init(project: FullProject): void {
    this.project = project;
    this.devices.register(this.onSearch, 'async');
  }

  get activeRecording(): Maybe<object> {
    return maybe(getShownRecording(this.project));
  }

  /**
   * An arrow function in a field, so that `register` and `unregister` get the same function with
   * `this` bound. With a new function at each call, `dispose` could not take it off.
   */
  private readonly onSearch = async (): Promise<void> => this.changes.tryApply();

  dispose(): void {
    this.devices.unregister(this.onSearch, 'async');
  }
}
