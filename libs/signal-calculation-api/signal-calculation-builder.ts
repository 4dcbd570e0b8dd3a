/**
 * Makes and changes calculations step by step. Each step does its work at once and answers what may follow:
 *
 *     const { lastCalc } = await defineSignalCalculation()
 *       .simple('LowPass', [signal], [40])
 *       .build(dataset)
 *       .addTo(channelDescriptors, 0)
 *       .commit();
 */
import { appliedCalculations } from 'libs/applied-signal-calculation/applied-calculations-access';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { SignalCalculation, SignalCalculationOptions } from 'libs/signal-calculation/signal-calculation';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import {
  hasCommonCalcGraphEditOperations,
  isCalculationDefinitionCloneable,
  isEditableCalculationGraphDefinition,
  type ParameterValue,
  requireDefinitionWithEditableGraph,
} from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import type { CalculationDefinitionOptions } from 'libs/signal-calculation-definition/definition-text';
import {
  CustomizableCalculationDefinition,
  customizableExtn,
  customizeDefinition,
} from 'libs/signal-calculation-definition/extensions/calculation-definition-customize';
import type { CalculationFunction } from 'libs/signal-calculation-functions/calculation-function-types';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import { getCalculationFunctionsCollection } from 'libs/signal-calculation-functions/calculation-functions-access';
import { calculationGraphToJS } from 'libs/signal-calculation-graph/save-calculation-graph';

/**
 * Passed on from step to step. The two definitions differ only after customize(); everywhere else
 * they are the same object.
 */
interface BuilderParams {
  /** What the calculation uses. */
  definitionThatWillBeApplied: CalculationDefinition;
  /** What further edits change: the same, or the custom function that it calls. */
  definitionToExtend: CalculationDefinition;
  functions: CalculationFunctions;
}

/** The library of saved calculations of a project. */
interface CalculationLibrary {
  uaAdd(name: string, description: string, functionJs: string): unknown;
}

interface Channels {
  addEmpty(position: number): object;
}

type Source = { id: SignalId };

/**
 * The same collection of functions goes to the definition and to the steps, so a name given to
 * simple() is looked up where the definition finds its functions.
 */
export function defineSignalCalculation(options: CalculationDefinitionOptions = {}) {
  const functions = options.functions ?? getCalculationFunctionsCollection();
  const definition = new CustomizableCalculationDefinition({ ...options, functions });
  // The steps call addIdentity() and addSimple() without asking again, so it is settled here that
  // the definition has them.
  if (!hasCommonCalcGraphEditOperations(definition)) {
    throw new Error(
      'Could not define a signal calculation because the created definition does not support basic edit operations',
    );
  }
  // Extensions hear of the new definition before a step changes it. The other ways into the
  // builder take existing definitions and do not call this.
  definition.onCreate();
  return withDefine({ definitionThatWillBeApplied: definition, definitionToExtend: definition, functions });
}

/**
 * Without a calculation the answer has build() but neither commit() nor addTo(). Edits go to the
 * existing definition itself, not to a copy.
 */
export function editSignalCalculationDefinition(
  existing: CalculationDefinition,
  { functions = existing.functions }: { functions?: CalculationFunctions } = {},
) {
  const params = { definitionThatWillBeApplied: existing, definitionToExtend: existing, functions };
  return { ...withExtendDefinition(params), ...withCustomize(params), ...withBuild(params) };
}

/**
 * Works on the calculation's own definition, and the given calculation becomes the lastCalc that
 * commit() waits for. There is no build() at this point; the one that customize() answers makes a
 * further calculation.
 */
export function editSignalCalculation(
  existing: SignalCalculation,
  functions: CalculationFunctions = getCalculationFunctionsCollection(),
) {
  const { definition } = existing;
  const params = { definitionThatWillBeApplied: definition, definitionToExtend: definition, functions };
  return { ...withCustomize(params), ...withCalculation(params, existing), definition };
}

function withDefine(params: BuilderParams) {
  const { definitionThatWillBeApplied: definition, functions } = params;
  const next = (used = params) => ({
    definition: used.definitionThatWillBeApplied,
    ...withExtendDefinition(used),
    ...withCustomize(used),
    ...withBuild(used),
  });
  return {
    // Adds no function and offers no direct edits, so what can follow is customize() or build().
    empty: () => ({ definition, ...withCustomize(params), ...withBuild(params) }),
    identity(source?: Source) {
      definition.addIdentity(source);
      return next();
    },
    /** The parameters are those behind the function's first input; an absent one keeps its default. */
    simple(func: CalculationFunction | string, sources?: readonly Source[], parameters?: readonly ParameterValue[]) {
      definition.addSimple(typeof func === 'string' ? functions.byName(func) : func, sources, parameters);
      return next();
    },
    from(other: CalculationDefinition, { doNotClone = false } = {}) {
      if (!isCalculationDefinitionCloneable(other)) {
        throw new Error('withDefine failed because the definition to use is not cloneable');
      }
      // With doNotClone the steps that follow change the other definition itself, and whoever
      // holds it sees the edits. The definition made at the start is left aside in both cases.
      const used = doNotClone ? other : other.clone();
      return next({ ...params, definitionThatWillBeApplied: used, definitionToExtend: used });
    },
  };
}

