/*
 * Presents a library function to the list beside the canvas, with the node it would become and the
 * start of a drag. It answers as a function itself by passing on what the wrapped one has.
 */
import type {
  CalculationFunction,
  FunctionInput,
  FunctionOutput,
  ScriptFunction,
} from 'libs/signal-calculation-functions/calculation-function-types';
import { action, computed, observable } from 'mobx';
import { makeNodeDiagramForEntity, type NodeAndDiagram } from './node-diagrams';

export interface OffsetFromPointer {
  x: number;
  y: number;
}
export type StartDraggingFunction = (func: CalculationFunction, offsetFromPointer: OffsetFromPointer) => void;

/** One function of the library. */
export class CalculationLibraryFunctionModel implements CalculationFunction {
  /** The node is shown that the function becomes in a diagram. */
  @observable accessor displayNode = true;

  constructor(
    readonly libraryFunction: CalculationFunction,
    readonly setCurrentlyDraggingEntity?: StartDraggingFunction,
  ) {}

  get name(): string {
    return this.libraryFunction.name;
  }
  get displayName(): string | undefined {
    return this.libraryFunction.displayName;
  }
  get description(): string {
    // Description and categories fall back to empty values, whereas outputs and aliases stay
    // undefined when the function has none.
    return this.libraryFunction.description ?? '';
  }
  get categories(): readonly string[] {
    return this.libraryFunction.categories ?? [];
  }
  get inputs(): readonly FunctionInput[] {
    return this.libraryFunction.inputs;
  }
  get outputs(): readonly FunctionOutput[] | undefined {
    return this.libraryFunction.outputs;
  }
  get aliases(): readonly string[] | undefined {
    return this.libraryFunction.aliases;
  }
  apply(params: readonly unknown[], functions: object): unknown {
    // Not every library function has an apply; for one without it the result is undefined instead
    // of an error.
    return (this.libraryFunction as Partial<ScriptFunction>).apply?.(params, functions);
  }

  /** The node that the function becomes. */
  @computed get nodeView(): NodeAndDiagram {
    return makeNodeDiagramForEntity(this.libraryFunction);
  }

  @action setDisplayNode(isShown: boolean): void {
    this.displayNode = isShown;
  }
  onStartDrag(offsetFromPointer: OffsetFromPointer): void {
    // Hands over the wrapped function, not this model, so that is what a drop puts into the
    // definition. Without a callback nothing is dragged.
    this.setCurrentlyDraggingEntity?.(this.libraryFunction, offsetFromPointer);
  }
}
