import { QelDataFlags, TTickIndexConsts } from 'engine/protocol/enums';
import type { Dataset, DatasetEvent } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalId, SignalIdSchema } from 'libs/chart-dataset/signal-id';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import type { Unit } from 'libs/chart-dataset/unit';
import { kCommonTxtUnknownSignal } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { getCalculationFunctionsCollection } from 'libs/signal-calculation-functions/calculation-functions-access';
import { kDeltaUISymbol } from 'libs/utility/time';
import { MovingAverager, MovingTrender } from 'libs/varn-algorithms/moving-average';
import { LazyEffects } from 'libs/varn-effects/lazy-effects';
import type { Recording } from 'libs/varn-recordings/recording';
import type { DataRecord, KeysOfWindow } from 'libs/window-manager/window-requests';
import { action, compareStructural, computed, observable, reaction } from 'mobx';
import { z } from 'zod';
import { createSimpleCalculation, type SimpleCalculation } from './create-simple-calculation';
import { resolveValueForDelta, type ValueForDelta } from './delta-value';
import { makeReadoutKeys } from './readout-keys';
import {
  kDefaultAveragingTimeMs,
  kDefaultDecimalPlaces,
  kDefaultTrendUpdateFastMode,
  kReadoutDataKey,
  kReadoutResetFontSizeKey,
  kReadoutSettingsKey,
  type ReadoutData,
  type ReadoutSettings,
  ReadoutSettingsSchema,
} from './readout-messages';
import { nameAmongReadouts } from './readouts-access';
import { withWindow } from './with-window';

/** Between two values that are taken of the signal. */
const kInputUpdatePeriodSec = 0.1;
/** At most, between two values that are shown. */
const kValueDisplayPeriodSec = 0.5;
/** The trend of so short a time follows at once. */
const kFastTrendMaxWindowLengthSec = 0.5;

const kNoData = localise('readout-descriptor.no-data', 'No data');

/** Stored numbers: never change one. */
export enum ReadoutDescriptorVersions {
  Latest = 1,
}

export const WindowBoundsSchema = z.object({ height: z.number(), width: z.number(), x: z.number(), y: z.number() });

export const ReadoutDescriptorSchema = ReadoutSettingsSchema.extend({
  _signalId: SignalIdSchema,
  bounds: WindowBoundsSchema.optional(),
  version: z.literal(ReadoutDescriptorVersions.Latest),
});
type StoredReadout = z.infer<typeof ReadoutDescriptorSchema>;

export interface ReadoutCallbacks {
  onWindowClosed(readout: ReadoutDescriptor): void;
  getDataValueAtCursor(signal: Signal): ValueForDelta | undefined;
  /** While sampling, as long as the chart follows the incoming data. */
  getCanSendIncomingDataToWindow(): boolean;
}

class Base {
  constructor(
    signalId: SignalId,
    readonly recording: Recording,
  ) {
    this._signalId = signalId.clone();
  }
  readonly _signalId: SignalId;

  get dataset(): Dataset {
    return this.recording.dataset;
  }
  /** The dataset's own when it has the signal: that one hears of new names and ids. */
  get signalId(): SignalId {
    return this.dataset.signals.get(this._signalId)?.id ?? this._signalId;
  }
  get windowRequestId(): string {
    return `${this.dataset.id}-${this.signalId.localId}`;
  }
  get keys(): KeysOfWindow {
    return makeReadoutKeys(this.recording);
  }
}

/**
 * One readout: a window with the value of one signal in large digits. The newest value, averaged, while sampling; the one under
 * the pointer otherwise. The window knows nothing but what it is sent.
 */
export class ReadoutDescriptor extends withWindow('readout', 'Readout')(Base) implements ReadoutSettings {
  @observable accessor decimalPlaces = kDefaultDecimalPlaces;
  @observable accessor averagingTimeMs = kDefaultAveragingTimeMs;
  @observable accessor trendUpdateFastMode = kDefaultTrendUpdateFastMode;
  @observable accessor signalNameVisible = true;
  @observable accessor unitVisible = true;
  @observable accessor trendVisible = true;

