import { randomUUID } from 'node:crypto';
import { type DeviceModel, displayNameOf, type InputModel, pluggedInput } from 'engine/devices/device-model';
import { communicationProblem, kNotResponding } from 'engine/devices/lost-contact';
import type { PlannedInput } from 'engine/devices/sampling-plan';
import type { SampleSource } from 'engine/devices/signals/filtered-signal';
import { signalCycle } from 'engine/devices/signals/signal-cycles';
import { SignalSource } from 'engine/devices/signals/signal-source';
import { actOnHardware, kReadyInput, refusal } from 'engine/devices/stream-actions';
import type { UnitState } from 'engine/devices/unit-state';
import type { InputHWType, TStimAction } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';

export type { SampleSource };

/** What a device plug-in does for its units. */
export interface UnitDriver {
  /** Why the unit gives no samples now; '' when it does. */
  trouble(): string;
  /** It was asked for samples, and may still answer. */
  isLate(): boolean;
  source(input: number, samplesPerSec: number): SampleSource;
  callFunction(name: string, json: string, checkExistsOnly: boolean): Promise<string>;
  /** No run has the unit any more. */
  letGo(): void;
}

/** Troubles that tests and developers can give a unit. */
export type Fault = 'hang' | 'start' | 'capabilities' | 'in use' | 'device error' | 'stream action';

export interface LoggedStimulation {
  action: TStimAction;
  outputIndex: number;
  /** From the start of the run; 0 outside one. */
  tick: number;
}
const kMostLogged = 1000;

/** One unit of hardware, plugged in or not, with what its inputs keep between recordings. */
export class Unit {
  readonly state: UnitState;
  /** Its next start waits until the user has agreed to this. */
  question: string | undefined;
  /** What its outputs were last told to do. */
  readonly stimulations: LoggedStimulation[] = [];
  private isHung = false;
  private startFailure: string | undefined;
  private actionFailure: string | undefined;

  constructor(
    model: DeviceModel,
    private readonly driver?: UnitDriver,
  ) {
    this.state = {
      model: structuredClone(model),
      isPresent: true,
      deviceError: '',
      needsRestart: false,
      inUseByCompatibleApplication: false,
      hidesCapabilities: false,
      inputs: model.inputs.map(() => kReadyInput),
    };
  }

  get serial(): string {
    return this.state.model.serial;
  }

  get name(): string {
    return displayNameOf(this.state.model);
  }

  source(input: number, samplesPerSec: number): SampleSource {
    if (this.driver) return this.driver.source(input, samplesPerSec);
    return new SignalSource(this.inputModel(input)?.signal ?? 'silence', this.serial, input, samplesPerSec);
  }

  /** What an input reads while nobody samples it, in volts: with that the next run begins. NaN when nobody knows. */
  restingLevel(input: number): number {
    const now = Float32Array.of(Number.NaN);
    // A plug-in takes the first sample for the sign of a new run.
    if (!this.driver || !this.state.sampledBy) this.source(input, 1).fill(now, 1, 0);
    return now[0] as number;
  }

  /** At which the simulated signal was made; the units of plug-ins make theirs as it is sampled. */
  signalRate(input: number): number | undefined {
    const signal = this.driver ? undefined : this.inputModel(input)?.signal;
    return signal && signalCycle(signal).samplesPerSec;
  }

  get isFromPlugin(): boolean {
    return this.driver !== undefined;
  }

  /** Its plug-in has ended: there are no more samples, unless somebody starts that again. */
  get isLost(): boolean {
    return this.driver !== undefined && this.driver.trouble() !== '';
  }

  get givesSamples(): boolean {
    return !this.isLost && !this.driver?.isLate();
  }

