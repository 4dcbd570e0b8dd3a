/** What plug-ins get of the program: as the argument of their `features`, and by name from `require` and `import`. */
import { kFunctionApi } from 'libs/signal-calculation-functions/function-api';
import * as zorbelSys from 'libs/zorbel';
import * as zorbelEnums from 'libs/zorbel-sys/zorbel-enums';

export const kPublicPluginLibs = {
  'zorbel-sys': zorbelSys,
  'zorbel-enums': zorbelEnums,
  Calculations: { Calculations: new zorbelSys.CalculationsSysImpl() },
  CalculationApi: kFunctionApi,
};

export const findPublicPluginLib = (name: string): unknown =>
  Object.hasOwn(kPublicPluginLibs, name) ? kPublicPluginLibs[name as keyof typeof kPublicPluginLibs] : undefined;
