/** Calculated signals, and values of ranges, as the engine offers them. Comments begin as in `types.ts`. */
import type { UnitPrefix } from './enums';
import type { ZorbelError } from './error';
import type { Cb, EngineObject, Iid } from './types';

export type RangeCalcCallback = (
  error: ZorbelError | null,
  result: number | string,
  units: string,
  unitPrefix: UnitPrefix,
  flags: number,
  clientState?: unknown,
  /** The result without the delta reference, which is the result itself where there is none. */
  plainResult?: number | string,
) => void;
export interface RangeCalcSys extends EngineObject {
  /** M */
  setRange(startBlock: number, startOffset: number, endBlock: number, endOffset: number): void;
  /** M */
  queueSetRange(
    startBlock: number,
    startOffset: number,
    endBlock: number,
    endOffset: number,
    clientState: unknown,
  ): void;
  /** A */
  setCyclicMeasurementsPreset(preset: string, minPeakHeight: number, cb: Cb): void;
  setCyclicMeasurementsMinPeakHeight(height: number, cb: Cb): void;
  /** P */
  getCyclicMeasurementsPreset(): string;
  getCyclicMeasurementsMinPeakHeight(): number;
  /** P; engine id of the hidden channel that holds the detected events */
  getEventChannel(): string | undefined;
  /** M; no callback afterwards */
  release(): void;
}

/** Enumerable functions only; a handler for unknown names may be set on it */
export interface CalculationsSys {
  [memberKey: string]: CalcFunctionSys;
}
/** Callable and descriptor in one */
export interface CalcFunctionSys {
  /** P; describes, computes nothing; throws an Error whose message the user reads */
  (...args: unknown[]): CalcSymbolSys;
  name: string;
  displayName?: string;
  shortName?: string;
  description?: string;
  categories?: string[];
  aliases?: string[];
  /** Signal inputs first */
  inputs: CalcInput[];
  /** At least one */
  outputs: {
    name: string;
    outputType?: number;
    requestedSignalName?: string;
    description?: string;
    visibleInPreview?: boolean;
  }[];
  /** On "Multiply" and "Clip" */
  create?(args: unknown[]): CalcSymbolSys;
}
export interface CalcInput {
  name: string;
  type: 'source' | 'number' | 'string' | 'source or number';
  attributes: number;
  default?: number | string;
  range?: { rangeMin: number; rangeMax: number };
  options?: { name: string; description: string }[];
  resolution?: number;
  preferredSourceType?: number;
  description: string;
}
/** Plain extensible object; survives a shallow copy */
export interface CalcSymbolSys {
  /** Own enumerable members; the name is never empty and stays readable when sources are gone */
  isChannel: boolean;
  defaultOutputName: string;
  outputType: number;
  /** P; changes what the page plays, from the next sample; false when that cannot take it */
  setVariable(name: string, value: number): boolean;
  queryInterface(iid: Iid): object | undefined;
}
/** A commit takes it over, else the maker releases it */
export interface CalcSourceSys extends EngineObject {
  outputType?: number;
  defaultOutputName: string;
}
export interface CalcVariableSys {
  name: string;
  value: number;
  /** The value with which a script has made it. */
  readonly written?: number;
  paramOptions?: number;
  paramIndex?: number;
  queryInterface(iid: Iid): object | undefined;
}
/** P; calculated channels fed by its outputs */
export interface CalculationSys extends EngineObject {
  getDependentSignals(): string[];
}
