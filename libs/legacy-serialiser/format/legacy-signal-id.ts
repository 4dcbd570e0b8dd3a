import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { serializable } from 'libs/serialiser/serializable';

/** The identity and names of one signal. */
@persistableClass('SignalId')
export class LegacySerialiserSignalId extends Persistable {
  @serializable accessor id: string | undefined;
  @serializable accessor _userName: string | undefined;
  @serializable accessor _calcName: string | undefined;
  /** The id that the calculation gave the signal at first. */
  @serializable accessor _initialJsId: string | undefined;
  /** The calculation's default name before it changed for the first time. */
  @serializable accessor initialCalcName: string | undefined;

  get userName(): string {
    return this._userName || this._calcName || this.id || this._initialJsId || '';
  }

  defaultNameChanged(name: string): void {
    this.initialCalcName ||= this._calcName;
    this._calcName = name;
  }
}
