import { followOutputRange } from 'engine/devices/build-settings';
import { kFindRun } from 'engine/devices/messages';
import { outputCapabilities } from 'engine/devices/output-capabilities';
import type { OutputRecord } from 'engine/devices/settings-tree';
import {
  kStimulate,
  type OutputStates,
  outputKey,
  type PlannedOutput,
  type Stimulation,
} from 'engine/devices/stimulus-messages';
import { argumentErrors } from 'engine/functions/calls/errors';
import type { Expression } from 'engine/functions/calls/expression';
import { setVariable } from 'engine/functions/calls/set-variable';
import { InhibitFlags, LimitType, SysEventType, TStimAction, TStimOutputMode } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type {
  DeviceProxyId,
  StimActionFields,
  StimOutputEntry,
  StimOutputRef,
  StimOutputState,
} from 'engine/protocol/types';
import { readWaveform } from '../calculations/set-channel-calculation';
import type { DeviceManagerCore } from './device-manager-core';
import { type Holder, pathOf } from './holders';

/** What an output is to play; it keeps this from run to run, whatever its device is set to. */
interface Stimulus {
  waveform: Expression | undefined;
  scaling: number;
  comments: PlannedOutput['comments'];
  properties: Record<string, unknown>;
}
const kNone: Stimulus = { waveform: undefined, scaling: 1, comments: 'none', properties: {} };
const kIdle: OutputStates = { change: 0, playing: {}, shutDown: {} };

type Manner = Pick<Stimulation, 'withRun' | 'finishesPulse'>;

/** What outputs were told, and what they do. */
export interface KnownOutputs {
  outputs: OutputStates;
  planned: readonly PlannedOutput[];
}

interface Chosen {
  key: string;
  holder: Holder | undefined;
  outputIndex: number;
  stimulus: Stimulus;
}

/**
 * The stimulator outputs of one recording. The service plays them while it samples, and it alone knows what plays: this is told of
 * each change, and tells the recording's dataset of it with event 16.
 */
export class Stimulator {
  private readonly stimuli = new Map<string, Stimulus>();
  /**
   * What the run that is on was told of its outputs, by `outputKey`. Their settings stay while it lasts, whatever is read or done
   * again meanwhile; and they can be stopped when their device is gone, or was not found yet by a page that has come back.
   */
  private readonly told = new Map<string, PlannedOutput>();
  private known = kIdle;
  /** By `outputKey`: they played until their run ended, and have not played since. */
  private readonly cutOff = new Set<string>();
  private hasLookedForRun = false;

  constructor(private readonly manager: DeviceManagerCore) {}

  /** For all outputs or, with an error or when one of them cannot follow, for none. */
  act(action: TStimAction, list: readonly StimOutputEntry[]): boolean {
    this.lookForRun();
    const chosen: Chosen[] = [];
    for (const { output, ...fields } of list) {
      const id = output.deviceProxySys?.getDeviceProxyId();
      if (!id) continue;
      const key = keyOf(id, output.outputIndex);
      const stimulus = changed(this.stimuli.get(key) ?? kNone, action, fields);
      if (!stimulus) return false;
      chosen.push({ key, holder: this.manager.devices.find(id), outputIndex: output.outputIndex, stimulus });
    }
    const { withRun, finishesPulse }: StimActionFields = list[0] ?? {};
    this.send(action, chosen, { withRun, finishesPulse });
    for (const { key, stimulus } of chosen) this.stimuli.set(key, stimulus);
    return true;
  }

  /** For outputs of one device, with the stimuli that they have. */
  tell(action: Stimulation['action'], holder: Holder, outputs: readonly OutputRecord[]): void {
    this.lookForRun();
    const chosen = outputs.map(({ outputIndex }) => {
      const key = keyOf(holder.id, outputIndex);
      return { key, holder, outputIndex, stimulus: this.stimuli.get(key) ?? kNone };
    });
    this.send(action, chosen);
  }

  state({ deviceProxySys, outputIndex }: StimOutputRef): StimOutputState {
    this.lookForRun();
    const key = this.keyInRun({ deviceProxySys, outputIndex });
    if (key === undefined) return { inhibited: InhibitFlags.kInhibited };
    const playing = this.known.playing[key];
    if (!playing) {
      const { kInhibited: inhibited } = InhibitFlags;
      return { inhibited, shutDown: this.known.shutDown[key], wasCutOff: this.cutOff.has(key) };
    }
    const { isMuted, startedAt } = playing;
    const { properties, waveform } = this.told.get(key) ?? {};
    const plays = (calcSymbol: unknown) => describe(readWaveform(calcSymbol).expression) === describe(waveform);
    return { inhibited: isMuted ? InhibitFlags.kMuted : InhibitFlags.kNotInhibited, startedAt, properties, plays };
  }

