/**
 * What can be done to one input besides its settings: zeroing, offsets, pod buttons. What this adds to the signal stands among
 * the settings of a recording (`ZeroRecord`); the unit keeps only what happens to its hardware.
 */
import { type InputKindName, kInputKinds } from './input-kinds';
import { type DeviceRecord, kindKey, type StreamRecord, type ZeroRecord } from './settings-tree';

/** What the unit keeps of an input, for every recording that uses it. */
export interface InputState {
  /** Tells front ends from one another that were plugged in while the program ran. Empty for the unit's own, which is zeroed. */
  frontEnd: string;
  /** Its settings are being edited: it samples zeroed or not. */
  isPreviewed: boolean;
  /** Rises whenever the filters must settle anew. */
  restores: number;
}

export interface StreamAction {
  type: string;
  value: string;
  /** Full scale in volts. */
  range: number;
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
  return stream.zeros?.[zeroKey(device, stream, frontEnd)] ?? first;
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
  const zeroed: ZeroRecord = { ...zero, offset: -action.level, zeroing: 'done' };
  if (restores(kind, action.type)) return { ...zero, offset: 0 };
  switch (action.type) {
    case 'BPZero':
      return kHaveZero.includes(kind) ? zeroed : zero;
    case 'GSRHardwareZero':
      return kind === 'pelmora' ? { ...zero, offset: 0, zeroing: 'open circuit done' } : zero;
    case 'GSRSubjectZero':
      // Without the open circuit before it, the second step has nothing to start from.
      return kind === 'pelmora' && zero.zeroing !== 'needed' ? zeroed : zero;
    case 'SetOffset':
      return kHaveOffset.includes(kind) ? { ...zero, offset: partOfRange(action) ?? zero.offset } : zero;
    case 'SetLowLimit':
      return kind === 'vorrin' ? { ...zero, lowLimit: partOfRange(action) ?? zero.lowLimit } : zero;
    default:
      return kPodButtons[kind]?.[action.type] === 'zero' ? zeroed : zero;
  }
}

/** The text of a status; nothing for one that the input does not know. */
export function inputStatus(
  kind: InputKindName,
  zero: ZeroRecord,
  statusType: string,
  { range, level }: Pick<StreamAction, 'range' | 'level'>,
): string | undefined {
  switch (statusType) {
    case 'SetOffset':
      return kHaveOffset.includes(kind) ? percentText(zero.offset, range) : undefined;
    case 'SetLowLimit':
      return kind === 'vorrin' ? percentText(zero.lowLimit ?? 0, range) : undefined;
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

function partOfRange({ value, range }: StreamAction): number | undefined {
  const percent = Number.parseFloat(value);
  return Number.isFinite(percent) ? (percent / 100) * range : undefined;
}

/** Of the range. */
export function percentText(offset: number, range: number): string {
  // A zero with a sign would read "-0".
  return String(Number(((100 * offset) / range).toFixed(1)) || 0);
}