  isSendingData = false;
  private simpleCalculation: SimpleCalculation | undefined;
  private readonly effects = new LazyEffects();
  private averager = new MovingAverager(1);
  private trend = new MovingTrender(2, kInputUpdatePeriodSec);
  private timer: ReturnType<typeof setInterval> | undefined;
  /** How many steps one shown value lasts, and how many are left. Unset until the readout has sent by itself. */
  private decimateBy: number | undefined;
  private count: number | undefined;
  private lastValueStr: string | undefined;
  private lastSlope: number | undefined;
  /** Whose value is shown. Nothing while the newest one is, or none. */
  private cursorPosition: TickPositionRecord | undefined;
  /** What the last message said beside the signal's properties and the settings. */
  private lastShown: Partial<ReadoutData> | undefined;
  private stopWatching: (() => void) | undefined;

  constructor(
    signalId: SignalId,
    recording: Recording,
    private readonly callbacks: ReadoutCallbacks,
  ) {
    super(signalId, recording);
  }

  static read(record: unknown, recording: Recording, callbacks: ReadoutCallbacks): ReadoutDescriptor {
    const { _signalId, bounds, version, ...settings } = ReadoutDescriptorSchema.parse(record);
    const readout = new ReadoutDescriptor(SignalId.read(_signalId), recording, callbacks);
    readout.setReadoutSettings(settings);
    readout.bounds = bounds;
    return readout;
  }
  write(): StoredReadout {
    return {
      ...ReadoutSettingsSchema.parse(this),
      _signalId: this._signalId.write(),
      bounds: WindowBoundsSchema.safeParse(this.bounds).data,
      version: ReadoutDescriptorVersions.Latest,
    };
  }

  equals(other: ReadoutDescriptor): boolean {
    return this.signalId.equals(other.signalId) && this.dataset === other.dataset;
  }

  // What it shows

  @computed get signal(): Signal | undefined {
    return this.dataset.signals.get(this.signalId);
  }
  get signalName(): string {
    const name = this.signal?.getUniqueDisplayName(this.dataset.signals.all) ?? kCommonTxtUnknownSignal;
    return nameAmongReadouts(name, this.recording);
  }
  /** The last one; −1 without any. */
  get blockIndex(): number {
    return this.dataset.getNumberOfBlocks() - 1;
  }
  get unit(): string {
    return this.getUnitIn(this.blockIndex)?.unitName ?? '';
  }
  get colorIndex(): number {
    return this.signal?.colorIndex ?? 0;
  }
  private getUnitIn(blockIndex: number): Unit | undefined {
    return this.signal?.getUnit(blockIndex).unwrapOrUndefined();
  }

  // Life

  /** For a window that is about to open, or was opened again. Ends when the signal's values can be read. */
  async init(): Promise<void> {
    this.forgetValues();
    this.stopWatching?.();
    const stopReaction = reaction(
      () => [String(this.getUnitIn(this.blockIndex)), this.signalName, this.colorIndex],
      ([unit], [unitBefore]) => {
        if (unit !== unitBefore) this.forgetValues();
        this.sendDataOnce();
        this.clearFontSize();
      },
      { equals: compareStructural },
    );
    this.dataset.register(this.onDatasetEvent);
    this.stopWatching = () => {
      stopReaction();
      this.dataset.unregister(this.onDatasetEvent);
    };
    await this.updateCalculation();
  }

  dispose(): void {
    this.stopSendingData();
    this.stopWatching?.();
    this.stopWatching = undefined;
    this.releaseCalculation();
  }

  /** The mean and the trend begin anew: of values in two units, or from before a pause, there is neither. */
  forgetValues(): void {
    this.lastValueStr = undefined;
    this.averager = new MovingAverager(this.calculateAverageLenSamples());
    this.trend = new MovingTrender(this.calculateTrendLengthSamples(), kInputUpdatePeriodSec);
  }

  private async updateCalculation(): Promise<void> {
    await this.effects.add(() => this.createSimpleCalc(), 'create readout calculation').completeActiveEffect();
  }
  /** Of what devices sample the engine has a mean at hand. */
  private async createSimpleCalc(): Promise<void> {
    if (!this.signal?.isCalculated) return;
    const made = await createSimpleCalculation(
      getCalculationFunctionsCollection(),
      'SmoothSeconds',
      this.signalId,
      this.dataset,
      [{ name: 'Length (s)', value: kInputUpdatePeriodSec }],
    );
    this.releaseCalculation();
    const calculation = made.unwrapOrUndefined();
    // The window may have closed meanwhile.
    if (this.stopWatching) this.simpleCalculation = calculation;
    else calculation?.calculation.release();
    this.sendDataOnce();
  }
  private releaseCalculation(): void {
    this.simpleCalculation?.calculation.release();
    this.simpleCalculation = undefined;
  }

