/**
 * Brings the plug-ins that lie in the plug-in folders into this window. They are prepared beside each other and take their
 * places in the order of the folders. One that fails, in whatever way, is answered as an error, and the others go on.
 */
import { getPath } from 'libs/file-utility/path';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import { loadPluginClass } from 'libs/varn-plugins/load-plugin';
import { offerPlugin, pluginEndsInTime } from 'libs/varn-plugins/offered-plugins';
import type { VarnPlugin } from 'libs/varn-plugins/plugin';
import {
  digestOfPlugin,
  establishTrustForPlugin,
  type OnPluginSignWarning,
  PluginIntegrity,
  rememberedTrial,
  rememberTrial,
  type TrustResult,
} from 'libs/varn-plugins/plugin-integrity';
import {
  getAllPluginFiles,
  getPluginEntryPointsInSubfolder,
  getPluginPaths,
  isBuiltIn,
} from 'libs/varn-plugins/plugin-storage';
import { makePluginError, type PluginError, stackOf } from 'libs/varn-plugins/plugins-error';
import { PluginsIO } from 'libs/varn-plugins/plugins-io';
import { getPluginPreference } from 'libs/varn-plugins/plugins-preferences';
import { makePluginDescriptor, type PluginDescriptor } from 'libs/varn-plugins/plugins-util';
import type { Path } from 'shell/host/host';
import { compileTypescript } from './compile-typescript';

export interface RegistrationResult {
  /** In the order of their files, without those that were there already. */
  readonly loaded: readonly VarnPlugin[];
  readonly pluginsWithErrors: readonly PluginError[];
}

type TrustCheck = (descriptor: PluginDescriptor) => Promise<TrustResult>;

/** What this window has, by entry file, each with the digest of the files that it was loaded from. */
const registered = new Map<Path, { digest: string; plugin: VarnPlugin }>();

export const getRegisteredPlugins = (): VarnPlugin[] => [...registered.values()].map(({ plugin }) => plugin);

let lastPass: Promise<unknown> = Promise.resolve();

/** One pass at a time: the next finds what the one before it has loaded. */
export function registerAllPluginClasses(onPluginSignWarning?: OnPluginSignWarning): Promise<RegistrationResult> {
  const pass = lastPass.then(async () => {
    const io = await PluginsIO.readAll();
    const includeTestPlugins = getPluginPreference('loadtestdevices');
    const findEntryPoints = (folder: Path) => getPluginEntryPointsInSubfolder(folder, io.pluginFiles);
    const files = getAllPluginFiles(findEntryPoints, getPluginPaths(), includeTestPlugins);
    const checkTrust = (descriptor: PluginDescriptor) =>
      establishTrustForPlugin(descriptor, onPluginSignWarning, new PluginIntegrity(io));
    return registerPluginClasses(files, io, checkTrust);
  });
  lastPass = pass.catch(() => {});
  return pass;
}

export async function registerPluginClasses(
  entryFiles: readonly Path[],
  io: PluginsIO,
  checkTrust: TrustCheck,
  isInCache = isPluginInCache,
  loader = loadPluginClass,
  registrar = registerPlugin,
): Promise<RegistrationResult> {
  const loaded: VarnPlugin[] = [];
  const pluginsWithErrors: PluginError[] = [];
  const isHidden = (file: Path) => getPath().basename(file).startsWith('.');
  const preparing = entryFiles.filter(file => !isHidden(file)).map(file => prepare(file, io, checkTrust, isInCache));
  for (const preparation of preparing) {
    const { entryFile, digest, toLoad, errors } = await preparation;
    pluginsWithErrors.push(...errors);
    if (!toLoad) continue;
    const result = loader(toLoad);
    if (result.type === 'error') {
      pluginsWithErrors.push(result.error);
      continue;
    }
    const { plugin } = result;
    loaded.push(plugin);
    makeRoomFor(entryFile);
    registered.set(entryFile, { digest, plugin });
    try {
      registrar(plugin);
    } catch (error) {
      console.error(`Error registering plugin class for ${entryFile}\n${error}`);
    }
  }
  return { loaded, pluginsWithErrors };
}

interface Preparation {
  entryFile: Path;
  digest: string;
  /** Nothing when there is nothing to load. */
  toLoad?: PluginDescriptor;
  errors: readonly PluginError[];
}

async function prepare(
  entryFile: Path,
  io: PluginsIO,
  checkTrust: TrustCheck,
  isInCache: typeof isPluginInCache,
): Promise<Preparation> {
  const descriptor = makePluginDescriptor(entryFile);
  let digest = '';
  const failed = (...errors: PluginError[]): Preparation => ({ entryFile, digest, errors });
  try {
    digest = digestOfPlugin(descriptor, io);
    if (isInCache(entryFile, digest)) return failed();
    const trust = await checkTrust(descriptor);
    if (trust.type === 'error') return failed(trust.error);
    if (getPath().extname(entryFile) !== '.ts') {
      const problem = await offer(descriptor, io);
      return problem ? failed(problem) : { entryFile, digest, toLoad: descriptor, errors: [] };
    }
    const { errors, entryPoint } = await compileTypescript(descriptor, {}, io);
    if (errors.length > 0 || !entryPoint) return failed(...errors);
    const compiled = makePluginDescriptor(entryPoint);
    const problem = await offer(compiled, new PluginsIO());
    return problem ? failed(problem) : { entryFile, digest, toLoad: compiled, errors: [] };
  } catch (error) {
    return failed(makePluginError(descriptor, 'unknown', String(error), stackOf(error)));
  }
}

/** A plug-in of the user is first tried where an endless loop does no harm; how that went is remembered. */
async function offer(descriptor: PluginDescriptor, io: PluginsIO): Promise<PluginError | undefined> {
  await offerPlugin(descriptor, io);
  if (isBuiltIn(descriptor)) return undefined;
  let trial = rememberedTrial(descriptor, io);
  if (!trial) {
    trial = { ends: await pluginEndsInTime(descriptor) };
    rememberTrial(descriptor, io, trial.ends);
  }
  if (trial.ends) return undefined;
  const message =
    'The plug-in does not come to an end while it is loaded, so it was stopped. It is tried again when it has changed.';
  return makePluginError(descriptor, 'unknown', message);
}

/** True for a plug-in that this window has, as its files are now. */
export const isPluginInCache = (entryFile: Path, digest: string): boolean =>
  registered.get(entryFile)?.digest === digest;

/** The plug-in has changed: what it offered before goes. */
function makeRoomFor(entryFile: Path): void {
  const features = registered.get(entryFile)?.plugin.features ?? [];
  for (const feature of features) getFeaturesStore().remove(feature);
}

/** Classes of devices are the engine's, which loads the file itself. */
export function registerPlugin({ features }: VarnPlugin): void {
  for (const feature of features) {
    if (feature.descriptor.types.includes('Device Class')) continue;
    try {
      getFeaturesStore().add(feature);
    } catch (error) {
      console.warn(error);
    }
  }
}
