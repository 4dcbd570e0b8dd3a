/**
 * What can be done to one input besides its settings: zeroing, offsets, pod buttons. The unit keeps the result, so it holds
 * for every recording that uses the input.
 */
import type { InputKindName } from './input-kinds';

export interface InputState {
  /** Volts added to the signal, by zeroing or by hand. */
  offset: number;
  /** Front ends that must be zeroed refuse to record before the last step. */
  zeroing: 'needed' | 'open circuit done' | 'done';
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
  /** What the input reads now, in volts, before any offset. */
  level: number;
}

export const kReadyInput: InputState = { offset: 0, zeroing: 'done', isPreviewed: false, restores: 0 };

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

/** The state after the action; the same state when the input does not know it. */
export function performAction(kind: InputKindName, state: InputState, action: StreamAction): InputState {
  const zeroed = { ...state, offset: -action.level, zeroing: 'done' as const };
  const restored = { ...state, offset: 0, restores: state.restores + 1 };
  switch (action.type) {
    case 'EnterSamplingPreview':
      return { ...state, isPreviewed: true };
    case 'ExitSamplingPreview':
      return { ...state, isPreviewed: false };
    case 'PulvaneDCRestore':
      return kHaveRestore.includes(kind) ? restored : state;
    case 'BPZero':
      return kHaveZero.includes(kind) ? zeroed : state;
    case 'GSRHardwareZero':
      return kind === 'pelmora' ? { ...state, offset: 0, zeroing: 'open circuit done' } : state;
    case 'GSRSubjectZero':
      // Without the open circuit before it, the second step has nothing to start from.
      return kind === 'pelmora' && state.zeroing !== 'needed' ? zeroed : state;
    case 'SetOffset':
      return kHaveOffset.includes(kind) ? { ...state, offset: partOfRange(action) ?? state.offset } : state;
    case 'SetLowLimit':
      return kind === 'vorrin' ? { ...state, offset: partOfRange(action) ?? state.offset } : state;
    default: {
      const effect = kPodButtons[kind]?.[action.type];
      return effect === 'zero' ? zeroed : effect === 'restore' ? restored : state;
    }
  }
}

/** The text of a status; nothing for one that the input does not know. */
export function inputStatus(
  kind: InputKindName,
  state: InputState,
  statusType: string,
  { range, level }: Pick<StreamAction, 'range' | 'level'>,
): string | undefined {
  switch (statusType) {
    case 'SetOffset':
      return kHaveOffset.includes(kind) ? percentText(state.offset, range) : undefined;
    case 'SetLowLimit':
      return kind === 'vorrin' ? percentText(state.offset, range) : undefined;
    case 'BPShowStatus':
      if (kind !== 'pelmora') return undefined;
      return state.zeroing === 'needed' ? '-1' : String(Number((level * 40).toFixed(2)));
    case 'TextZero':
      return zeroText(kind, state);
    default:
      return undefined;
  }
}

/** Why the input refuses to record; nothing when it does not. */
export function refusal(kind: InputKindName, state: InputState): string | undefined {
  return state.zeroing === 'done' || state.isPreviewed ? undefined : zeroText(kind, state);
}

/** Fresh from the box: a front end that measures against its own zero has none yet. */
export function pluggedIn(kind: InputKindName): InputState {
  return kind === 'vorrin' || kind === 'pelmora' ? { ...kReadyInput, zeroing: 'needed' } : kReadyInput;
}

function zeroText(kind: InputKindName, { zeroing }: InputState): string | undefined {
  if (kind !== 'vorrin' && kind !== 'pelmora') return undefined;
  if (zeroing === 'needed') return kMustZero;
  if (zeroing === 'open circuit done') return kMustSubjectZero;
  return `The ${kind === 'vorrin' ? 'Vorrin' : 'Pelmora'} has been zeroed and is ready to use.`;
}

function partOfRange({ value, range }: StreamAction): number | undefined {
  const percent = Number.parseFloat(value);
  return Number.isFinite(percent) ? (percent / 100) * range : undefined;
}

function percentText(offset: number, range: number): string {
  // A zero with a sign would read "-0".
  return String(Number(((100 * offset) / range).toFixed(1)) || 0);
}
