import { runInAction } from 'mobx';
import type { Constructor } from './constructor';

export type DisposableStatus = 'alive' | 'disposing' | 'disposed';

export interface Disposable {
  /** Work that comes back after the object was released tests this and drops its result unless it is "alive". */
  readonly disposableStatus: DisposableStatus;
  /** One action: what the base class disposes, then the disposal function. A second call repeats it all. */
  dispose(): void;
}

/** `disposable()(Base)` makes a class whose objects know whether they are alive. */
export function disposable<T extends object = object>(disposeObject?: (object: T) => void) {
  return <Base extends Constructor>(BaseClass: Base): Base & Constructor<Disposable> => {
    class WithDisposableStatus extends BaseClass {
      disposableStatus: DisposableStatus = 'alive';

      dispose(): void {
        runInAction(() => {
          this.disposableStatus = 'disposing';
          (BaseClass.prototype as Partial<Disposable>).dispose?.call(this);
          disposeObject?.(this as unknown as T);
          this.disposableStatus = 'disposed';
        });
      }
    }
    return WithDisposableStatus;
  };
}

export const isDisposable = (object: object): object is Disposable =>
  typeof (object as Partial<Disposable>).dispose === 'function' &&
  (object as Partial<Disposable>).disposableStatus !== undefined;
