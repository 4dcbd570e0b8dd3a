/** The interfaces by which calculation symbols and variables of the engine are told apart. */
import { kCalcNumberVariableId, kCalcSymbolId, kCalcVariableId } from 'engine/protocol/interface-ids';
import type * as Sys from 'engine/protocol/types';
import type { InterfaceMarker } from './zorbel-interfaces';

export type CalcSymbolSys = Sys.CalcSymbolSys;
export const CalcSymbolSys: InterfaceMarker<CalcSymbolSys> = { iid: kCalcSymbolId };

export type CalcVariableSys = Sys.CalcVariableSys;
export const CalcVariableSys: InterfaceMarker<CalcVariableSys> = { iid: kCalcVariableId };

/** A variable whose value is a number. */
export type ICalcNumberVariable = Sys.CalcVariableSys;
export const ICalcNumberVariable: InterfaceMarker<ICalcNumberVariable> = { iid: kCalcNumberVariableId };
