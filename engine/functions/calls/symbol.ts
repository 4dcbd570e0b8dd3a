import { isSameIid, kCalcSymbolId } from 'engine/protocol/interface-ids';
import type { CalcSymbolSys, Iid } from 'engine/protocol/types';
import { type Call, toExpression } from './expression';
import { setVariable } from './set-variable';

/**
 * The result of a call: a description of what to compute, nothing more. Scripts copy it and hang members of their own on it,
 * so it is an ordinary object and all that matters are its own members.
 */
export interface CalculationSymbol extends CalcSymbolSys {
  term: Call;
  /** The first signal from which it is made; undefined when there is none. */
  signalName: string | undefined;
}

export function makeSymbol(
  term: Call,
  names: { defaultOutputName: string; signalName: string | undefined; outputType: number },
): CalculationSymbol {
  const symbol: CalculationSymbol = {
    isChannel: term.isSignal,
    ...names,
    term,
    setVariable: (name, value) => setVariable(toExpression(term), name, value),
    queryInterface: (iid: Iid) => (isSameIid(iid, kCalcSymbolId) ? symbol : undefined),
  };
  return symbol;
}
