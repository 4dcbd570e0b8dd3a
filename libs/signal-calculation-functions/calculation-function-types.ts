/** What a calculation function says of itself, whether the engine has it, a plug-in brings it or a user has saved it. */

export interface FunctionInput {
  name: string;
  /** "source", "number", "string" or "source or number". */
  type?: string;
  /** The same as bits, with what may be left to the engine. Absent only in texts. */
  attributes?: number;
  default?: unknown;
  range?: { rangeMin?: number; rangeMax?: number };
  description?: string;
  options?: readonly { name: string; description?: string }[];
  resolution?: number;
  /** Kinds of data, as flags. */
  preferredSourceType?: number;
  value?: unknown;
}

export interface FunctionOutput {
  name: string;
  outputType?: number;
  /** The name that signals made by this output are to have. */
  requestedSignalName?: string;
  /** Of a saved calculation: the name that the function inside asked for. */
  ___inherited___?: { requestedSignalName?: string };
  description?: string;
  visibleInPreview?: boolean;
}

export interface CalculationFunction {
  /** By which texts call it. One name space for all kinds. */
  readonly name: string;
  readonly displayName?: string;
  readonly description?: string;
  readonly shortName?: string;
  readonly categories?: readonly string[];
  readonly aliases?: readonly string[];
  readonly inputs: readonly FunctionInput[];
  readonly outputs?: readonly FunctionOutput[];
  /** Only of saved calculations. */
  readonly jsString?: string;
  readonly supportsCapabilities?: unknown;
}

/** One that is not the engine's: it computes by calling others. */
export interface ScriptFunction extends CalculationFunction {
  apply(params: readonly unknown[], functions: object): unknown;
}

/** Only such members of the engine's catalogue are functions. */
export function isCalculationFunctionDescriptor(object: unknown): object is CalculationFunction {
  const { inputs, name } = (object ?? {}) as Partial<CalculationFunction>;
  return inputs !== undefined && name !== undefined;
}
