/** What calculation plug-ins are given to work with, also used for every call of a function that is not the engine's. */

import type { FunctionInput } from 'libs/signal-calculation-functions/calculation-function-types';
import { exposeMetadataToJs, isObject, type NodeValue } from 'libs/signal-calculation-functions/function-results';

/** Only arguments that are missing at the end get their defaults. */
function populateParamsWithDefaults(args: readonly unknown[], inputs: readonly FunctionInput[]): unknown[] {
  if (args.length > inputs.length) {
    throw new Error(
      'populateParamsWithDefaults() error: number of parameters exceeds the number of expected parameters.',
    );
  }
  const defaults = inputs.slice(args.length).map(input => {
    if (input.default === undefined) {
      throw new Error(
        `populateParamsWithDefaults() error: expected a default value to be provided for parameter: ${input.name} but it was undefined`,
      );
    }
    return input.default;
  });
  return [...args.map(atInput), ...defaults];
}

/** A copy, since the same value may go to several inputs. */
function atInput(arg: unknown, ownIndex: number): unknown {
  const connection = isObject(arg) ? (arg as NodeValue).___node___ : undefined;
  if (connection?.ownIndex === undefined) return arg;
  const copy: NodeValue = { ...(arg as NodeValue), ___node___: { ...connection, ownIndex } };
  exposeMetadataToJs(copy);
  return copy;
}

export const kFunctionApi = { populateParamsWithDefaults };
