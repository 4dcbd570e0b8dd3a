/**
 * A unit of hardware as plain data. Built-in units and those of device plug-ins are described in the same way. To add one:
 *
 * - a simulated unit stands in `simulated-units.ts`, a new kind of input with its settings in `input-kinds.ts`
 * - a real one needs a `UnitDriver` (engine/service/devices/unit.ts), which gives its samples and is handed to
 *   `UnitRack.add` with the model; a device plug-in gets one by itself
 */
import type { InputHWType } from '../protocol/enums';
import { type InputKindName, kindOfHardware } from './input-kinds';
import type { SignalName } from './signals/signal-cycles';

export interface DeviceModel {
  className: string;
  classGuid: string;
  modelName: string;
  serial: string;
  inputs: InputModel[];
  outputs: OutputModel[];
  /** Only told to the user: nothing is recorded from them. */
  numDigitalInputs: number;
  /** Serial of the hub it hangs on; '' or absent when it stands alone. */
  parentSerial?: string;
  /** A hub joins other units; it records nothing itself. */
  isHub?: boolean;
  /** Drives the right leg and headphones. */
  isDigital?: boolean;
  /** Its signals are made up. Units of device plug-ins may measure. */
  isSimulated?: boolean;
  /**
   * An input is known by its name, as on units of plug-ins: these may offer others each time, and in another order. Elsewhere it
   * is known by its number, which stands on the case.
   */
  namesInputs?: boolean;
}
export interface InputModel {
  kind: InputKindName;
  /** Name that a new channel shows: what the input measures. */
  name: string;
  /** What a simulated input shows; plug-ins compute their own samples. */
  signal?: SignalName;
  /** Readback inputs: the output they follow and which of its two quantities. */
  readback?: { outputIndex: number; quantity: 'voltage' | 'current' };
}
export type OutputModel = {
  /** 'analog' gives volts, 'stimulator' volts or amperes with limits, 'isolated' is an analog output with an isolated stimulator built in. */
  kind: 'analog' | 'stimulator' | 'isolated';
  /** Analog outputs only: can be used against ground. */
  canSingleEnded?: boolean;
};

const kSimulatedMark = ' (simulated)';

/** Says what is made up, so that nobody takes its signals for a subject's. */
export function displayNameOf({ modelName, isSimulated }: DeviceModel): string {
  return isSimulated ? modelName + kSimulatedMark : modelName;
}

/** By its display name, since a recording remembers no more of a unit that is not there. */
export const isNameOfSimulated = (displayName: string): boolean => displayName.endsWith(kSimulatedMark);

/** What an input is called on its unit, where each has a name of its own. */
export function inputNameOn({ namesInputs, inputs }: DeviceModel, input: number): string {
  const name = inputs[input]?.name;
  if (!namesInputs || !name) return `Input ${input + 1}`;
  const namesakes = namesakesBefore(inputs, input);
  return namesakes === 0 ? name : `${name} (${namesakes + 1})`;
}

export const namesakesBefore = (inputs: readonly InputModel[], input: number): number =>
  inputs.slice(0, input).filter(({ name }) => name === inputs[input]?.name).length;

/** Where the inputs with these names are; nothing for those that are not there. Equal names keep their order. */
export function findInputs(
  names: readonly (string | undefined)[],
  inputs: readonly InputModel[],
): (number | undefined)[] {
  const found = new Set<number>();
  return names.map(name => {
    const input = inputs.findIndex((one, index) => one.name === name && !found.has(index));
    if (input < 0) return undefined;
    found.add(input);
    return input;
  });
}

/** Most capable first: the first one becomes the device of a new recording. */
export function byCapability(a: DeviceModel, b: DeviceModel): number {
  return (
    b.inputs.length - a.inputs.length ||
    b.outputs.length - a.outputs.length ||
    (a.serial < b.serial ? -1 : a.serial > b.serial ? 1 : 0)
  );
}

const kPlugged: Record<InputKindName, { name: string; signal: SignalName }> = {
  inputAmp: { name: 'Amplifier', signal: 'sineWave' },
  genericPod: { name: 'Force', signal: 'force' },
  pelmora: { name: 'Skin', signal: 'skinConductance' },
  tessaly: { name: 'Chest', signal: 'chestMovement' },
  vorrin: { name: 'Pressure', signal: 'arterialPressure' },
  pulvane: { name: 'ECG', signal: 'ecg' },
  lectornPod: { name: 'EMG', signal: 'emg' },
  cindral: { name: 'EMG', signal: 'emg' },
  spirometer: { name: 'Flow', signal: 'airFlow' },
  quistel: { name: 'pH', signal: 'acidity' },
  temperature: { name: 'pH temperature', signal: 'probeTemperature' },
  pulseTransducer: { name: 'Pulse', signal: 'pulse' },
  oxygen: { name: 'O2', signal: 'oxygen' },
  carbonDioxide: { name: 'CO2', signal: 'carbonDioxide' },
  thermistorPod: { name: 'Temperature', signal: 'bodyTemperature' },
  readback: { name: 'Readback', signal: 'silence' },
};

/** An input after something was plugged into it, or pulled out of it. */
export function pluggedInput(type: InputHWType | undefined): InputModel {
  const kind = kindOfHardware(type);
  return { kind, ...kPlugged[kind] };
}