  private readonly onDatasetEvent = (event: DatasetEvent): void => {
    if (event.type === 'data changed') this.sendDataOnce();
    // The signal is computed in another way now.
    else if (event.type === 'zorbel id arrived' && event.id.equals(this.signalId)) {
      void this.updateCalculation().catch(() => {}); // the queue has reported it
    }
  };

  override onClose(): void {
    this.callbacks.onWindowClosed(this);
  }
  override onThemeChanged(): void {
    this.sendDataToWindow();
  }

  // Settings

  override onReceiveData({ dataKey, data }: DataRecord): void {
    if (dataKey !== kReadoutSettingsKey) return;
    const settings = ReadoutSettingsSchema.safeParse(data);
    if (!settings.success) return;
    // The window was told to show no trend beside the value under the pointer, which was no wish of the user.
    const trendIsAsTold = settings.data.trendVisible === this.lastShown?.trendVisible;
    this.setReadoutSettings({ ...settings.data, ...(trendIsAsTold && { trendVisible: this.trendVisible }) });
    this.resetInterval();
  }
  @action setReadoutSettings(settings: ReadoutSettings): void {
    Object.assign(this, settings);
  }

  calculateAverageLenSamples(): number {
    return Math.max(1, Math.round(this.averagingTimeMs / 1000 / kInputUpdatePeriodSec));
  }
  calculateTrendLengthSamples(): number {
    const averagingSecs = this.averagingTimeMs / 1000;
    const windowSecs = this.trendUpdateFastMode ? Math.min(kFastTrendMaxWindowLengthSec, averagingSecs) : averagingSecs;
    return Math.max(2, Math.round(windowSecs / kInputUpdatePeriodSec));
  }

  // Sending the newest values

  startSendingData(): void {
    this.stopSendingData();
    this.isSendingData = true;
    this.decimateBy = Math.min(kValueDisplayPeriodSec, this.averagingTimeMs / 1000) / kInputUpdatePeriodSec;
    this.count = this.decimateBy;
    this.timer = setInterval(() => this.sendDataToWindow(), kInputUpdatePeriodSec * 1000);
    this.clearFontSize();
    this.averager.resize(this.calculateAverageLenSamples());
    this.trend.resize(this.calculateTrendLengthSamples());
  }
  stopSendingData(): void {
    this.isSendingData = false;
    clearInterval(this.timer);
    this.timer = undefined;
    this.clearFontSize();
  }
  resetInterval(): void {
    if (this.isSendingData) this.startSendingData();
  }

  /** What the window shows is out of date, though its value may not be: where no values come in, it stays. */
  sendDataOnce(): void {
    this.count = 0;
    if (this.callbacks.getCanSendIncomingDataToWindow()) this.sendDataToWindow();
    else if (this.hasWindow && this.lastShown) {
      this.sendDataTo({ dataKey: kReadoutDataKey, data: { ...this.describe(), ...this.lastShown } });
    }
  }
  sendDataToWindow(): void {
    if (!this.hasWindow || !this.callbacks.getCanSendIncomingDataToWindow()) return;
    this.cursorPosition = undefined;
    this.sendDataTo(this.createDataPayload());
  }
  private get hasWindow(): boolean {
    return !this.canBeCreated;
  }

  clearFontSize(): void {
    this.sendDataTo({ dataKey: kReadoutResetFontSizeKey, data: {} });
  }

  /** Counts as one step of time. */
  createDataPayload(): DataRecord {
    const { signal, blockIndex } = this;
    const hasData = (this.dataset.blockLengths[blockIndex] ?? 0) > 0;
    const isReadable = signal && (this.simpleCalculation || !signal.isCalculated);
    if (isReadable && hasData) this.takeStep(signal);
    else this.lastValueStr = kNoData;
    if (this.lastValueStr === undefined && signal) {
      const first = resolveValueForDelta(signal, blockIndex, this.getValue());
      this.lastValueStr = first && this.writeValue(first);
      this.lastSlope = 0;
    }
    return this.makeRecord({ value: this.lastValueStr ?? kNoData, isTrendingUp: (this.lastSlope ?? 0) > 0 });
  }

