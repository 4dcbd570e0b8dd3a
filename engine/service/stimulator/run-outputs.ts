import {
  kReEnable,
  type OutputStates,
  outputKey,
  type PlannedOutput,
  type Stimulation,
} from 'engine/devices/stimulus-messages';
import { AlertTypes, kDefaultStimAnnotationColor, QelCommentFlags, TStimAction } from 'engine/protocol/enums';
import type { DeviceComment } from 'engine/service/samples/block-writer';
import type { SampleSource, Unit } from '../devices/unit';
import { type CommentedStimulus, PlayedOutput, startWaveform } from './played-output';

interface UnitOutput {
  unit: Unit;
  outputIndex: number;
  output: PlayedOutput;
}

/** The stimulator outputs of all units of a run. They keep the time of its inputs. */
export class RunOutputs {
  private readonly outputs = new Map<string, UnitOutput>();
  private changes = 0;

  constructor(
    units: Iterable<Unit>,
    private readonly page: {
      /** Some have come to their end. */
      outputsChanged(): void;
      /** It gives less than it was told to, or has shut down. */
      outputAlert(unit: Unit, outputIndex: number, alertFlags: number): void;
      /** It was cut off, and nobody knows any more where. */
      outputLeftSilent(unit: Unit, outputIndex: number): void;
    },
    /** Of the run before, from which some may go on. */
    former?: RunOutputs,
  ) {
    for (const unit of units) {
      for (const outputIndex of unit.state.model.outputs.keys()) {
        const key = outputKey({ serial: unit.serial, outputIndex });
        this.outputs.set(key, { unit, outputIndex, output: new PlayedOutput(former?.outputs.get(key)?.output) });
      }
    }
  }

  get states(): OutputStates {
    const playing: OutputStates['playing'] = {};
    const shutDown: OutputStates['shutDown'] = {};
    for (const [key, { output }] of this.outputs) {
      if (output.isPlaying) playing[key] = { isMuted: output.isMuted, startedAt: output.startedAt };
      if (output.hasShutDown) shutDown[key] = { waits: output.isStarted };
    }
    return { change: this.changes, playing, shutDown };
  }

  get isPlaying(): boolean {
    return [...this.outputs.values()].some(({ output }) => output.isPlaying);
  }

  /** All of them. */
  stop(): void {
    for (const { output } of this.outputs.values()) output.stop();
    this.changes++;
  }

  /** What the outputs were told to play: for a page that comes back. */
  get planned(): PlannedOutput[] {
    return [...this.outputs.values()].flatMap(({ output }) => output.planned ?? []);
  }

  /** A page that comes back knows neither which have shut down nor why. */
  tellAlerts(): void {
    for (const { unit, outputIndex, output } of this.outputs.values()) {
      if (output.hasShutDown) this.page.outputAlert(unit, outputIndex, output.shutDownBy);
      else if (output.hasClipped) this.page.outputAlert(unit, outputIndex, AlertTypes.kDeviceOverCurrent);
    }
  }

  /**
   * From the next sample on, but a waveform that takes another's place waits for the end of a pulse. One that cannot be played throws
   * before anything has changed.
   */
  act({ action, outputs: planned, withRun, finishesPulse }: Stimulation, now: number): void {
    const chosen = planned.flatMap(one => {
      const found = this.outputs.get(outputKey(one));
      return found ? { one, ...found, waveform: mustBegin(action, found.output) ? startWaveform(one) : undefined } : [];
    });
    for (const { one, output, waveform } of chosen) {
      if (waveform) output.finishPulse();
      output.adopt(one);
    }
    // Those that begin together keep step with each other.
    const from = Math.max(...chosen.map(({ output }) => output.freeFrom));
    for (const { one, unit, output, waveform } of chosen) {
      if (action === kReEnable) output.shutDownBy = 0;
      if (action === TStimAction.kMute) output.mute();
      if (action === TStimAction.kUnmute) output.unmute();
      if (action === TStimAction.kStop) {
        if (finishesPulse) output.finishPulse();
        else output.stop();
      }
      if (action === TStimAction.kPrepareForSampling) {
        output.stop();
        output.unmute();
      }
      if (!waveform) continue;
      if (withRun === 'interrupted') {
        if (output.goOn(one)) continue;
        // A train from its beginning would give more than was asked for.
        if (!output.wasCutOff && !waveform.isEndless) {
          this.page.outputLeftSilent(unit, one.outputIndex);
          continue;
        }
      }
      if (action === TStimAction.kStart || action === TStimAction.kRestart) {
        output.start(waveform, now, from);
        // Told again: who starts it is to learn why it gives nothing.
        if (output.hasShutDown) this.page.outputAlert(unit, one.outputIndex, output.shutDownBy);
      } else output.play(waveform, from);
    }
    this.changes++;
  }

  /** Up to this moment. Answers the comments that this makes; `tickAt` gives their ticks, which are whole. */
  advance(seconds: number, tickAt: (seconds: number) => number): DeviceComment[] {
    const comments: DeviceComment[] = [];
    let hasChanged = false;
    for (const { unit, output } of this.outputs.values()) {
      const { isPlaying: wasPlaying, hasClipped } = output;
      const stimuli = advance(output, seconds);
      const { planned } = output;
      if (!planned) continue;
      const { deviceProxyId, outputIndex } = planned;
      for (const { seconds: at, name, properties } of stimuli) {
        comments.push({
          tick: tickAt(at),
          channelId: 'ALL',
          name,
          flags: QelCommentFlags.kCommentFlagDefaultForStdComment,
          properties: { tags: [], colorIndex: kDefaultStimAnnotationColor, source: 'stimulator', ...properties },
          deviceInfo: { deviceProxyId, outputIndex },
        });
      }
      if (output.hasClipped && !hasClipped) this.page.outputAlert(unit, outputIndex, AlertTypes.kDeviceOverCurrent);
      if (!wasPlaying || output.isPlaying) continue;
      if (output.hasShutDown) this.page.outputAlert(unit, outputIndex, output.shutDownBy);
      else hasChanged = true;
    }
    if (hasChanged) {
      this.changes++;
      this.page.outputsChanged();
    }
    return comments;
  }

  shutDown(unit: Unit, outputIndex: number, alertFlags: number): void {
    const found = this.outputs.get(outputKey({ serial: unit.serial, outputIndex }));
    if (!found) return;
    found.output.shutDown(alertFlags);
    this.changes++;
  }

  /** For an input that reads an output back. */
  source(unit: Unit, input: number, samplesPerSec: number): SampleSource | undefined {
    const readback = unit.state.model.inputs[input]?.readback;
    if (!readback) return undefined;
    const { outputIndex, quantity } = readback;
    return this.outputs.get(outputKey({ serial: unit.serial, outputIndex }))?.output.readback(quantity, samplesPerSec);
  }
}

/** One that cannot go on shuts down alone: the recording does not depend on it. */
function advance(output: PlayedOutput, seconds: number): CommentedStimulus[] {
  try {
    return output.advance(seconds);
  } catch {
    output.shutDown();
    return [];
  }
}

/** A waveform that is set while another one plays takes its place. */
function mustBegin(action: Stimulation['action'], { isStarted, hasShutDown }: PlayedOutput): boolean {
  if (action === TStimAction.kStart) return !isStarted || hasShutDown;
  if (action === kReEnable) return isStarted && hasShutDown;
  return action === TStimAction.kRestart || (action === TStimAction.kSetWaveform && isStarted);
}