  /** Whatever plays at another output, also one of a unit that the recording has no more. Answers what was stopped. */
  stopOthers(outputs: readonly StimOutputRef[]): number[] {
    this.lookForRun();
    const wanted = outputs.map(output => this.keyInRun(output));
    const others = Object.keys(this.known.playing).filter(key => !wanted.includes(key));
    const planned = others.flatMap(key => this.told.get(key) ?? []);
    this.tellRun(TStimAction.kStop, planned);
    return planned.map(({ outputIndex }) => outputIndex);
  }

  isInRun({ record }: Holder, outputIndex: number): boolean {
    return this.told.has(outputKey({ serial: record.hardware.serial, outputIndex }));
  }

  private keyInRun({ deviceProxySys, outputIndex }: StimOutputRef): string | undefined {
    const id = deviceProxySys?.getDeviceProxyId();
    const holder = id && this.manager.devices.find(id);
    return holder && outputKey({ serial: holder.record.hardware.serial, outputIndex });
  }

  /** Without an output, all of the device. */
  forget(id: DeviceProxyId, outputIndex?: number): void {
    const key = outputIndex === undefined ? `${pathOf(id)}.outputs.` : keyOf(id, outputIndex);
    for (const known of [...this.stimuli.keys()]) {
      if (outputIndex === undefined ? known.startsWith(key) : known === key) this.stimuli.delete(known);
    }
  }

  /** What the service tells by itself may be older than its last answer. */
  take(states: OutputStates): void {
    if (states.change >= this.known.change) this.know(states);
  }

  /** Before anybody changes what plays, or is told that nothing does, though the page that began it has gone. */
  private lookForRun(): void {
    const { store, hardware } = this.manager;
    if (this.hasLookedForRun || store === undefined) return;
    try {
      const run = hardware.connection.ask(kFindRun, { store });
      if (run) this.takeOver(run);
      this.hasLookedForRun = true;
    } catch {
      // Without a service nothing plays.
    }
  }

  /** A run has outlived the page that began it: this one goes on from what the outputs play. */
  takeOver({ outputs, planned }: KnownOutputs): void {
    if (this.hasLookedForRun) return;
    this.hasLookedForRun = true;
    for (const output of planned) {
      const { deviceProxyId, outputIndex, waveform, scaling, comments, properties } = output;
      this.stimuli.set(keyOf(deviceProxyId, outputIndex), { waveform, scaling, comments, properties });
      this.told.set(outputKey(output), output);
    }
    this.keepSettings();
    this.know(outputs);
  }

  /** The page may have read or made its devices anew, with other ranges: volts would come out as amperes. */
  keepSettings(): void {
    if (this.told.size === 0) return;
    for (const { record } of this.manager.devices.all) {
      const { serial } = record.hardware;
      const model = this.manager.hardware.seen(serial)?.unit.model;
      record.outputs = record.outputs.map(output => {
        const { outputIndex } = output;
        const settings = this.told.get(outputKey({ serial, outputIndex }))?.settings as OutputRecord | undefined;
        if (!settings || !model) return output;
        const range = outputCapabilities(model, outputIndex, false).outputRanges[settings.rangeIndex];
        if (range && settings.rangeIndex !== output.rangeIndex) {
          followOutputRange(record, model, outputIndex, range);
        }
        return structuredClone(settings);
      });
    }
  }

  /** The run has ended, and all outputs with it. Which have shut down is known until the next one. */
  ended(): void {
    this.told.clear();
    for (const key of Object.keys(this.known.playing)) this.cutOff.add(key);
    const shutDown = Object.keys(this.known.shutDown).map(key => [key, { waits: false }]);
    this.know({ ...kIdle, shutDown: Object.fromEntries(shutDown) });
  }

  private know(states: OutputStates): void {
    const describe = ({ playing, shutDown }: OutputStates) => JSON.stringify([playing, shutDown]);
    const hasChanged = describe(states) !== describe(this.known);
    this.known = states;
    for (const key of Object.keys(states.playing)) this.cutOff.delete(key);
    if (hasChanged) this.manager.connected?.raise(SysEventType.kOnOutputsChanged);
  }

