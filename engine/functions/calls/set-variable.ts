import { describeFunction } from '../catalogue/catalogue';
import { checkRange, checkTogether } from './check-numbers';
import type { Expression } from './expression';

/**
 * Changes a variable wherever the expression uses it; what plays the expression follows from the next sample on. Answers
 * false, and changes nothing, when no such variable is there or a function cannot take the value.
 */
export function setVariable({ nodes }: Expression, name: string, value: number): boolean {
  const variables = nodes.filter(node => 'variable' in node && node.variable === name) as { value: number }[];
  if (variables.length === 0 || Number.isNaN(value)) return false;
  const former = variables.map(variable => variable.value);
  for (const variable of variables) variable.value = value;
  try {
    for (const node of nodes) {
      if (!('fn' in node)) continue;
      const args = node.args.map(place => nodes[place]);
      if (!args.some(arg => (variables as object[]).includes(arg))) continue;
      const descriptor = describeFunction(node.fn);
      args.forEach((arg, i) => {
        checkRange(descriptor.inputs[i], arg);
      });
      checkTogether(descriptor, args);
    }
    return true;
  } catch {
    variables.forEach((variable, i) => {
      variable.value = former[i];
    });
    return false;
  }
}
