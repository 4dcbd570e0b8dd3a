/** The units that every installation has, so that a new user sees living channels at once and can try every setting. */
import type { DeviceModel, InputModel, OutputModel } from './device-model';

/**
 * Shared by all of kSimulatedUnits, so it is the serial that tells units of one model apart.
 */
export const kQuellanClassName = 'QuellanClass';
/** The class id's bytes in memory order. */
export const kQuellanClassGuid = '6049c14e-6494-d211-b7e7-008048c36fe8';

/**
 * One array serves both Q4 units and the T4, and the R-Series Hub spreads the same objects into
 * its own list. A change to an entry at run time would therefore show in all of them. These
 * signals are in the range of volts: the ECG here peaks near 1 V, against some 0.0027 V for the
 * plain `ecg` signal.
 */
const kAmplifiers: InputModel[] = [
  { kind: 'inputAmp', name: 'ECG', signal: 'amplifiedEcg' },
  { kind: 'inputAmp', name: 'Respiration', signal: 'amplifiedRespiration' },
  { kind: 'inputAmp', name: 'Square wave', signal: 'squareWave' },
  { kind: 'inputAmp', name: 'Sine wave', signal: 'sineWave' },
];
/**
 * The same object stands for both outputs of a unit and is used by several units, so it must not
 * be given state of its own.
 */
const kAnalog: OutputModel = { kind: 'analog', canSingleEnded: true };

function quellan(
  modelName: string,
  serial: string,
  inputs: InputModel[],
  outputs: OutputModel[],
  more?: Partial<DeviceModel>,
): DeviceModel {
  // `more` is spread last and so wins over everything above it. A list given there replaces the
  // whole list and is not merged. A unit that says nothing else has 2 digital inputs, even one
  // with empty `inputs`.
  return {
    className: kQuellanClassName,
    classGuid: kQuellanClassGuid,
    modelName,
    serial,
    inputs,
    outputs,
    numDigitalInputs: 2,
    isSimulated: true,
    ...more,
  };
}

/**
 * Some entries depend on each other. The `parentSerial` of the R-Series Hub must equal the serial
 * of the last unit, which has `isHub` set. An `outputIndex` counts from 0 within the unit's own
 * `outputs`, so 1 belongs to the input named Output 2. SignalSource derives from a serial where in
 * the cycle the unit starts and, with the input number, its noise; a new serial therefore changes
 * the samples.
 */
export const kSimulatedUnits: readonly DeviceModel[] = [
  quellan(
    'Quellan Q8',
    'Q8-0001',
    [
      { kind: 'pulvane', name: 'ECG', signal: 'ecg' },
      { kind: 'lectornPod', name: 'EMG', signal: 'emg' },
      { kind: 'inputAmp', name: 'Respiration', signal: 'amplifiedRespiration' },
      { kind: 'pulseTransducer', name: 'Pulse', signal: 'pulse' },
      { kind: 'vorrin', name: 'Pressure', signal: 'arterialPressure' },
      { kind: 'tessaly', name: 'Chest', signal: 'chestMovement' },
      { kind: 'pelmora', name: 'Skin', signal: 'skinConductance' },
      { kind: 'spirometer', name: 'Flow', signal: 'airFlow' },
    ],
    [kAnalog, kAnalog],
    { isDigital: true },
  ),
  quellan(
    'Quellan Q8',
    'Q8-0002',
    [
      { kind: 'cindral', name: 'EMG', signal: 'emg' },
      { kind: 'genericPod', name: 'Force', signal: 'force' },
      { kind: 'quistel', name: 'pH', signal: 'acidity' },
      { kind: 'temperature', name: 'pH temperature', signal: 'probeTemperature' },
      { kind: 'oxygen', name: 'O2', signal: 'oxygen' },
      { kind: 'carbonDioxide', name: 'CO2', signal: 'carbonDioxide' },
      { kind: 'thermistorPod', name: 'Temperature', signal: 'bodyTemperature' },
      { kind: 'inputAmp', name: 'ECG', signal: 'amplifiedEcg' },
    ],
    [{ kind: 'analog' }, { kind: 'analog' }],
  ),
  quellan(
    'R-Series Hub',
    'RSER-0002',
    [
      ...kAmplifiers,
      { kind: 'readback', name: 'Output 1 voltage', readback: { outputIndex: 0, quantity: 'voltage' } },
      { kind: 'readback', name: 'Output 1 current', readback: { outputIndex: 0, quantity: 'current' } },
      { kind: 'readback', name: 'Output 2 voltage', readback: { outputIndex: 1, quantity: 'voltage' } },
      { kind: 'readback', name: 'Output 2 current', readback: { outputIndex: 1, quantity: 'current' } },
    ],
    [{ kind: 'stimulator' }, { kind: 'stimulator' }],
    { parentSerial: 'RSER-RKV-0001' },
  ),
  quellan('Quellan Q4', 'Q4-0001', kAmplifiers, [kAnalog, kAnalog]),
  quellan('Quellan Q4', 'Q4-0002', kAmplifiers, [kAnalog, kAnalog]),
  quellan('Quellan T4', 'T4-0001', kAmplifiers, [{ kind: 'isolated', canSingleEnded: true }]),
  quellan('Quellan R', 'RSER-RKV-0001', [], [], { isHub: true }),
];

/**
 * Every serial test device below refers to this one array. Both signals repeat each second: five
 * turns of the sine, one period of the square wave, each between -1 and 1 V.
 */
const kTestInputs: InputModel[] = [
  { kind: 'inputAmp', name: 'Input 1', signal: 'sineWave' },
  { kind: 'inputAmp', name: 'Input 2', signal: 'squareWave' },
];

/** One on each mock serial port, in the order of the ports. They answer only where their class is known. */
export const kSerialTestDevices: readonly DeviceModel[] = [
  ['Test Orvelle', 'TestOrvelle'],
  ['Test NIBP', 'TestNIBP'],
  ['Test Dunmere', 'TestDunmere'],
  ['Test Orvelle 2', 'Orvelle'],
  ['Test NIBP 2', 'NIBPSerialDevice'],
].map(([modelName = '', className = ''], port) => ({
  className,
  classGuid: `7e57de7c-0000-0000-0000-00000000000${port}`,
  modelName,
  serial: `COM-${port}`,
  inputs: kTestInputs,
  outputs: [],
  numDigitalInputs: 0,
  isSimulated: true,
}));
