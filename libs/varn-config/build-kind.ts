/** Whether this run is an installed copy of the program or a developer's checkout. */
import { getHost } from 'shell/host/current-host';

export const PRODUCT_NAME = 'Varnel Tarvix';

let production: boolean | undefined;

/** The path of the main process's executable. */
export const getExecutablePath = (): string => getHost().facts.executable;

/** Decided by the executable's name on the first call and kept for the rest of the run. */
export function isProductionBuild(): boolean {
  production ??= (getExecutablePath().split(/[\\/]/).pop() ?? '').startsWith(PRODUCT_NAME);
  return production;
}

/** Replaces the answer of `isProductionBuild`; the returned function restores the one before. */
export function overrideIsProductionBuild(isProduction: boolean): () => void {
  const before = production;
  production = isProduction;
  return () => {
    production = before;
  };
}