  private send(action: Stimulation['action'], chosen: readonly Chosen[], manner?: Manner): void {
    const isStart = action === TStimAction.kStart || action === TStimAction.kRestart;
    const outputs = chosen.flatMap(({ holder, outputIndex, stimulus }) => {
      const planned = holder && this.plan(holder, outputIndex, stimulus);
      if (!planned && isStart) {
        const name = holder ? this.manager.devices.nameOf(holder.record) : 'The device';
        throw new ZorbelError(`${name} is not connected, so output ${outputIndex + 1} cannot stimulate.`, 'NO_DEVICE');
      }
      return planned ?? [];
    });
    try {
      this.tellRun(action, outputs, manner);
    } catch (error) {
      // Without a service nothing plays, and what was set is kept here.
      if (isStart || (error as ZorbelError).code !== 'SERVICE') throw error;
      this.ended();
    }
  }

  private tellRun(action: Stimulation['action'], outputs: PlannedOutput[], manner?: Manner): void {
    if (outputs.length === 0) return;
    const { store, hardware } = this.manager;
    const states = hardware.connection.ask(kStimulate, { store, action, outputs, ...manner });
    // Without a run nothing has changed there.
    if (states.change === 0) {
      this.ended();
      return;
    }
    for (const output of outputs) this.told.set(outputKey(output), output);
    this.know(states);
  }

  private plan(holder: Holder, outputIndex: number, stimulus: Stimulus): PlannedOutput | undefined {
    const { outputs, hardware } = holder.record;
    const model = this.manager.unitOf(holder)?.unit.model;
    const output = outputs.find(one => one.outputIndex === outputIndex);
    if (!model || !output) {
      const told = this.told.get(outputKey({ serial: hardware.serial, outputIndex }));
      return told && { ...told, ...stimulus };
    }
    const isIsolated = output.mode === TStimOutputMode.kSOMLegacyIsoStim;
    const { outputRanges, numberOfDacSteps: steps } = outputCapabilities(model, outputIndex, isIsolated);
    const range = outputRanges[output.rangeIndex] ?? outputRanges[0];
    if (!range) return undefined;
    const { limit } = output;
    const { min, max, secondaryMax: otherMax } = range;
    const shutsDown = limit?.type === LimitType.kOverCurrentShutdown;
    return {
      serial: model.serial,
      outputIndex,
      deviceProxyId: holder.id,
      settings: structuredClone(output),
      ...stimulus,
      range: { min, max, otherMax, steps, isCurrent: range.units === 'A' },
      mostAmperes: shutsDown ? undefined : limit?.amperes,
      shutsDownAt: shutsDown ? limit.amperes : undefined,
    };
  }
}

function keyOf(id: DeviceProxyId, outputIndex: number): string {
  return `${pathOf(id)}.outputs.${outputIndex}`;
}

const describe = (waveform: Expression | undefined): string => JSON.stringify([waveform?.nodes, waveform?.result]);

/** The stimulus after an action, with what is to be written about it; nothing when it cannot follow. */
function changed(stimulus: Stimulus, action: TStimAction, fields: StimActionFields): Stimulus | undefined {
  const { name, value, metadata, calcSymbol, autoAnnotationsOn, onlyFirst } = fields;
  const properties = metadata?.properties ?? stimulus.properties;
  switch (action) {
    case TStimAction.kSetWaveform: {
      const { expression } = readWaveform(calcSymbol);
      if (expression.nodes.some(node => 'signal' in node)) throw argumentErrors.waveform();
      // A copy: what its maker goes on changing is for previews until the output is told.
      return { ...stimulus, waveform: structuredClone(expression), scaling: 1, properties };
    }
    case TStimAction.kSetAutoAnnotations:
      return { ...stimulus, properties, comments: !autoAnnotationsOn ? 'none' : onlyFirst ? 'first' : 'all' };
    case TStimAction.kSetOutputScaling:
      return value !== undefined && Number.isFinite(value) ? { ...stimulus, properties, scaling: value } : undefined;
    case TStimAction.kSetParameter: {
      const waveform = structuredClone(stimulus.waveform);
      return waveform && setVariable(waveform, String(name), Number(value))
        ? { ...stimulus, properties, waveform }
        : undefined;
    }
    default:
      return { ...stimulus, properties };
  }
}
