/** What happens at each call of a function while a calculation runs. Calls nest, and the inner ones end first. */
import type { BuildCalcOptions } from 'libs/signal-calculation-graph/calculation-graph-types';
import type { CalculationFunction } from './calculation-function-types';
import { exposeMetadataToJs, isObject, type NodeValue } from './function-results';

export interface CallRecord {
  func: CalculationFunction;
  /** Empty after a failure. */
  result: unknown;
  /** As the calculation gave them. */
  params: readonly unknown[];
  isZorbelFunction: boolean;
  /**
   * Left undefined by a call that succeeds. Compare it with undefined, since an error may have an
   * empty message.
   */
  anyError?: string;
}

/** The depth is 1 for a call of the calculation itself, more for one inside a function. */
export type AddNode = (
  func: CalculationFunction,
  args: readonly unknown[],
  result: unknown,
  depth: number,
  error?: string,
) => object;

export type CalculationFunctionsOperation =
  | { type: 'build'; callback: AddNode; buildOptions?: BuildCalcOptions }
  | { type: 'detect errors'; callback: (error: string | undefined, isForInnerFunction: boolean) => void }
  | { type: 'detect used custom calculations'; callback: (func: CalculationFunction) => void }
  | { type: 'gather apply() metadata'; callback: () => void }
  | {
      type: 'none';
      /** For a failure inside a function, that function is named. */
      callback?: (failure: { error: string; params: readonly unknown[]; func: CalculationFunction }) => void;
    };

/**
 * Keeps the stack of running calls. The proxy calls onBeforeApply(), runs the function, then calls
 * onAfterApply() and doOperation(). So when Scale ends inside Twice, doOperation() finds [Twice]
 * in the tree, without Scale.
 */
export abstract class OperationBase {
  /** Outermost first. */
  readonly functionsTree: CalculationFunction[] = [];

  get recursionDepth(): number {
    return this.functionsTree.length;
  }
  onBeforeApply(func: CalculationFunction): void {
    this.functionsTree.push(func);
  }
  onAfterApply(): void {
    this.functionsTree.pop();
  }
  /** The call is not among those that go on any more. */
  abstract doOperation(call: CallRecord): void;
}

class BuildCalculationFunctions extends OperationBase {
  constructor(private readonly addNode: AddNode) {
    super();
  }
  doOperation({ func, result, params, isZorbelFunction, anyError }: CallRecord): void {
    // The call is already off the tree: with none around it the depth is 0 + 1 = 1, inside one
    // function it is 2. A failed call gets its node, too.
    const node = this.addNode(func, params, result, this.recursionDepth + 1, anyError);
    if (!isObject(result)) return;
    if (!isZorbelFunction) {
      // Must run before ___node___ is set on the record, or that would count as an output. The
      // index counts plain values, too: in { a: 5, b: symbol }, b gets index 1.
      Object.values(result).forEach((output: unknown, index) => {
        if (isObject(output)) tieOutput(output, node, index);
      });
    }
    (result as NodeValue).___node___ = { node, index: 0, ownIndex: 0 };
    exposeMetadataToJs(result);
  }
}

/**
 * Replaces the node that an input or an inner call has left on the output. A source is kept in
 * ___source___, from which the engine's functions get it. If it passes through a second function,
 * the former node is no source any more, and the ___source___ that came with the copy stays.
 */
function tieOutput(output: NodeValue, node: object, index: number): void {
  const before = output.___node___;
  if ((before?.node as { type?: string } | undefined)?.type === 'source') output.___source___ = before;
  output.___node___ = { node, index, ownIndex: 0 };
}

class DetectErrorsCalculationFunctions extends OperationBase {
  constructor(private readonly onError: (error: string | undefined, isForInnerFunction: boolean) => void) {
    super();
  }
  doOperation({ anyError }: CallRecord): void {
    // Calls without an error are told as well, since the receiver may close a group of errors at
    // each outer call.
    this.onError(anyError, this.recursionDepth >= 1);
  }
}

class DetectUsedCustomCalcsCalculationFunctions extends OperationBase {
  constructor(private readonly onUsed: (func: CalculationFunction) => void) {
    super();
  }
  doOperation({ func }: CallRecord): void {
    // Comes once per call, so a calculation used twice is reported twice, and inner ones come
    // before those that use them.
    if (func.jsString) this.onUsed(func);
  }
}

/**
 * Counts at the start of a call and leaves the tree empty, so recursionDepth stays 0 here. The
 * functions still run, which is how inner calls are reached.
 */
class GatherApplyMetadataCalculationFunctions extends OperationBase {
  constructor(private readonly onCall: () => void) {
    super();
  }
  override onBeforeApply(): void {
    this.onCall();
  }
  override onAfterApply(): void {}
  doOperation(): void {}
}

type OnFailure = (CalculationFunctionsOperation & { type: 'none' })['callback'];

class DefaultCalculationFunctionsOperation extends OperationBase {
  constructor(private readonly onFailure: OnFailure) {
    super();
  }
  doOperation({ anyError: error, params, func }: CallRecord): void {
    // With Scale failing inside Bad, the tree is [Bad]: func is Bad, while params are those of
    // Scale. For an outer call the tree is empty, and func is the failing function itself.
    if (error !== undefined) this.onFailure?.({ error, params, func: this.functionsTree[0] ?? func });
  }
}

/**
 * There is no default case: with strict null checks, a new operation type without a case here
 * fails to compile.
 */
export function makeOperation(operation: CalculationFunctionsOperation): OperationBase {
  switch (operation.type) {
    case 'build':
      return new BuildCalculationFunctions(operation.callback);
    case 'detect errors':
      return new DetectErrorsCalculationFunctions(operation.callback);
    case 'detect used custom calculations':
      return new DetectUsedCustomCalcsCalculationFunctions(operation.callback);
    case 'gather apply() metadata':
      return new GatherApplyMetadataCalculationFunctions(operation.callback);
    case 'none':
      return new DefaultCalculationFunctionsOperation(operation.callback);
  }
}
