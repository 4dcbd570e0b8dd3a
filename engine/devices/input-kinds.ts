/**
 * Every kind of front end, pod and built-in input: what it measures, which settings it has and their first values. The
 * order of the settings is the order in which panels show them.
 */
import { DeviceSettingStaticFlags, InputHWType } from '../protocol/enums';
import {
  button,
  kAmplifierLowPass,
  kAmplifierRanges,
  kFrontEndLowPass,
  kFrontEndRanges,
  kHighPass,
  kPodLowPass,
  list,
  quantities,
  toggle,
} from './setting-lists';
import type { SettingOption, SettingRecord } from './settings-tree';

export type InputKindName =
  | 'inputAmp'
  | 'genericPod'
  | 'pelmora'
  | 'tessaly'
  | 'vorrin'
  | 'pulvane'
  | 'lectornPod'
  | 'cindral'
  | 'spirometer'
  | 'quistel'
  | 'temperature'
  | 'pulseTransducer'
  | 'oxygen'
  | 'carbonDioxide'
  | 'thermistorPod'
  | 'readback';

export interface InputKind {
  type: InputHWType;
  hwName?: string;
  /** Samples a second at first. */
  rate: number;
  /** Also offers rates below one sample a second. */
  slow?: true;
  ranges: SettingOption[];
  range: number;
  /** What is measured, and how much of it (without prefix) one volt stands for; absent where volts are shown. */
  measures?: { unit: string; perVolt: number };
  settings: (unit: UnitFeatures) => Record<string, SettingRecord>;
}

/** What the settings of an input depend on besides its kind. */
export interface UnitFeatures {
  /** Mains filters of built-in amplifiers need a free Quellan R beside the unit. */
  hasQuellanR: boolean;
  /** A digital front end drives the right leg and headphones; the others have a mains notch. */
  isDigital: boolean;
}

const kHw = { hwSupport: true };

function mainsFilter(supported: boolean): SettingRecord {
  return toggle('Mains filter', 2, { hwSupport: supported });
}

/** Names the settings that wait for a Quellan R, so that a panel can show them disabled with the reason. */
function requiresQuellanR({ hasQuellanR }: UnitFeatures): SettingRecord {
  const needs = hasQuellanR ? [] : [{ value: 1, display: 'MainsFilter' }];
  return {
    ...list('Needs a Quellan R', 1, needs, { ...kHw, staticFlags: DeviceSettingStaticFlags.kQSSHideByDefault }),
    display: undefined,
  };
}

const invert = () => toggle('Invert', 2, kHw);
const antiAlias = () => toggle('Anti-alias', 2, kHw);
const defaultUnits = () => toggle('Default units', 0, { kvSettingId: 2 });
const podLowPass = (value: number) => list('Low pass', value, kPodLowPass, { kvSettingId: 1 });
const transducerLowPass = (value: number) => list('Low pass', value, kAmplifierLowPass, kHw);

function frontEndSettings(lowPass: number, highPass: number): InputKind['settings'] {
  return ({ isDigital }) => ({
    LPFilter: list('Low pass', lowPass, kFrontEndLowPass, kHw),
    HPFilter: list('High pass', highPass, kHighPass, kHw),
    EEGMode: toggle('EEG mode', 2, kHw),
    RightLegDrive: toggle('Right-leg drive', 1, { hwSupport: isDigital }),
    HeadphoneOutput: toggle('Headphone output', 2, { hwSupport: isDigital }),
    MainsNotch: toggle('Mains notch', 2, { hwSupport: !isDigital }),
    MainsFilter: mainsFilter(true),
    Invert: invert(),
    AntiAlias: antiAlias(),
  });
}

/** A pod's raw scale is one volt; its range texts are in its own unit. */
function podRanges(unit: string, perVolt: number, fullScales: number[]): SettingOption[] {
  return fullScales.map(full => ({ value: full / perVolt, display: `${full} ${unit}` }));
}

