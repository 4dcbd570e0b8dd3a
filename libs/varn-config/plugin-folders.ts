/** Where plug-ins lie: those that come with the program, and those of the user. */
import { pathRulesOf } from 'libs/file-utility/path';
import type { Facts, Path } from 'shell/host/host';
import { PRODUCT_NAME } from './build-kind';

/** Each plug-in is a folder in one of these. */
export const kPluginSubfolders = ['Calculations', 'Devices', 'Stimulator Waveforms'] as const;

export function pluginRoots(facts: Facts): [builtIn: Path, ofUser: Path] {
  const { join } = pathRulesOf(facts.system);
  return [join(facts.program, 'plugins'), join(facts.documents, PRODUCT_NAME, 'Plugins')];
}
