/** The interfaces by which calculation symbols and variables of the engine are told apart. */
import type * as Sys from 'engine/protocol/types';
import type { InterfaceMarker } from './zorbel-interfaces';

export type CalcSymbolSys = Sys.CalcSymbolSys;
export const CalcSymbolSys: InterfaceMarker<CalcSymbolSys> = { iid: 'F77A5FCA-EA20-4A7A-93A4-F48FF39757E3' };

export type CalcVariableSys = Sys.CalcVariableSys;
export const CalcVariableSys: InterfaceMarker<CalcVariableSys> = { iid: '481D6E28-A55C-4af4-8876-F6314FBAEF56' };

/** A variable whose value is a number. */
export type ICalcNumberVariable = Sys.CalcVariableSys;
export const ICalcNumberVariable: InterfaceMarker<ICalcNumberVariable> = {
  iid: '6F873B57-E22F-47a2-93F1-97580F15BFF7',
};
