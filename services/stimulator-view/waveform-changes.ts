import { action, observable } from 'mobx';
import type { OutputProxy } from './output-proxy';

interface Change {
  id: symbol;
  playsThen: boolean;
}

/**
 * Outputs that are being given another waveform. Until one has it, with the scaling that belongs to it, it must not start: a start
 * waits for the change, a stop holds, and of several changes of an output the latest decides.
 */
export class WaveformChanges {
  private readonly latest = observable.map<OutputProxy, Change>(undefined, { deep: false });

  /** Those that are playing go on with the new waveform. */
  @action begin(outputs: readonly OutputProxy[], playing: readonly OutputProxy[]): symbol {
    const id = Symbol('waveform change');
    for (const output of outputs) this.latest.set(output, { id, playsThen: playing.includes(output) });
    return id;
  }
  /** Answers those that are to play now. */
  @action end(id: symbol): OutputProxy[] {
    const changed = [...this.latest].filter(([, change]) => change.id === id);
    for (const [output] of changed) this.latest.delete(output);
    return changed.flatMap(([output, { playsThen }]) => (playsThen ? output : []));
  }

  willPlay(output: OutputProxy): boolean {
    return this.latest.get(output)?.playsThen === true;
  }
  /** Answers those that can start at once. */
  start(outputs: readonly OutputProxy[]): OutputProxy[] {
    return outputs.filter(output => !this.setPlaysThen(output, true));
  }
  stop(outputs: readonly OutputProxy[]): void {
    for (const output of outputs) this.setPlaysThen(output, false);
  }
  @action private setPlaysThen(output: OutputProxy, playsThen: boolean): boolean {
    const change = this.latest.get(output);
    if (change) this.latest.set(output, { ...change, playsThen });
    return change !== undefined;
  }
}
