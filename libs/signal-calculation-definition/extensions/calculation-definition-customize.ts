/*
 * Packs a calculation of several functions into one custom function and leaves the definition a
 * single call of it. An extension on the definition owns that function and is attached when the
 * model is first created or upgraded. The function is put into the catalogue before the definition
 * is rewritten, because the rewriting looks it up by name. Before an evaluation its name is
 * checked for clashes, and once a complete graph has no call of it, it is dropped.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Deserialize } from 'libs/persistence/load';
import { registerPlugin } from 'libs/persistence/read-write';
import type { Serialize } from 'libs/persistence/save';
import type { Extender } from 'libs/service-api/api-base';
import { firstExtensionHavingInterface, useExtensions } from 'libs/service-api/api-mixins';
import { requireExists } from 'libs/utility/assert';
import { action } from 'mobx';
import { z } from 'zod';
import { CalculationDefinition } from '../calculation-definition';
import {
  isCalculationDefinition,
  isCalculationDefinitionCloneable,
  isEditableCalculationGraphDefinition,
} from '../calculation-definition-interfaces';
import { CustomCalculationFunction, updateConsumerDefinitionToCallCustomFunction } from './custom-calculation-function';

/** Stored in recordings. */
export enum CustomizableVersions {
  First = 1,
  Latest = 1,
}

const kTypeId = 'Customizable';
const kExtensionId = 'customizable';

const CustomizableSchema = z.strictObject({
  _typeId_: z.literal(kTypeId),
  customFunction: z.unknown().optional(),
  version: z.literal(CustomizableVersions.Latest),
});

/** Lets the user make a calculation of several functions, which the definition then calls as one. */
export class Customizable {
  readonly _typeId_ = kTypeId;
  /** Absent until the user has made one, and again when the definition calls it no more. */
  customFunction: CustomCalculationFunction | undefined;
  model: CalculationDefinition | undefined;

  static read(record: unknown, deserialize: Deserialize): Customizable {
    const { customFunction } = CustomizableSchema.parse(record);
    const customizable = new Customizable();
    if (customFunction) customizable.customFunction = CustomCalculationFunction.read(customFunction, deserialize);
    return customizable;
  }
  write(serialize: Serialize): z.infer<typeof CustomizableSchema> {
    const { customFunction } = this;
    return {
      _typeId_: kTypeId,
      ...(customFunction && { customFunction: customFunction.write(serialize) }),
      version: CustomizableVersions.Latest,
    };
  }

  onCreate(model: CalculationDefinition): void {
    this.model = model;
    model.register(this.dropUnusedFunction);
  }
  onZorbelLoadComplete(definition: CalculationDefinition): void {
    this.onCreate(definition);
    // A definition without a dataset fails here, but only if there is a custom function: otherwise
    // the arguments are not evaluated.
    this.customFunction?.onZorbelLoadComplete(requireExists(definition.dataset), definition.functions);
  }
  onWillEvaluate(definition: CalculationDefinition): void {
    const { customFunction } = this;
    if (!customFunction) return;
    // Kept because giveWayToOthers may replace the name when a saved calculation has it. The
    // function enters the catalogue under its final name before the call is renamed, so the new
    // name already has a function behind it.
    const name = customFunction.uniqueFunctionName;
    customFunction.giveWayToOthers();
    customFunction.addToLibrary();
    if (customFunction.uniqueFunctionName !== name) {
      definition.renameCalledFunction(name, customFunction.uniqueFunctionName);
    }
  }

  /** Makes a function of the source, which itself stays as it is. */
  customize(source: CalculationDefinition): CustomCalculationFunction {
    return action(() => {
      if (!isCalculationDefinitionCloneable(source)) {
        throw new Error('Cannot customize calculation definition because it is not cloneable and needs to be');
      }
      // The function needs a copy: customizeDefinition clears the source afterwards, and a shared
      // object would lose its content with it.
      const content = source.clone({ isCustom: true, dataset: source.dataset });
      content.clearExtensions();
      // An existing object is reused, but from gives it a new name and takes its former entry out
      // of the catalogue.
      this.customFunction ??= new CustomCalculationFunction();
      this.customFunction.from(content);
      return this.customFunction;
    })();
  }

  clone(toDefinition: CalculationDefinition, toDataset?: Dataset): Customizable {
    const copy = new Customizable();
    // The copy keeps the name and is not put into the catalogue here; onWillEvaluate does that
    // before the copy's definition runs.
    copy.customFunction = this.customFunction?.clone(
      toDataset ? { type: 'share', withDataset: toDataset } : { type: 'copy' },
    );
    copy.onCreate(toDefinition);
    return copy;
  }

