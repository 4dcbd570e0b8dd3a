import type { Dataset } from 'libs/chart-dataset/dataset';
import { generateUniqueName, kAppendNumberPolicy } from 'libs/chart-dataset/generate-unique-name';
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import { belongsToCalculation } from 'libs/signal-calculation-functions/calculation-function';
import type { ScriptFunction } from 'libs/signal-calculation-functions/calculation-function-types';
import type { CalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions';
import { isSourceNode } from 'libs/signal-calculation-graph/calculation-graph-types';
import { requireExists } from 'libs/utility/assert';
import { observableRef } from 'mobx';
import { z } from 'zod';
import { CalculationDefinition } from '../calculation-definition';
import { isEditableCalculationGraphDefinition } from '../calculation-definition-interfaces';

/** Stored in recordings. */
export enum CustomCalculationFunctionVersions {
  RemoveObjectOrRef = 2,
  Latest = 2,
}

export const CustomCalculationFunctionSchema = z.object({
  definition: z.unknown(),
  uniqueFunctionName: z.string(),
  version: z.literal(CustomCalculationFunctionVersions.Latest),
});

/**
 * A calculation that the user has made of several functions, as one function that the calculation's own definition calls.
 * Copies keep the name, as the texts that call it do; each puts itself into the catalogue before its text runs.
 */
export class CustomCalculationFunction {
  uniqueFunctionName = '';
  @observableRef private accessor content: CalculationDefinition | undefined;
  /** As it was put into the catalogue last. */
  private made: { func: ScriptFunction; name: string; from: string | undefined } | undefined;
  private effect = Promise.resolve();

  static read(record: unknown, deserialize: Deserialize): CustomCalculationFunction {
    const { definition, uniqueFunctionName } = CustomCalculationFunctionSchema.parse(record);
    const customFunction = new CustomCalculationFunction();
    customFunction.content = CalculationDefinition.read(definition, deserialize);
    customFunction.uniqueFunctionName = uniqueFunctionName;
    return customFunction;
  }
  write(serialize: Serialize): z.infer<typeof CustomCalculationFunctionSchema> {
    return {
      definition: this.definition.write(serialize),
      uniqueFunctionName: this.uniqueFunctionName,
      version: CustomCalculationFunctionVersions.Latest,
    };
  }

  get definition(): CalculationDefinition {
    return requireExists(this.content, 'The custom function has no definition yet');
  }

  /** Gets a new name, too, so that the text that calls it changes. */
  from(definition: CalculationDefinition): void {
    const name = makeUniqueName(definition.functions);
    this.removeFromLibrary();
    this.uniqueFunctionName = name;
    this.content = definition;
    this.addToLibrary();
  }

  /**
   * Takes another name when a saved calculation has this one, as after an import: it would be lost to all that call it. The
   * text that calls this function must then change, too.
   */
  giveWayToOthers(): void {
    const { functions } = this.definition;
    const known = functions.all.get(this.uniqueFunctionName);
    if (!known || belongsToCalculation(known)) return;
    this.uniqueFunctionName = makeUniqueName(functions);
  }

  addToLibrary(): void {
    const { functions, functionJs } = this.definition;
    const name = this.uniqueFunctionName;
    if (this.made?.name !== name || this.made.from !== functionJs) {
      this.made = { func: this.definition.toFunction(name).func, name, from: functionJs };
    }
    const { func } = this.made;
    if (functions.all.get(name) === func) return;
    functions.add(func);
    this.effect = functions.addToZorbel(func);
  }
  private removeFromLibrary(): void {
    const { functions } = this.content ?? {};
    if (this.made && functions?.all.get(this.uniqueFunctionName) === this.made.func) {
      functions.remove(this.uniqueFunctionName);
    }
  }

  /** Takes over what a definition gives to the inputs where it calls this function. */
  takeInputsFrom(consumer: CalculationDefinition): void {
    const { definition } = this;
    const call = consumer.graph.functionNodes.find(({ state }) => state.func.name === this.uniqueFunctionName);
    if (!call) return;
    definition.batch(() => {
      definition.inputNodes.forEach(({ state: { displayName } }, i) => {
        const feed = call.inputs.find(({ ownIndex }) => ownIndex === i)?.node;
        if (feed && isSourceNode(feed)) definition.setSourceSignal(displayName, feed.state.signalId);
        const value = call.state.getParameterValueByIndex(i);
        if (typeof value === 'number' || typeof value === 'string') definition.setParameterValue(displayName, value);
      });
    });
  }

  onZorbelLoadComplete(dataset: Dataset, functions: CalculationFunctions): void {
    this.definition.onZorbelLoadComplete(dataset, functions, true);
  }

  clone(kind: { type: 'copy' } | { type: 'share'; withDataset: Dataset }): CustomCalculationFunction {
    const copy = new CustomCalculationFunction();
    copy.uniqueFunctionName = this.uniqueFunctionName;
    copy.content = this.definition.clone({
      isCustom: true,
      ...(kind.type === 'share' && { dataset: kind.withDataset }),
    });
    return copy;
  }

  completeEffects(): Promise<void> {
    return this.effect;
  }
  dispose(): void {
    this.removeFromLibrary();
    this.content?.dispose();
  }
}

const makeUniqueName = ({ all }: CalculationFunctions): string =>
  generateUniqueName('Custom', [...all.keys()], kAppendNumberPolicy);

/** Leaves the definition nothing but a call of the function, with the same sources and outputs. */
export function updateConsumerDefinitionToCallCustomFunction(
  consumer: CalculationDefinition | undefined,
  customFunctionName: string,
  customDefinition: CalculationDefinition,
  { retainSignalNames = false } = {},
): void {
  if (!consumer || !isEditableCalculationGraphDefinition(consumer)) return;
  const func = customDefinition.functions.byName(customFunctionName);
  const names = consumer.queryRequestedSignalNames('explicit');
  const { sourceNodes, outputNodes } = customDefinition.graph;
  consumer.batch(() => {
    consumer.clear();
    const call = consumer.addFunction(func);
    sourceNodes.forEach(({ state }, i) => {
      consumer.connect(consumer.addSource(state.displayName, state.signalId), 0, call, i);
    });
    outputNodes.forEach(({ state }, i) => {
      const output = consumer.addOutput(state.displayName);
      consumer.connect(call, i, output, 0);
      if (retainSignalNames) consumer.setRequestedSignalName(state.displayName, names.get(state.displayName));
    });
  });
}
