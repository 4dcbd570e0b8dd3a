/**
 * Brings the plug-ins that lie in the plug-in folders into this window. They are prepared beside each other and take their
 * places in the order of the folders. One that fails, in whatever way, is answered as an error, and the others go on.
 */
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import { loadPluginClass, type PluginResult } from 'libs/varn-plugins/load-plugin';
import { offerPlugin, pluginEndsInTime } from 'libs/varn-plugins/offered-plugins';
import type { VarnPlugin } from 'libs/varn-plugins/plugin';
import { callPlugin, takeHungPlugin } from 'libs/varn-plugins/plugin-calls';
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
import { makePluginError, type PluginError, pluginFailure, stackOf, textOf } from 'libs/varn-plugins/plugins-error';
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

interface Registered {
  /** Of the files that it was loaded from. */
  readonly digest: string;
  readonly plugin: VarnPlugin;
  /**
   * Not all that it offers has got its place, or other files of it were offered since, which could not be loaded: the next
   * pass tries again.
   */
  readonly isIncomplete: boolean;
}

/** What this window has, by entry file: plug-ins may share a name. */
const registered = new Map<Path, Registered>();

export const getRegisteredPlugins = (): Map<Path, VarnPlugin> =>
  new Map([...registered].map(([entryFile, { plugin }]) => [entryFile, plugin]));

let lastPass: Promise<unknown> = Promise.resolve();

/** One pass at a time: the next finds what the one before it has loaded. */
export function registerAllPluginClasses(onPluginSignWarning?: OnPluginSignWarning): Promise<RegistrationResult> {
  const pass = lastPass.then(async () => {
    const io = await PluginsIO.readAll();
    leaveOutHungPlugin(io);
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

/** That from which the former window did not come back. One that has changed since is tried anew. */
export function leaveOutHungPlugin(io: PluginsIO): void {
  const descriptor = takeHungPlugin();
  if (descriptor && rememberedTrial(descriptor, io)) rememberTrial(descriptor, io, false);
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
    // A compiled plug-in, too, is known by the file that its author wrote. What fails as it is loaded speaks of the compiled one.
    const descriptor = makePluginDescriptor(entryFile);
    const report = (error: PluginError, { relPath } = descriptor) =>
      pluginsWithErrors.push({ ...error, descriptor: { ...descriptor, relPath } });
    for (const error of errors) report(error);
    if (!toLoad) continue;
    const result = loadSafely(toLoad, loader);
    if (result.type === 'error') {
      report(result.error, toLoad);
      continue;
    }
    const { plugin } = result;
    loaded.push(plugin);
    makeRoomFor(entryFile);
    const refused = registrar(plugin);
    registered.set(entryFile, { digest, plugin, isIncomplete: refused.length > 0 });
    for (const error of refused) report(error);
  }
  return { loaded, pluginsWithErrors };
}

/** Whatever a plug-in does, the others are loaded. */
function loadSafely(descriptor: PluginDescriptor, loader: typeof loadPluginClass): PluginResult {
  try {
    return callPlugin(descriptor, () => loader(descriptor));
  } catch (error) {
    return pluginFailure(descriptor, 'unknown', textOf(error), stackOf(error));
  }
}

interface Preparation {
  entryFile: Path;
  digest: string;
  /** Nothing when there is nothing to load. */
  toLoad?: PluginDescriptor | undefined;
  errors: readonly PluginError[];
}

const kHangs =
  'The plug-in does not come to an end when it is loaded or called, so it was left out. It is tried again when it has changed.';

/** A plug-in of the user is first tried where an endless loop does no harm; how that went is remembered. */
async function comesToAnEnd(descriptor: PluginDescriptor, io: PluginsIO): Promise<boolean> {
  if (isBuiltIn(descriptor)) return true;
  const former = rememberedTrial(descriptor, io);
  if (former) return former.ends;
  const ends = await pluginEndsInTime(descriptor);
  rememberTrial(descriptor, io, ends);
  return ends;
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
  const offer = async (toLoad: PluginDescriptor, files: PluginsIO): Promise<Preparation> => {
    const known = registered.get(entryFile);
    if (known) registered.set(entryFile, { ...known, isIncomplete: true });
    await offerPlugin(toLoad, files);
    return (await comesToAnEnd(toLoad, files))
      ? { entryFile, digest, toLoad, errors: [] }
      : failed(makePluginError(toLoad, 'unknown', kHangs));
  };
  try {
    digest = digestOfPlugin(descriptor, io);
    if (isInCache(entryFile, digest)) return failed();
    const trust = await checkTrust(descriptor);
    if (trust.type === 'error') return failed(trust.error);
    if (getPath().extname(entryFile) !== '.ts') return await offer(descriptor, io);
    const { errors, entryPoint, compiled = io } = await compileTypescript(descriptor, {}, io);
    if (errors.length > 0 || !entryPoint) return failed(...errors);
    return await offer(makePluginDescriptor(entryPoint), compiled);
  } catch (error) {
    return failed(makePluginError(descriptor, 'unknown', textOf(error), stackOf(error)));
  }
}

/** True for a plug-in that this window has, as its files are now, with all that it offers. */
export function isPluginInCache(entryFile: Path, digest: string): boolean {
  const known = registered.get(entryFile);
  return known?.digest === digest && !known.isIncomplete;
}

/** The plug-in has changed: what it offered before goes. */
function makeRoomFor(entryFile: Path): void {
  const features = registered.get(entryFile)?.plugin.features ?? [];
  for (const feature of features) getFeaturesStore().remove(feature);
}

/**
 * Answers what could not get its place, since something else has its name: users would take one for the other. Classes of
 * devices are the engine's, which loads the file itself.
 */
export function registerPlugin({ descriptor, features }: VarnPlugin): PluginError[] {
  return features.flatMap(feature => {
    if (feature.descriptor.types.includes('Device Class')) return [];
    try {
      getFeaturesStore().add(feature);
      return [];
    } catch (error) {
      console.warn(error);
      const [type] = feature.descriptor.types;
      // What a plug-in offered stays when its files are gone.
      const message = localise(
        'plugins-manager.name-taken',
        'There is already a "${0}" (${1}), so this one is left out. Give it another name. If that is this plug-in under its former name, start the program again.',
        feature.name,
        type,
      );
      return makePluginError(descriptor, 'invalid or incomplete feature', message, textOf(error));
    }
  });
}
