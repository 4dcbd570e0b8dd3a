import { type DeviceModel, displayNameOf, type InputModel, pluggedInput } from 'engine/devices/device-model';
import { signalCycle } from 'engine/devices/signals/signal-cycles';
import { SignalSource } from 'engine/devices/signals/signal-source';
import { kReadyInput, performAction, pluggedIn, refusal } from 'engine/devices/stream-actions';
import type { UnitState } from 'engine/devices/unit-state';
import type { InputHWType, TStimAction } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';

/** Gives an input's samples in volts, before its electronics. `firstSample` counts from the start of the run. */
export interface SampleSource {
  fill(out: Float32Array, count: number, firstSample: number): void;
}

/** What a device plug-in does for its units. */
export interface UnitDriver {
  source(input: number, samplesPerSec: number): SampleSource;
  callFunction(name: string, json: string, checkExistsOnly: boolean): Promise<string>;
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

  /** Nothing can be asked of it until somebody sees to its cable or switch. */
  get isOutOfReach(): boolean {
    return !this.state.isPresent || this.state.needsRestart;
  }

  /** Why it cannot sample now; nothing when it can. */
  trouble(): string | undefined {
    const { state, name } = this;
    if (!state.isPresent) return communicationProblem(name);
    if (this.isHung || state.needsRestart) {
      state.needsRestart = true;
      return 'Unable to start sampling because a device is not responding. Switch it off and on.';
    }
    if (state.inUseByCompatibleApplication) return `${name} is in use by another program. Stop it there first.`;
    return state.deviceError === '' ? undefined : `${name}: ${state.deviceError}`;
  }

  /** Why one of these inputs refuses to record. */
  refusal(inputs: readonly number[]): string | undefined {
    for (const input of inputs) {
      const kind = this.inputModel(input)?.kind;
      const state = this.state.inputs[input];
      const text = kind && state && refusal(kind, state);
      if (text) return text;
    }
    return undefined;
  }

  /** The unit begins to sample. Throws when it does not get so far. */
  start(): void {
    if (this.startFailure !== undefined) throw new ZorbelError(this.startFailure, 'DEVICE');
    if (!this.state.isPresent) throw new ZorbelError(communicationProblem(this.name), 'DEVICE');
  }

  /** Answers whether the input knew the action. */
  act(input: number, type: string, value: string, range: number): boolean {
    if (this.actionFailure !== undefined) throw new ZorbelError(this.actionFailure, 'DEVICE');
    if (!this.state.isPresent) throw new ZorbelError(communicationProblem(this.name), 'DEVICE');
    const before = this.state.inputs[input];
    const model = this.inputModel(input);
    if (!before || !model) return false;
    const after = performAction(model.kind, before, { type, value, range, level: this.level(input) });
    this.state.inputs[input] = after;
    return after !== before;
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
    this.state.inputs[input] = pluggedIn(model.kind);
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

  private level(input: number): number {
    if (this.driver) {
      const now = new Float32Array(1);
      this.driver.source(input, 1).fill(now, 1, 0);
      return now[0] ?? 0;
    }
    return signalCycle(this.inputModel(input)?.signal ?? 'silence').mean;
  }
}

export function communicationProblem(name: string): string {
  return `There is a problem communicating with ${name}. Check its cable and power.`;
}
