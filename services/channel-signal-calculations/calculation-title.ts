import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';

/** As the list of calculations names it, for the history. */
export function getCalculationTitle(definition: CalculationDefinition | undefined): string {
  if (!definition) return '';
  const { displayName } = definition; // of a plain function the name that calculation texts use
  const func = definition.graph.functionNodes[0]?.state.func;
  return (func?.name === displayName && func.displayName) || displayName;
}
