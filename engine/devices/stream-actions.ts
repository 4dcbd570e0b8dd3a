/**
 * What can be done to one input besides its settings: zeroing, offsets, pod buttons. What this adds to the signal stands among
 * the settings of a recording (`ZeroRecord`); the unit keeps only what happens to its hardware.
 */
import { type InputKindName, kInputKinds } from './input-kinds';
import { isSwitchedOn } from './input-settings';
import { type DeviceRecord, kindKey, type StreamRecord, settingValue, type ZeroRecord } from './settings-tree';

/** What the unit keeps of an input, for every recording that uses it. */
export interface InputState {
  /** Tells front ends from one another that were plugged in while the program ran. Empty for the unit's own, which is zeroed. */
  frontEnd: string;
  /** Its settings are being edited: it samples zeroed or not. */
  isPreviewed: boolean;
  /** Rises whenever the filters must settle anew. */
  restores: number;
}

/** By which a part of the range, as the user sees it, becomes a voltage at the input. */
export interface ShownRange {
  /** Full scale in volts. */
  range: number;
  /** What is added at the input moves what is shown the other way. */
  isInverted: boolean;
}

export interface StreamAction extends ShownRange {
  type: string;
  value: string;
  /** What the input reads now, in volts, before gain and offset. */
  level: number;
}

export const kReadyInput: InputState = { frontEnd: '', isPreviewed: false, restores: 0 };

const kMustZero = "You must press 'Zero', before recording data.";
const kMustSubjectZero = "You must press 'Subject zero', before recording data.";

const kPodButtons: Partial<Record<InputKindName, Record<string, 'zero' | 'restore'>>> = {
  genericPod: { PodCtrl_8: 'zero' },
  oxygen: { PodCtrl_12: 'zero' },
  carbonDioxide: { PodCtrl_12: 'zero' },
  lectornPod: { PodCtrl_14: 'restore' },
};
const kHaveOffset: readonly InputKindName[] = ['pulvane', 'cindral', 'lectornPod', 'tessaly'];
const kHaveZero: readonly InputKindName[] = ['pulvane', 'cindral', 'lectornPod', 'tessaly', 'spirometer', 'vorrin'];
const kHaveRestore: readonly InputKindName[] = ['pulvane', 'cindral', 'lectornPod'];
const kMustBeZeroed: readonly InputKindName[] = ['vorrin', 'pelmora'];

/** The place of a front end's zero among those of an input. */
export function zeroKey({ hardware }: DeviceRecord, { inputSettings }: StreamRecord, frontEnd = ''): string {
  return [hardware.serial, kindKey(inputSettings), frontEnd].join(' ').trim();
}

/** The zero of the front end that is plugged in. One that measures against its own has none when it comes from the box. */
export function zeroOf(device: DeviceRecord, stream: StreamRecord, { frontEnd }: InputState = kReadyInput): ZeroRecord {
  const mustBeZeroed = kMustBeZeroed.some(kind => kInputKinds[kind].type === stream.inputSettings.inputHWType);
  const first: ZeroRecord = { offset: 0, zeroing: frontEnd !== '' && mustBeZeroed ? 'needed' : 'done' };
  return inRange(stream.zeros?.[zeroKey(device, stream, frontEnd)] ?? first, shownRangeOf(stream).range);
}

export function shownRangeOf({ inputSettings }: StreamRecord): ShownRange {
  const isInverted = isSwitchedOn('Invert', settingValue(inputSettings, 'Invert'));
  return { range: settingValue(inputSettings, 'range') ?? 1, isInverted };
}

/** What was set by hand is the same part of another range. */
function inRange(zero: ZeroRecord, range: number): ZeroRecord {
  const { offset, lowLimit, rangeOfOffset, rangeOfLowLimit } = zero;
  return {
    ...zero,
    ...(rangeOfOffset && { offset: (offset / rangeOfOffset) * range, rangeOfOffset: range }),
    ...(rangeOfLowLimit && { lowLimit: ((lowLimit ?? 0) / rangeOfLowLimit) * range, rangeOfLowLimit: range }),
  };
}

function restores(kind: InputKindName, type: string): boolean {
  return (type === 'PulvaneDCRestore' && kHaveRestore.includes(kind)) || kPodButtons[kind]?.[type] === 'restore';
}

