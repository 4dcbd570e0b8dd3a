/**
 * Runs a piece of asynchronous work and turns its failure into a console warning and an undefined
 * result. Effects that name a type share one set for the whole module: `run` enters the name
 * before the work starts and takes it out when the work ends, and `fromPromise` refuses to make an
 * effect whose name is in the set. That refusal is thrown straight at whoever creates the effect,
 * while failures during `run` stay inside it.
 */
export interface VarnEffectOptions<T> {
  /** Refuses a second effect of the type while one runs. */
  assertOnlyOneIsActiveAtATime?: { effectType: string };
  onSucceeded?(result: T): void;
  suppressConsoleOutput?: boolean;
}

const outstandingEffects = new Set<string>();

/** Asynchronous work that is started once and never fails its caller. */
export class VarnEffect<T> {
  private constructor(
    private readonly execute: () => Promise<T>,
    private readonly options: VarnEffectOptions<T>,
  ) {}

  static fromPromise<T>(execute: () => Promise<T>, options: VarnEffectOptions<T> = {}): VarnEffect<T> {
    const effectType = options.assertOnlyOneIsActiveAtATime?.effectType;
    if (effectType !== undefined && outstandingEffects.has(effectType)) {
      throw new Error(
        'Effect option assertOnlyOneActiveSimultaneously is true and the effect is attempting to run while an other ' +
          `effect is outstanding. Id: ${effectType}`,
      );
    }
    return new VarnEffect(execute, options);
  }

  /** Ends with nothing when the work failed. */
  async run(): Promise<T | undefined> {
    const { assertOnlyOneIsActiveAtATime, onSucceeded, suppressConsoleOutput } = this.options;
    const effectType = assertOnlyOneIsActiveAtATime?.effectType;
    if (effectType !== undefined) outstandingEffects.add(effectType);
    let result: T | undefined;
    try {
      result = await this.execute();
      // Called inside the `try`, so a failure here is reported like one of the work; the result is
      // already set by then and is still returned.
      onSucceeded?.(result);
    } catch (error) {
      const { message, stack } = error as Partial<Error>;
      if (!suppressConsoleOutput) {
        console.warn(`Exception thrown while executing effect: ${message ?? error}`, stack);
      }
    } finally {
      // Also after a failure, or the type would stay blocked for as long as the module lives.
      if (effectType !== undefined) outstandingEffects.delete(effectType);
    }
    return result;
  }
}
