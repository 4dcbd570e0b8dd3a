import { localise } from 'libs/localisation/localise';
import { action, observable } from 'mobx';
import { z } from 'zod';
import { isShipped, type ScriptInput, type ScriptWaveform } from './util/stimulator-script-accessors';

/** By name, with the default; null when it has none. */
export const InputsSchema = z.record(z.string(), z.union([z.number(), z.string()]).nullable());
export type Inputs = z.infer<typeof InputsSchema>;

/** By waveform. */
export const SeenInputsSchema = z.record(z.string(), InputsSchema);
export type StoredSeenInputs = z.infer<typeof SeenInputsSchema>;

/**
 * The inputs of waveforms as a stage got to know them. Another version of a plug-in may have others, or other defaults, and what was
 * set up for one subject is given to the next one: the stage keeps the defaults that it began with, and does not play a waveform
 * that has got or lost an input before the user has set one of its values, or chosen it anew. What comes with the program needs no
 * such look: its new inputs have defaults at which stored protocols play as before.
 */
export class SeenInputs {
  private readonly byWaveform;

  constructor(stored: StoredSeenInputs = {}) {
    this.byWaveform = observable.map(Object.entries(stored), { deep: false });
  }
  write(): StoredSeenInputs {
    return Object.fromEntries(this.byWaveform);
  }

  /** With the names of the stored values, if there are any: earlier records tell nothing else. */
  @action begin(waveform: ScriptWaveform, storedNames: readonly string[]): void {
    if (this.byWaveform.has(waveform.name)) return;
    const current = describeInputs(waveform);
    const inputs = storedNames.length > 0 ? storedNames.map(name => [name, current[name] ?? null]) : undefined;
    this.byWaveform.set(waveform.name, inputs ? Object.fromEntries(inputs) : current);
  }
  withSeenDefault(waveform: ScriptWaveform, input: ScriptInput): ScriptInput {
    const seen = this.byWaveform.get(waveform.name)?.[input.name];
    return seen === undefined || seen === defaultOf(input) ? input : { ...input, default: seen ?? undefined };
  }

  /** In words: which inputs have come and gone. */
  describeChange(waveform: ScriptWaveform): string | undefined {
    const seen = this.byWaveform.get(waveform.name);
    if (!seen || isShipped(waveform)) return undefined;
    const { inputs } = waveform;
    const come = inputs.filter(({ name }) => !Object.hasOwn(seen, name));
    const gone = Object.keys(seen).filter(name => !inputs.some(input => input.name === name));
    const changes = [
      ...come.map(({ name, description }) => localise('seen-inputs.come', '"${0}" is new', description ?? name)),
      ...gone.map(name => localise('seen-inputs.gone', '"${0}" is gone', name)),
    ];
    return changes.length > 0 ? changes.join(', ') : undefined;
  }
  /** What the user sees of it now. Nothing for a waveform that needs no look. */
  look(waveform: ScriptWaveform): Inputs | undefined {
    if (isShipped(waveform)) return undefined;
    return describeInputs({ inputs: waveform.inputs.map(input => this.withSeenDefault(waveform, input)) });
  }
  @action confirm(waveformId: string, seen: Inputs): void {
    this.byWaveform.set(waveformId, seen);
  }
}

const defaultOf = ({ default: value }: ScriptInput): number | string | null =>
  typeof value === 'number' || typeof value === 'string' ? value : null;

const describeInputs = ({ inputs }: Pick<ScriptWaveform, 'inputs'>): Inputs =>
  Object.fromEntries(inputs.map(input => [input.name, defaultOf(input)]));