/** What the action does to the hardware. */
export function actOnHardware(kind: InputKindName, state: InputState, type: string): InputState {
  if (type === 'EnterSamplingPreview') return { ...state, isPreviewed: true };
  if (type === 'ExitSamplingPreview') return { ...state, isPreviewed: false };
  return restores(kind, type) ? { ...state, restores: state.restores + 1 } : state;
}

/** The zero after the action; the same one when the input does not know it. */
export function zeroAfter(kind: InputKindName, zero: ZeroRecord, action: StreamAction): ZeroRecord {
  const zeroed: ZeroRecord = { ...zero, offset: -action.level, rangeOfOffset: undefined, zeroing: 'done' };
  const { range, isInverted } = action;
  if (restores(kind, action.type)) return { ...zero, offset: 0 };
  switch (action.type) {
    case 'BPZero':
      return kHaveZero.includes(kind) ? zeroed : zero;
    case 'GSRHardwareZero':
      return kind === 'pelmora' ? { ...zero, offset: 0, zeroing: 'open circuit done' } : zero;
    case 'GSRSubjectZero':
      // Without the open circuit before it, the second step has nothing to start from.
      return kind === 'pelmora' && zero.zeroing !== 'needed' ? zeroed : zero;
    case 'SetOffset': {
      const part = partIn(action.value);
      if (part === undefined || !kHaveOffset.includes(kind)) return zero;
      return { ...zero, offset: (isInverted ? -part : part) * range, rangeOfOffset: range };
    }
    case 'SetLowLimit': {
      const part = partIn(action.value);
      return part === undefined || kind !== 'vorrin'
        ? zero
        : { ...zero, lowLimit: part * range, rangeOfLowLimit: range };
    }
    default:
      return kPodButtons[kind]?.[action.type] === 'zero' ? zeroed : zero;
  }
}

/** The text of a status; nothing for one that the input does not know. */
export function inputStatus(
  kind: InputKindName,
  zero: ZeroRecord,
  statusType: string,
  shown: ShownRange,
  level: number,
): string | undefined {
  switch (statusType) {
    case 'SetOffset':
      return kHaveOffset.includes(kind) ? offsetText(zero.offset, shown) : undefined;
    case 'SetLowLimit':
      return kind === 'vorrin' ? percentText(zero.lowLimit ?? 0, shown.range) : undefined;
    case 'BPShowStatus':
      if (kind !== 'pelmora') return undefined;
      return zero.zeroing === 'needed' ? '-1' : String(Number((level * 40).toFixed(2)));
    case 'TextZero':
      return zeroText(kind, zero);
    default:
      return undefined;
  }
}

/** Why the input refuses to record; nothing when it does not. */
export function refusal(kind: InputKindName, state: InputState, zero: ZeroRecord): string | undefined {
  return zero.zeroing === 'done' || state.isPreviewed ? undefined : zeroText(kind, zero);
}

function zeroText(kind: InputKindName, { zeroing }: ZeroRecord): string | undefined {
  if (!kMustBeZeroed.includes(kind)) return undefined;
  if (zeroing === 'needed') return kMustZero;
  if (zeroing === 'open circuit done') return kMustSubjectZero;
  return `The ${kind === 'vorrin' ? 'Vorrin' : 'Pelmora'} has been zeroed and is ready to use.`;
}

/** "12 %" */
function partIn(text: string): number | undefined {
  const percent = Number.parseFloat(text);
  return Number.isFinite(percent) ? percent / 100 : undefined;
}

/** In per cent of the range, as the panel of the input has them. */
export function zeroTexts(stream: StreamRecord, zero: ZeroRecord): { offset: string; lowLimit: string } {
  const shown = shownRangeOf(stream);
  const { offset, lowLimit = 0 } = inRange(zero, shown.range);
  return { offset: offsetText(offset, shown), lowLimit: percentText(lowLimit, shown.range) };
}

/** By how much of the range what is shown is shifted. */
export const offsetText = (offset: number, { range, isInverted }: ShownRange): string =>
  percentText(isInverted ? -offset : offset, range);

/** Of the range. */
function percentText(offset: number, range: number): string {
  // A zero with a sign would read "-0".
  return String(Number(((100 * offset) / range).toFixed(1)) || 0);
}
