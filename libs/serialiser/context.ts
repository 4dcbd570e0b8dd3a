import type { PersistenceContext } from 'libs/persistence/persistence-context';
import { type Completion, GUARDED_NOOP, once } from './completion';
import type { JsonObject, ModelSchema } from './model-schema';

/**
 * The read of one object. The root context also knows when the whole read is over: every member anywhere in the tree
 * holds one of its callbacks. It reports the first error, or success, once.
 */
export class Context {
  readonly isRoot: boolean;
  readonly rootContext: Context;
  readonly args: PersistenceContext | undefined;
  /** The object being filled; absent until the factory has made it. */
  target: unknown;
  pendingCallbacks = 0;
  hasError = false;

  constructor(
    readonly parentContext: Context | undefined,
    readonly modelSchema: ModelSchema,
    readonly json: JsonObject,
    readonly onReadyCb: Completion = GUARDED_NOOP,
    customArgs?: PersistenceContext,
  ) {
    this.isRoot = !parentContext;
    this.rootContext = parentContext?.rootContext ?? this;
    this.args = parentContext ? parentContext.args : customArgs;
  }

  /** Keeps the context open until the callback is called; `take` gets the value unless something failed before. */
  createCallback(take: (value: unknown) => void): Completion {
    this.pendingCallbacks++;
    return once((error, value) => {
      if (error) return this.fail(error);
      if (this.hasError) return;
      take(value);
      if (--this.pendingCallbacks === 0) this.onReadyCb(undefined, this.target);
    });
  }

  private fail(error: unknown): void {
    if (this.hasError) return;
    this.hasError = true;
    this.onReadyCb(error);
  }
}