export const kInputKinds: Record<InputKindName, InputKind> = {
  inputAmp: {
    type: InputHWType.kInputAmp,
    rate: 1000,
    ranges: kAmplifierRanges,
    range: 10,
    settings: unit => ({
      Differential: list(
        'Differential',
        1,
        [
          { value: 1, display: 'Single-ended' },
          { value: 2, display: 'Differential' },
        ],
        { ...kHw, display: undefined },
      ),
      PosGrounded: toggle('Positive input grounded', 2, kHw),
      LPFilter: transducerLowPass(0),
      ACCoupled: toggle('AC coupled', 2, kHw),
      MainsFilter: mainsFilter(unit.hasQuellanR),
      Invert: invert(),
      RequiresKVRForFeature: requiresQuellanR(unit),
    }),
  },
  genericPod: {
    type: InputHWType.kGenericPod,
    hwName: 'Force Pod',
    rate: 100,
    ranges: quantities('V', [1]),
    range: 1,
    settings: () => ({
      Alarm: toggle('Alarm', 0, { kvSettingId: 4 }),
      Offset: toggle('Offset', 0, { kvSettingId: 5 }),
      'x10 Gain': toggle('x10 Gain', 0, { kvSettingId: 6 }),
      kSetAntiAlias: toggle('Anti-alias', 2, { kvSettingId: 7 }),
      Zero: button('Zero', 8),
      Calibration: list('Calibration', 0, [], {
        staticFlags: DeviceSettingStaticFlags.kQSSHideByDefault,
        kvSettingId: 9,
      }),
    }),
  },
  pelmora: {
    type: InputHWType.kPelmora,
    hwName: 'Pelmora',
    rate: 100,
    slow: true,
    ranges: podRanges('µS', 40, [40, 20, 10]),
    range: 0.5,
    measures: { unit: 'S', perVolt: 40e-6 },
    settings: () => ({ AntiAlias: antiAlias() }),
  },
  tessaly: {
    type: InputHWType.kTessaly,
    hwName: 'Tessaly',
    rate: 1000,
    ranges: kFrontEndRanges,
    range: 0.005,
    settings: unit => ({
      LPFilter: transducerLowPass(0),
      Invert: invert(),
      MainsFilter: mainsFilter(unit.hasQuellanR),
      AntiAlias: antiAlias(),
      RequiresKVRForFeature: requiresQuellanR(unit),
    }),
  },
  vorrin: {
    type: InputHWType.kVorrin,
    hwName: 'Vorrin',
    rate: 1000,
    ranges: podRanges('mmHg', 300, [300, 150]),
    range: 0.5,
    measures: { unit: 'mmHg', perVolt: 300 },
    settings: () => ({ AntiAlias: antiAlias() }),
  },
  pulvane: {
    type: InputHWType.kPulvane,
    hwName: 'Pulvane',
    rate: 1000,
    ranges: kFrontEndRanges,
    range: 0.005,
    settings: frontEndSettings(100, 0.5),
  },
  lectornPod: {
    type: InputHWType.kPulvane,
    hwName: 'Lectorn Pod',
    rate: 1000,
    ranges: kFrontEndRanges,
    range: 0.005,
    settings: () => ({
      LPFilter: list('Low pass', 1000, kFrontEndLowPass, kHw),
      '&High Pass': list('&High Pass', 10, kHighPass, { ...kHw, kvSettingId: 13 }),
      EEGMode: toggle('EEG mode', 2, kHw),
      MainsNotch: toggle('Mains notch', 2, kHw),
      MainsFilter: mainsFilter(true),
      Invert: invert(),
      AntiAlias: antiAlias(),
      'D&C Restore': button('D&C Restore', 14, kHw),
    }),
  },
  cindral: {
    type: InputHWType.kCindral,
    hwName: 'Cindral',
    rate: 1000,
    ranges: kFrontEndRanges,
    range: 0.005,
    settings: frontEndSettings(1000, 10),
  },
  spirometer: {
    type: InputHWType.kSpirometer,
    hwName: 'Spirometer',
    rate: 1000,
    ranges: podRanges('L/s', 10, [10, 5, 2, 1]),
    range: 0.1,
    measures: { unit: 'L/s', perVolt: 10 },
    settings: () => ({ LPFilter: transducerLowPass(0), Invert: invert(), AntiAlias: antiAlias() }),
  },
  quistel: {
    type: InputHWType.kQuistel,
    hwName: 'Quistel',
    rate: 100,
    slow: true,
    ranges: podRanges('pH', 14, [14]),
    range: 1,
    measures: { unit: 'pH', perVolt: 14 },
    settings: () => ({ LPFilter: transducerLowPass(10), Invert: invert(), AntiAlias: antiAlias() }),
  },
  temperature: {
    type: InputHWType.kTemperature,
    hwName: 'Quistel',
    rate: 100,
    slow: true,
    ranges: podRanges('°C', 50, [50]),
    range: 1,
    measures: { unit: '°C', perVolt: 50 },
    settings: () => ({ LPFilter: transducerLowPass(10), Invert: invert() }),
  },
  pulseTransducer: {
    type: InputHWType.kPulseTransducer,
    hwName: 'Pulse Transducer',
    rate: 1000,
    ranges: kAmplifierRanges,
    range: 0.1,
    settings: unit => ({
      LPFilter: transducerLowPass(0),
      MainsFilter: mainsFilter(unit.hasQuellanR),
      Invert: invert(),
      RequiresKVRForFeature: requiresQuellanR(unit),
    }),
  },
  oxygen: {
    type: InputHWType.kOxygen,
    hwName: 'O2 Pod',
    rate: 100,
    slow: true,
    ranges: podRanges('%', 25, [25]),
    range: 1,
    measures: { unit: '%', perVolt: 25 },
    settings: () => ({
      LPFilter: podLowPass(10),
      DefaultUnits: defaultUnits(),
      'Δ Oxygen': toggle('Relative O2', 1, { kvSettingId: 10 }),
      '&Zero': button('&Zero', 12),
    }),
  },
  carbonDioxide: {
    type: InputHWType.kCarbonDioxide,
    hwName: 'CO2 Pod',
    rate: 100,
    slow: true,
    ranges: podRanges('%', 10, [10]),
    range: 1,
    measures: { unit: '%', perVolt: 10 },
    settings: () => ({
      LPFilter: podLowPass(10),
      DefaultUnits: defaultUnits(),
      'Δ CO2': toggle('Relative CO2', 1, { kvSettingId: 3 }),
      '&Zero': button('&Zero', 12),
    }),
  },
  thermistorPod: {
    type: InputHWType.kThermistorPod,
    hwName: 'Thermistor Pod',
    rate: 100,
    slow: true,
    ranges: podRanges('°C', 50, [50]),
    range: 1,
    measures: { unit: '°C', perVolt: 50 },
    settings: () => ({
      LPFilter: podLowPass(10),
      DefaultUnits: defaultUnits(),
      'Δ Temp': toggle('Relative temperature', 0, { kvSettingId: 11 }),
    }),
  },
  // Ranges and unit come from the output that is read back.
  readback: {
    type: InputHWType.kReadback,
    hwName: 'Readback',
    rate: 1000,
    ranges: [],
    range: 0,
    settings: () => ({}),
  },
};

/**
 * Volts that no signal of an input reaches. Some go far beyond the widest range until a filter takes away their direct current:
 * that of electrodes, or the volts around which a home-made amplifier works.
 */
export function mostOfSignal(kind: InputKindName): number {
  const { ranges } = kInputKinds[kind];
  return ranges.length === 0 ? Number.POSITIVE_INFINITY : 10 * Math.max(1, ...ranges.map(({ value }) => value));
}

/** What a unit makes of hardware plugged into one of its inputs; its own amplifier when nothing is. */
export function kindOfHardware(type: InputHWType | undefined): InputKindName {
  if (type === undefined) return 'inputAmp';
  const names = Object.keys(kInputKinds) as InputKindName[];
  return names.find(name => kInputKinds[name].type === type) ?? 'genericPod';
}