function withExtendDefinition({ definitionToExtend: definition }: BuilderParams) {
  return {
    withSources(sources: readonly (SignalId | undefined)[]): void {
      definition.setSources(sources);
    },
    /** Counted among the functions. None stands for "No calculation". */
    replaceFunction(index: number, func: CalculationFunction | undefined): void {
      const { functionNodes } = definition.graph;
      const node = functionNodes[index];
      // Replaces in place only if there are several functions, the index finds one and a function
      // is given. With two functions, index 1 exchanges the second and leaves the first; with a
      // single one, or when no function is given, setOnlyFunction() decides the whole content.
      if (node && func && functionNodes.length > 1) definition.replaceFunction(node, func);
      else definition.setOnlyFunction(func);
    },
  };
}

function withCustomize(params: BuilderParams) {
  return {
    customize() {
      const { definitionThatWillBeApplied: definition } = params;
      // From here on edits and saveToLibrary() go to the custom function's definition, while
      // build() still uses the outer definition that calls it.
      const extended = { ...params, definitionToExtend: customizeDefinition(definition).definition };
      return {
        definition,
        // A getter, so each read looks up the custom function of that moment. Spreading the answer
        // into another object would freeze the value.
        get customDefinition(): CalculationDefinition | undefined {
          return customizableExtn(definition).customizable?.customFunction?.definition;
        },
        ...withExtendDefinition(extended),
        ...withSaveToLibrary(extended),
        ...withBuild(extended),
      };
    },
  };
}

function withSaveToLibrary({ definitionToExtend: definition }: BuilderParams) {
  return {
    saveToLibrary(name: string, library: CalculationLibrary) {
      const { graph } = requireDefinitionWithEditableGraph(definition);
      // After customize() this is the graph of the custom function alone, without the outer
      // definition around it.
      library.uaAdd(name, '', calculationGraphToJS(name, graph, true));
      return { definition };
    },
  };
}

function withBuild(params: BuilderParams) {
  return {
    /** Its signals are in the dataset at once, their samples follow. */
    build(dataset: Dataset, options?: Partial<SignalCalculationOptions>) {
      const calculations = getSignalCalculations(dataset);
      const calculation = calculations.createFromDefinition(params.definitionThatWillBeApplied, options);
      calculations.add(calculation);
      const { definition } = calculation;
      // Narrows the type of the answered definition, so callers can edit its graph without testing
      // it themselves.
      if (!isEditableCalculationGraphDefinition(definition) || !hasCommonCalcGraphEditOperations(definition)) {
        throw new Error();
      }
      return { ...withCalculation(params, calculation), definition };
    },
  };
}

/** What can be done with a calculation that is in its dataset. */
function withCalculation(params: BuilderParams, lastCalc: SignalCalculation, lastAppliedCalc?: object) {
  return {
    ...withExtendDefinition(params),
    lastCalc,
    /** As `addTo` made it. */
    lastAppliedCalc,
    checkAndUpdate(): void {
      // Started but not waited for; commit() is the step for callers that need the result.
      void lastCalc.checkAndUpdate();
    },
    /** What went wrong stands on the calculation's functions. */
    async commit() {
      // An update that is already under way is waited for, and no second one is started.
      await (lastCalc.outstandingCommit ?? lastCalc.checkAndUpdate());
      return {
        ...withCalculation(params, lastCalc, lastAppliedCalc),
        definition: params.definitionThatWillBeApplied,
      };
    },
    /** Shows its signals in a channel; a number asks for a new one at that place. */
    addTo(channels: Channels, channelOrIndex: object | number, includeSourceSignalsInChannel = false) {
      const applied = appliedCalculations(channels);
      // Tested by type and not by truth, because 0 is a valid place: addTo(channels, 0) makes a
      // new channel there, while an object is taken as the channel itself.
      const channel = typeof channelOrIndex === 'number' ? channels.addEmpty(channelOrIndex) : channelOrIndex;
      const appliedCalc = applied.createAppliedSignalCalculation(lastCalc, { channel, includeSourceSignalsInChannel });
      applied.applySignalCalculation(appliedCalc);
      // The new answer carries this applied calculation as lastAppliedCalc; the object on which
      // addTo() was called keeps its former value.
      return withCalculation(params, lastCalc, appliedCalc);
    },
  };
}
