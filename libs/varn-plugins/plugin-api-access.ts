/** What plug-ins get of the program: as the argument of their `features`, and by name from `require` and `import`. */
import * as timePoints from 'app/public/device-api/time-points';
import { kFunctionApi } from 'libs/signal-calculation-plugins/calculation-function-api';
import * as zorbelSys from 'libs/zorbel';
import * as zorbelEnums from 'libs/zorbel-sys/zorbel-enums';
import { isNodeModule, standInFor } from './node-modules';

export const kPublicPluginLibs = {
  'zorbel-sys': { ...zorbelSys, ...timePoints },
  'zorbel-enums': zorbelEnums,
  Calculations: { Calculations: new zorbelSys.CalculationsSysImpl() },
  CalculationApi: kFunctionApi,
};

export function findPublicPluginLib(name: string): unknown {
  if (Object.hasOwn(kPublicPluginLibs, name)) return kPublicPluginLibs[name as keyof typeof kPublicPluginLibs];
  return isNodeModule(name) ? standInFor(name) : undefined;
}
