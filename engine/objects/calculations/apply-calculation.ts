import { readOutput } from 'engine/functions/calls/read-argument';
import { runCalculationText } from 'engine/functions/scripts/run-text';
import { ZorbelError } from 'engine/protocol/error';
import type { CalcSourceSys, CalculationSys, ChannelIdRecord, Iid } from 'engine/protocol/types';
import type { DatasetCore } from '../dataset/dataset-core';
import type { Output, OutputKind } from './calculated-channels';

export interface AppliedCalculation {
  outputSignalIdOutputNames: (ChannelIdRecord & { outputName: string })[];
  calculationSys: CalculationSys;
}

/** An output that nothing is connected to: a channel without any value, so that the others can be used. */
const kUnconnected: Output = {
  expression: { nodes: [{ value: undefined }], result: 0 },
  defaultName: 'Signal',
  outputType: 0,
};

/**
 * Runs a calculation text and makes a channel of each output that is asked for. A text that fails throws before anything has
 * changed. The samples follow, with `isOnDemand` not before somebody asks for them.
 */
export function applyCalculation(
  dataset: DatasetCore,
  text: string,
  functions: object,
  inputs: readonly unknown[],
  wanted: ReadonlyMap<string, ChannelIdRecord>,
  kind: OutputKind,
): AppliedCalculation {
  const calculation = runCalculationText(text);
  if (!calculation || !('apply' in calculation) || typeof calculation.apply !== 'function') {
    throw new ZorbelError('The calculation text makes no calculation.', 'CALCULATION');
  }
  const result = calculation.apply(inputs, functions);
  throwIfError(result);
  const outputs = [...wanted].map(([name, record]) => {
    const value = Object.hasOwn(result, name) ? result[name] : undefined;
    throwIfError(value);
    return { name, record, output: readOutput(value) ?? kUnconnected };
  });

  const made: string[] = [];
  const owner = new Calculation(dataset, made);
  const outputSignalIdOutputNames = outputs.map(({ name, record, output }) => {
    const committed = dataset.calculations.commit(record, output, owner, kind);
    made.push(committed.id);
    return { outputName: name, ...committed };
  });
  dataset.calculations.computeFrom(made);
  return { outputSignalIdOutputNames, calculationSys: owner };
}

/** Plug-ins answer a failure as a record of this kind. */
function throwIfError(value: unknown): void {
  if (typeof value !== 'object' || value === null) return;
  const { descriptor, type, message } = value as Record<string, unknown>;
  if (descriptor && type && typeof message === 'string') throw new ZorbelError(message, 'CALCULATION');
}

/** Holds the channels that a commit made until they are given back. */
class Calculation implements CalculationSys {
  constructor(
    private readonly dataset: DatasetCore,
    private readonly ids: readonly string[],
  ) {}

  getDependentSignals(): string[] {
    return this.dataset.calculations.dependentsOf(this.ids);
  }

  release(): void {
    this.dataset.calculations.release(this.ids, this);
  }

  queryInterface(_iid: Iid): undefined {
    return undefined;
  }
}

/** A signal as an argument of calculations. It may come later; until then it has no values. */
export function makeCalcSource(dataset: DatasetCore, id = ''): CalcSourceSys {
  const source = {
    term: { signal: id },
    defaultOutputName: dataset.channels.findSource(id)?.name || 'Signal',
    outputType: dataset.outputTypeOf(id),
    queryInterface: () => undefined,
    /** It holds nothing. */
    release: () => {},
  };
  return source;
}
