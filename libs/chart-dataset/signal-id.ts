import type { ChannelIdRecord } from 'engine/protocol/types';
import { assertExists } from 'libs/utility/assert';
import { observable, runInAction } from 'mobx';
import { z } from 'zod';

export const SignalIdSchema = z.object({
  id: z.string().optional(),
  _userName: z.string().optional(),
  _calcName: z.string().optional(),
  _initialJsId: z.string().optional(),
  recordedIndex: z.number().optional(),
  version: z.literal(1),
});

export type StoredSignalId = z.infer<typeof SignalIdSchema>;

/**
 * Names one signal of a dataset, which it does not know. The dataset's signal owns the instance that hears from the engine;
 * copies keep what they knew and stay equal to it through new names and new ids of the engine.
 */
export class SignalId {
  /** The engine's id of the channel. */
  @observable accessor id: string | undefined;
  /** The name asked for, as the engine made it unique. */
  @observable accessor _userName: string | undefined;
  /** The name that the device or the calculation gives. */
  @observable accessor _calcName: string | undefined;
  /** Given to a calculated signal when it is made, before the engine knows it. */
  _initialJsId: string | undefined;
  /** The input of a recorded signal. */
  recordedIndex: number | undefined;

  constructor(zorbelId?: string) {
    this.id = zorbelId;
  }

  static fromRecorded(inputIndex: number, name: string): SignalId {
    return make({ recordedIndex: inputIndex, _userName: name });
  }

  /** The same output of the same calculation always gets an equal id. */
  static fromNewCalcOutput(outputName: string, calculationId: string, defaultName: string): SignalId {
    return make({ _initialJsId: `${calculationId}/${outputName}`, _calcName: defaultName });
  }

  /** The engine's id of a recorded channel is the number of its input. */
  static fromSignalIdSys(record: ChannelIdRecord, isRecorded: boolean): SignalId {
    const names = withoutEmptyTexts(record);
    return make({ ...names, recordedIndex: isRecorded && names.id ? Number(names.id) : undefined });
  }

  static read(record: StoredSignalId): SignalId {
    return make(record);
  }

  /** Absent until the engine has the channel: for a calculated signal, until its first commit. */
  get zorbelId(): string | undefined {
    return this.id;
  }

  /** Unique in the dataset and the same for the life of the signal, in copies and in cloned datasets. */
  get localId(): string {
    if (this._initialJsId) return this._initialJsId;
    return this.recordedIndex === undefined ? (this.id ?? '') : `recorded-${this.recordedIndex}`;
  }

  get userName(): string | undefined {
    return this._userName;
  }
  get calcName(): string | undefined {
    return this._calcName;
  }

  /** Also of one that is gone. */
  isOutputOf(calculationId: string): boolean {
    return this._initialJsId?.startsWith(`${calculationId}/`) ?? false;
  }

  /** Whether both name the same signal; they may be of different datasets. */
  equals(other: SignalId): boolean {
    if (this._initialJsId && other._initialJsId) return this._initialJsId === other._initialJsId;
    if (this.recordedIndex !== undefined && other.recordedIndex !== undefined) {
      return this.recordedIndex === other.recordedIndex;
    }
    return this.id === other.id && (this.id !== undefined || this.localId === other.localId);
  }

  clone(): SignalId {
    return make(this);
  }

  write(): StoredSignalId {
    const { id, _userName, _calcName, _initialJsId, recordedIndex } = this;
    return { id, _userName, _calcName, _initialJsId, recordedIndex, version: 1 };
  }

  /** The engine has the channel, or knows it under another id or name. */
  zorbelIdArrived(record: ChannelIdRecord): void {
    runInAction(() => Object.assign(this, withoutEmptyTexts(record)));
  }

  defaultNameChanged(name: string): void {
    this.onCalculationUpdated(name);
  }

  onCalculationUpdated(name: string): void {
    runInAction(() => {
      this._calcName = name;
    });
  }

  setEditableName(name: string): void {
    runInAction(() => {
      this._userName = name;
    });
  }
}

/** The engine's id, for calls that need the channel. Developers are told when there is none yet. */
export const requireZorbelId = (signalId: SignalId): string | undefined =>
  assertExists(
    signalId.zorbelId,
    "Signal's zorbelId is undefined. This usually means the calculation for this signal is still committing.",
  );

/** In the engine's records an empty text stands for what is not there. */
const withoutEmptyTexts = ({ id, _userName, _calcName }: ChannelIdRecord) => ({
  id: id || undefined,
  _userName: _userName || undefined,
  _calcName: _calcName || undefined,
});

type Fields = Partial<Omit<StoredSignalId, 'version'>>;

function make({ id, _userName, _calcName, _initialJsId, recordedIndex }: Fields): SignalId {
  const signalId = new SignalId(id);
  signalId._userName = _userName;
  signalId._calcName = _calcName;
  signalId._initialJsId = _initialJsId;
  signalId.recordedIndex = recordedIndex;
  return signalId;
}