  /** Why it cannot sample now; nothing when it can. Recordings have names of their own for their devices. */
  trouble(name = this.name): string | undefined {
    const { state } = this;
    if (!state.isPresent) return communicationProblem(name);
    if (this.isHung || state.needsRestart) {
      state.needsRestart = true;
      return kNotResponding;
    }
    if (state.inUseByCompatibleApplication) return `${name} is in use by another program. Stop it there first.`;
    // Single samples that a plug-in could not give keep nobody from the next ones.
    const error = this.driver ? this.driver.trouble() : state.deviceError;
    return error === '' ? undefined : `${name}: ${error}`;
  }

  /** Why one of these inputs refuses to record. */
  refusal(inputs: readonly PlannedInput[]): string | undefined {
    for (const { input, zero, setup } of inputs) {
      const kind = this.inputModel(input)?.kind;
      const state = this.state.inputs[input];
      const text = kind && state && refusal(kind, state, zero);
      if (text) return `${setup.settings.deviceInput}, ${setup.settings.device}: ${text}`;
    }
    return undefined;
  }

  /** The unit begins to sample. Throws when it does not get so far. */
  start(): void {
    if (this.startFailure !== undefined) throw new ZorbelError(this.startFailure, 'DEVICE');
    if (!this.state.isPresent) throw new ZorbelError(communicationProblem(this.name), 'DEVICE');
  }

  /** The run that had it is over, and with it what went wrong in single samples. */
  letGo(): void {
    delete this.state.sampledBy;
    if (!this.driver) return;
    this.state.deviceError = this.driver.trouble();
    this.driver.letGo();
  }

  /** Does what the action means to the hardware itself. */
  act(input: number, type: string): void {
    if (this.actionFailure !== undefined) throw new ZorbelError(this.actionFailure, 'DEVICE');
    if (!this.state.isPresent) throw new ZorbelError(communicationProblem(this.name), 'DEVICE');
    const before = this.state.inputs[input];
    const model = this.inputModel(input);
    if (before && model) this.state.inputs[input] = actOnHardware(model.kind, before, type);
  }

  /** Nobody edits the settings of its inputs any more. */
  endPreviews(): void {
    this.state.inputs = this.state.inputs.map(input => ({ ...input, isPreviewed: false }));
  }

  logStimulation(stimulation: LoggedStimulation): void {
    this.stimulations.push(stimulation);
    if (this.stimulations.length > kMostLogged) this.stimulations.shift();
  }

  callFunction(name: string, json: string, checkExistsOnly: boolean): Promise<string> {
    if (this.driver) return this.driver.callFunction(name, json, checkExistsOnly);
    return Promise.reject(new ZorbelError(`${this.name} has no function "${name}".`, 'NO_FUNCTION'));
  }

  plug(isPresent: boolean): void {
    this.state.isPresent = isPresent;
    if (!isPresent) return;
    this.isHung = false;
    this.state.needsRestart = false;
  }

  plugFrontEnd(input: number, type: InputHWType | undefined): void {
    if (!this.inputModel(input)) return;
    const model = pluggedInput(type);
    this.state.model.inputs[input] = model;
    this.state.inputs[input] = { ...kReadyInput, frontEnd: randomUUID() };
  }

  /** Without a fault, all of them are gone. */
  fail(fault: Fault | undefined, text: string | undefined): void {
    const { state } = this;
    if (fault === undefined) {
      this.isHung = false;
      this.startFailure = undefined;
      this.actionFailure = undefined;
      Object.assign(state, {
        deviceError: '',
        needsRestart: false,
        inUseByCompatibleApplication: false,
        hidesCapabilities: false,
      });
    }
    if (fault === 'hang') this.isHung = true;
    if (fault === 'start') this.startFailure = text ?? `${this.name} could not start sampling.`;
    if (fault === 'stream action') this.actionFailure = text ?? `${this.name} did not take the command.`;
    if (fault === 'capabilities') state.hidesCapabilities = true;
    if (fault === 'in use') state.inUseByCompatibleApplication = true;
    if (fault === 'device error') state.deviceError = text ?? 'The device reports an error.';
  }

  private inputModel(input: number): InputModel | undefined {
    return this.state.model.inputs[input];
  }
}
