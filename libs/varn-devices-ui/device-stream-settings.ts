/*
 * Offers the rate, range and input type of one stream as plain properties and passes changes on to
 * the holder. Reads come from the `sys` record, while writes go by path through the holder and do
 * not touch `sys` here. Values are converted with `Number`, so one that is not numeric reads as
 * NaN.
 */
import type { SettingOption, StreamRecord } from 'engine/devices/settings-tree';
import type { SignalDeviceSettings } from 'libs/chart-dataset/signal-device-settings';
import type { DeviceStreamSettings as SettingsOfStream } from 'libs/chart-dataset/stream-settings-links';
import { settingDisplayValue } from 'libs/device-manager/setting-display-value';
import { displayValueFromSetting } from './display-value';

const kRatePath = '.samplesPerSec';
const kRangePath = '.inputSettings.range';

/** The settings of the device input that feeds a signal, as they were when this was made. */
export class DeviceStreamSettings implements SettingsOfStream {
  constructor(
    private readonly holder: SignalDeviceSettings,
    readonly sys: StreamRecord,
  ) {}

  /** Rates are in samples per second. */
  get rateNumberOptions(): number[] {
    // Options whose value is not a number are dropped, so this list can be shorter than the
    // setting's own.
    return (this.sys.samplesPerSec.options ?? []).map(({ value }) => value).filter(value => typeof value === 'number');
  }
  get samplingRate(): number {
    return Number(this.sys.samplesPerSec.value);
  }
  get samplingRateDisplay(): string {
    return settingDisplayValue('samplesPerSec', this.samplingRate) ?? '';
  }

  get rangeOptions(): readonly SettingOption[] {
    return this.sys.inputSettings.range.options ?? [];
  }
  get range(): number {
    return Number(this.sys.inputSettings.range.value);
  }
  get rangeDisplay(): string {
    return displayValueFromSetting(this.sys.inputSettings.range);
  }

  get inputHWType(): number {
    return this.sys.inputSettings.inputHWType;
  }
  /** Of an input that reads back what a stimulator gives out. */
  get associatedOutputIndex(): number | undefined {
    return this.sys.inputSettings.AssociatedOutputIndex;
  }

  // These can be undone.
  uaUpdateSamplingRate(rate: number): void {
    // This call takes the path relative to the stream, with no descriptor.
    this.holder.uaUpdateSetting(undefined, kRatePath, rate);
  }
  uaUpdateRange(range: number): void {
    this.holder.uaUpdateSetting(undefined, kRangePath, range);
  }

  updateSamplingRate(rate: number): void {
    // Unlike the undoable call, this one needs the path that `streamSettingPath` makes from the
    // relative one.
    this.holder.updateSetting(this.holder.streamSettingPath(kRatePath), rate);
  }
  updateRange(range: number): void {
    this.holder.updateSetting(this.holder.streamSettingPath(kRangePath), range);
  }
}