  async completeEffects(): Promise<void> {
    await this.customFunction?.completeEffects();
  }
  dispose(): void {
    this.model?.unregister(this.dropUnusedFunction);
    this.customFunction?.dispose();
  }

  /**
   * A field with an arrow function, so that register and unregister get the same object and "this"
   * stays bound. An incomplete graph may lack the call just for the moment, so it is no reason to
   * drop the function.
   */
  private readonly dropUnusedFunction = (): void => {
    const { customFunction, model } = this;
    if (!customFunction || !model || model.graph.isIncomplete) return;
    const isUsed = model.graph.functionNodes.some(({ state }) => state.func.name === customFunction.uniqueFunctionName);
    if (isUsed) return;
    // Cleared before the disposal, so that nobody finds a disposed function here. The next
    // customizeDefinition then makes a new one.
    this.customFunction = undefined;
    customFunction.dispose();
  };
}

registerPlugin<Customizable>(kTypeId, {
  read: Customizable.read,
  write: (customizable, serialize) => customizable.write(serialize),
});

const isCustomizable = (object: unknown): object is Customizable =>
  typeof (object as Partial<Customizable> | null | undefined)?.customize === 'function';

export const customizableExtn = (definition: unknown): { customizable: Customizable | undefined } => ({
  customizable: firstExtensionHavingInterface(definition, isCustomizable),
});

/** Turns the definition into a call of a function of its own. One that it calls already is kept, with the outputs' names. */
export function customizeDefinition(definition: CalculationDefinition): CustomCalculationFunction {
  const { customizable } = customizableExtn(definition);
  if (!customizable) throw new Error('Calculation definition does not support customization');
  // Read before customize sets the same field; afterwards a new function could not be told from a
  // known one when retainSignalNames is decided.
  const known = customizable.customFunction;
  const customFunction = known ?? customizable.customize(definition);
  // The content of a known function may have changed since, and its entry is then made anew from
  // the current text. One just made by customize is in the catalogue already.
  customFunction.addToLibrary();
  updateConsumerDefinitionToCallCustomFunction(
    definition,
    customFunction.uniqueFunctionName,
    customFunction.definition,
    { retainSignalNames: known !== undefined },
  );
  return customFunction;
}

const kUnsupported = 'Customizable extension can only be used with calculation definitions';

export const extendWithCustomizable = (): Extender => (event, definition: CalculationDefinition) => {
  if (event === 'model first created') {
    if (!isCalculationDefinition(definition)) throw new Error(kUnsupported);
    addCustomizable(definition);
  }
  if (event !== 'model upgraded') return;
  if (!isEditableCalculationGraphDefinition(definition)) throw new Error(kUnsupported);
  // The content of a custom function gets no such extension, and a definition that has one keeps
  // it.
  if (definition.isCustom || customizableExtn(definition).customizable) return;
  const customizable = addCustomizable(definition);
  // A function stored on the definition itself moves to the extension. Without one, several
  // function nodes, say a Scale and a LowPass, become one custom function, while a single node
  // stays as it is.
  const { customFunctionDEPRECATED: stored } = definition;
  if (stored instanceof CustomCalculationFunction) {
    customizable.customFunction = stored;
    customizable.onZorbelLoadComplete(definition);
  } else if (definition.graph.functionNodes.length > 1) {
    // From before there were such functions.
    customizeDefinition(definition);
  }
};

function addCustomizable(definition: CalculationDefinition): Customizable {
  const customizable = new Customizable();
  definition.addExtension(kExtensionId, customizable);
  customizable.onCreate(definition);
  return customizable;
}

/** The definition that signal calculations use. */
export class CustomizableCalculationDefinition extends useExtensions([extendWithCustomizable()])(
  CalculationDefinition,
) {
  static override read(parsed: unknown, deserialize: Deserialize): CustomizableCalculationDefinition {
    const definition = new CustomizableCalculationDefinition();
    CalculationDefinition.read(parsed, deserialize, definition);
    const { customFunctionDEPRECATED: stored } = definition;
    // The upgrade takes the stored function over only if it is an instance, so the raw record must
    // be replaced here.
    if (stored) definition.customFunctionDEPRECATED = CustomCalculationFunction.read(stored, deserialize);
    return definition;
  }
}
