import { type Expression, toExpression } from 'engine/functions/calls/expression';
import { readOutput } from 'engine/functions/calls/read-argument';
import { ExpressionRun } from 'engine/functions/run/run-expression';
import type { CalcSymbolSys, IChannelCalcs } from 'engine/protocol/types';
import type { CalculatedChannel } from '../dataset/channels';
import type { DatasetCore } from '../dataset/dataset-core';
import type { SampleGenerator } from '../dataset/fake-sampling';
import type { Output } from './calculated-channels';

/** What comes out where a calculation has failed: 0 all the time. */
const kSilence = toExpression({ fn: 'BadResult', args: [], isSignal: true, isRecorded: false, depth: 1 });

/** Gives single channels of a dataset a ready calculation: one of recorded signals, or a waveform that the page samples. */
export class ChannelCalculations implements IChannelCalcs {
  constructor(private readonly dataset: DatasetCore) {}

  setChannelCalc(id: string, calc: CalcSymbolSys): void {
    const { calculations, channels, fake } = this.dataset;
    const output = readWaveform(calc);
    if (output.expression.nodes.some(node => 'signal' in node)) {
      fake.generators.delete(id);
      calculations.commit({ id, _userName: '', _calcName: '' }, output, this);
      calculations.computeFrom([id]);
      return;
    }
    calculations.remove([id]);
    const waveform = new WaveformChannel(output.expression);
    fake.generators.set(id, waveform);
    channels.addCalculated(id, output.defaultName, waveform);
  }
}

/** A calculation that is to be played. */
export function readWaveform(calc: unknown): Output {
  return readOutput(calc) ?? { expression: kSilence, defaultName: 'Signal', outputType: 0 };
}

/** A waveform as a channel; its samples are in the blocks that the page fills. */
class WaveformChannel implements CalculatedChannel, SampleGenerator {
  readonly subject = '';
  readonly hasEvents = false;
  readonly isHidden = false;
  readonly isPassing = false;
  readonly toCome: CalculatedChannel['toCome'];
  private run: ExpressionRun | undefined;

  constructor(private readonly expression: Expression) {
    const { unit, prefix, min, max, noise } = this.start(1).look;
    this.toCome = { samplesPerTick: 1, baseUnit: unit, basePrefix: prefix, range: { min, max, noise } };
  }

  next(count: number, samplesPerSec: number): Float32Array {
    this.run ??= this.start(samplesPerSec);
    const samples = new Float32Array(count);
    return samples.subarray(0, this.run.read(samples));
  }

  rewind(): void {
    this.run = undefined;
  }

  inBlock(): undefined {
    return undefined;
  }

  requireValues(): void {}

  private start(samplesPerSec: number): ExpressionRun {
    return new ExpressionRun(this.expression, { signal: () => undefined, samplesPerSec });
  }
}
