/** What each front end adds to the settings of an input. */
import type { StreamRecord } from 'engine/devices/settings-tree';
import type { DeviceUIElementDescription } from 'libs/varn-devices-ui/device-ui-elements';
import {
  AbsoluteConductivityReadout,
  describeDCRestoreAction,
  describeLowerLimit,
  describeOffsetAdjustment,
  describePelmoraZeroAction,
  describeSpirometerZero,
  describeTessalyOffset,
  describeTessalyZero,
  describeVorrinZeroAction,
  describeZeroingAction,
} from './hardware-elements';
import { SettingElements } from './setting-elements';
import {
  type GetStatus,
  getSetting,
  getSupportedSetting,
  type HardwareAccess,
  type PerformAction,
  type StreamDescription,
} from './stream-description';

type Elements = DeviceUIElementDescription[];

/** Digital ones drive the right leg and headphones; the others have a filter for the mains. */
export const isDigitalPulvane = (stream: StreamRecord): boolean =>
  ['RightLegDrive', 'HeadphoneOutput'].some(key => getSupportedSetting(stream, key));

/**
 * Elements appear in the panel in the order they are added here. What is left out depends on the
 * stream's settings, so the same function serves digital and other Pulvanes.
 */
export function describePulvaneUI(stream: StreamRecord, input: StreamDescription, getStatus: GetStatus): Elements {
  const settings = new SettingElements(stream);
  // Both filters must be there before any of the three controls is offered. With only one of them,
  // the lists and the EEG toggle are all missing.
  if (getSetting(stream, 'LPFilter') && getSetting(stream, 'HPFilter')) {
    settings.list('LPFilter').list('HPFilter').plainToggle('EEGMode');
  }
  if (isDigitalPulvane(stream)) {
    // One offset object is both shown and handed to the zeroing button, which reads it again when
    // done. A second object would leave the shown one with its old value. DC Restore and Zero are
    // both added, and their `show` functions decide by the high-pass filter which of them the user
    // sees.
    const offset = describeOffsetAdjustment(input, getStatus);
    settings
      .add(describeDCRestoreAction(input), describeZeroingAction(input, offset), offset)
      .toggles('RightLegDrive', 'HeadphoneOutput');
  } else settings.plainToggle('MainsNotch');
  return settings.toggles('MainsFilter', 'Invert', 'AntiAlias').elements;
}

/**
 * The lower limit is made first because the zero action needs that very object, to read it again
 * after zeroing, although the two stand apart in the panel.
 */
export function describeVorrinUI(stream: StreamRecord, input: StreamDescription, access: HardwareAccess): Elements {
  const lowerLimit = describeLowerLimit(input, access);
  return new SettingElements(stream)
    .add(lowerLimit)
    .toggles('AntiAlias')
    .add(
      { type: 'message', label: 'Zeroing', text: 'Zeroing must be performed before recording data.' },
      describeVorrinZeroAction(input, lowerLimit, access),
    ).elements;
}

export function describeTessalyUI(stream: StreamRecord, input: StreamDescription, access: HardwareAccess): Elements {
  // Kept in a variable so that the automatic zero refreshes the same offset that the panel shows.
  const offset = describeTessalyOffset(input, access);
  return new SettingElements(stream)
    .list('LPFilter')
    .add(offset, describeTessalyZero(input, offset, access))
    .toggles('Invert', 'MainsFilter', 'AntiAlias').elements;
}

export function describePelmoraUI(stream: StreamRecord, input: StreamDescription, access: HardwareAccess): Elements {
  // Made before the steps because the second of them, the subject zero, refreshes it.
  const readout = new AbsoluteConductivityReadout(input, access.getStatus);
  return new SettingElements(stream).toggles('AntiAlias').add(
    readout,
    {
      type: 'message',
      label: 'Zeroing',
      text: 'Zeroing is performed in two stages: an open circuit zero followed by a subject zero.',
    },
    describePelmoraZeroAction(input, readout, access),
  ).elements;
}

/**
 * Needs no input description, since settings alone are shown and nothing is asked of the hardware.
 */
export const describeQuistelUI = (stream: StreamRecord): Elements =>
  new SettingElements(stream).list('LPFilter').toggles('Invert', 'AntiAlias').elements;

export const describeQuistelTemperatureUI = (stream: StreamRecord): Elements =>
  new SettingElements(stream).list('LPFilter').toggles('Invert').elements;

/**
 * Takes only a way to act and no way to ask for a status, because no value is read back after this
 * zero.
 */
export const describeSpirometerUI = (
  stream: StreamRecord,
  input: StreamDescription,
  performAction: PerformAction,
): Elements =>
  new SettingElements(stream)
    .supportedList('LPFilter')
    .add(describeSpirometerZero(input, performAction))
    .toggles('Invert', 'AntiAlias').elements;

export function describeInputAmplifierUI(stream: StreamRecord): Elements {
  const settings = new SettingElements(stream);
  // The radio buttons need both settings, though only 'Differential' is changed by them: 1 is
  // single-ended and 2 is differential. If either is unsupported, the choice is left out and the
  // rest of the panel stays.
  const differential = getSupportedSetting(stream, 'Differential');
  if (differential && getSupportedSetting(stream, 'PosGrounded')) {
    settings.add({
      type: 'setting',
      controlType: 'radio',
      setting: differential,
      radioOptions: [
        { label: 'Single-ended', value: 1 },
        { label: 'Differential', value: 2 },
      ],
    });
  }
  return settings.list('LPFilter').toggles('ACCoupled', 'MainsFilter', 'Invert').elements;
}

export const describePulseTransducerUI = (stream: StreamRecord): Elements =>
  new SettingElements(stream).list('LPFilter').toggles('MainsFilter', 'Invert').elements;