  private takeStep(signal: Signal): void {
    const value = this.getValue();
    if (this.isLate(value)) {
      // However long the mean is, it would be taken for that of now.
      this.forgetValues();
      return;
    }
    const average = this.averager.update(value);
    const shown = resolveValueForDelta(signal, this.blockIndex, average);
    if (!shown) return;
    this.trend.push(shown.dataValue);
    const isDue = this.count !== undefined && --this.count <= 0;
    if (isDue) {
      this.count = this.decimateBy === undefined ? undefined : (this.count ?? 0) + this.decimateBy;
      this.lastValueStr = this.writeValue(shown);
    }
    if (isDue || this.trendUpdateFastMode) this.lastSlope = this.trend.getSlope();
  }

  /** The drive keeps a calculated signal waiting. */
  private isLate(value: number): boolean {
    const { simpleCalculation, blockIndex } = this;
    if (!simpleCalculation || !Number.isNaN(value)) return false;
    return this.dataset.datasetSys.isValueLate(simpleCalculation.signalId, blockIndex);
  }

  /** Of the smoothed signal, at the end of the recording. */
  getValue(): number {
    const { simpleCalculation, blockIndex, signal } = this;
    if (signal && !signal.isCalculated) {
      const { zorbelId } = signal.id;
      return zorbelId === undefined ? Number.NaN : this.dataset.datasetSys.getRecentMean(zorbelId);
    }
    if (!simpleCalculation) return Number.NaN;
    const flags = QelDataFlags.kQelDataScaleToPrefixedUnits;
    try {
      return this.dataset.datasetSys.getSignalValue(
        flags,
        simpleCalculation.signalId,
        blockIndex,
        TTickIndexConsts.kRecordEndOffset,
      );
    } catch {
      return Number.NaN; // it is still being computed
    }
  }

  private writeValue({ dataValue, isDelta }: ValueForDelta): string {
    if (!Number.isFinite(dataValue)) return kNoData;
    const text = String(Number(dataValue.toFixed(this.decimalPlaces)));
    return isDelta ? `${kDeltaUISymbol} ${text}` : text;
  }

  // The value under the pointer

  setCursorPosition(position: TickPositionRecord): void {
    this.cursorPosition = position;
    this.sendCursorPositionDataToWindow();
  }
  sendCursorPositionDataToWindow(): void {
    const payload = this.hasWindow && this.cursorPosition && this.createCursorPositionDataPayload();
    if (payload) this.sendDataTo(payload);
  }
  /** Without a value there, or as long as it is late, one from another place would be taken for it. */
  createCursorPositionDataPayload(): DataRecord | undefined {
    const { signal, cursorPosition } = this;
    if (!signal) throw new Error('No signal found for Readout');
    if (!cursorPosition) return undefined;
    const found = this.callbacks.getDataValueAtCursor(signal);
    this.lastValueStr = found ? this.writeValue(found) : kNoData;
    const unit = this.getUnitIn(cursorPosition.blockIndex)?.unitName ?? '';
    return this.makeRecord({ value: this.lastValueStr, unit, isTrendingUp: false, trendVisible: false });
  }

  /** The pointer has left the chart. */
  sendNoDataToWindow(): void {
    this.cursorPosition = undefined;
    if (!this.hasWindow || this.callbacks.getCanSendIncomingDataToWindow()) return;
    this.sendDataTo(this.makeRecord({ value: kNoData, isTrendingUp: false }));
  }

  // Messages

  private makeRecord(shown: Partial<ReadoutData> & Pick<ReadoutData, 'value' | 'isTrendingUp'>): DataRecord {
    // It may be shown again after the signal has got another unit.
    this.lastShown = { unit: this.unit, ...shown };
    return { dataKey: kReadoutDataKey, data: { ...this.describe(), ...this.lastShown } };
  }
  private describe(): Omit<ReadoutData, 'value' | 'isTrendingUp'> {
    return {
      ...ReadoutSettingsSchema.parse(this),
      signalName: this.signalName,
      color: this.signal?.color ?? { r: 0, g: 0, b: 0 },
      unit: this.unit,
    };
  }
}
