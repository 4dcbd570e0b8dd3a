/**
 * Makes features of what a plug-in exports. Nothing here fails because of a plug-in: each problem is answered as a record,
 * also by the plug-in's own functions whenever the program calls them later.
 */
import { deviceClassDisabled } from 'libs/varn-devices/fake-device-preferences';
import { type DeviceUI, VarnDeviceUIFeature } from 'libs/varn-devices-ui/device-ui-plugins';
import { runOfferedPlugin } from './offered-plugins';
import { type DeviceClass, type LoadedFeature, type PluginFeature, VarnDeviceFeature, type VarnPlugin } from './plugin';
import { findPublicPluginLib, kPublicPluginLibs } from './plugin-api-access';
import { callPlugin } from './plugin-calls';
import { addPluginInstantiator, instantiatePluginFeature } from './plugin-feature-factory';
import { isPluginError, makePluginError, type PluginFailure, pluginFailure, stackOf, textOf } from './plugins-error';
import type { PluginDescriptor } from './plugins-util';

type Exports = Record<string, unknown>;
type EntryPoints = Partial<Record<string, (...args: unknown[]) => unknown>>;
type ModuleResult = { readonly type: 'plugin loaded'; readonly plugin: Exports } | PluginFailure;
export type PluginResult = { readonly type: 'plugin loaded'; readonly plugin: VarnPlugin } | PluginFailure;
type FeatureResult = { readonly type: 'feature loaded'; readonly feature: LoadedFeature } | PluginFailure;
type FeatureBuilder = (descriptor: PluginDescriptor, feature: PluginFeature) => LoadedFeature;

/**
 * Counts all runs, the first included.
 */
const kMaxTries = 5;

export function loadPluginClass(
  descriptor: PluginDescriptor,
  moduleLoader = defaultModuleloader,
  buildFeature: FeatureBuilder = instantiatePluginFeature,
): PluginResult {
  // A failed load is handed on unchanged; otherwise the raw exports go to readPlugin, which turns
  // them into features.
  const module = moduleLoader(descriptor);
  return module.type === 'error' ? module : readPlugin(descriptor, module.plugin, buildFeature);
}

/** The plug-in must have been offered to the window. */
export function defaultModuleloader(descriptor: PluginDescriptor): ModuleResult {
  let failure: unknown;
  // Each attempt runs the plug-in's scripts from the beginning, without a pause, so their
  // top-level code can take effect up to five times. Only the error of the last attempt is
  // reported.
  for (let attempt = 0; attempt < kMaxTries; attempt++) {
    try {
      return { type: 'plugin loaded', plugin: runOfferedPlugin(descriptor, findPublicPluginLib) as Exports };
    } catch (error) {
      failure = error;
    }
  }
  return pluginFailure(descriptor, 'unknown', textOf(failure), stackOf(failure));
}

export function readPlugin(
  descriptor: PluginDescriptor,
  exported: Exports,
  buildFeature: FeatureBuilder = instantiatePluginFeature,
): PluginResult {
  // A copy: compilers write exports that cannot be replaced.
  const entryPoints = { ...exported } as EntryPoints;
  // Has to come before any entry point is called: from here on one that throws answers a
  // PluginError, which readFeatures and readDevicePlugin look for in the results.
  wrapObjectWithErrorHandling(entryPoints, descriptor);
  const { features } = entryPoints;
  // An export named features takes precedence: the device entry points are then not even looked
  // at. If it is something other than a function, offered stays undefined and is refused as an
  // invalid entry.
  if (features) {
    const offered = typeof features === 'function' ? features(kPublicPluginLibs) : undefined;
    return readFeatures(descriptor, offered, buildFeature);
  }
  if (!entryPoints.getDeviceClasses && !entryPoints.getDeviceUIClasses) {
    return pluginFailure(
      descriptor,
      'missing entry point',
      'Plugin does not contain a required export: getDeviceClasses(), getDeviceUIClasses() or features()',
    );
  }
  return readDevicePlugin(descriptor, entryPoints);
}

function readFeatures(descriptor: PluginDescriptor, offered: unknown, buildFeature: FeatureBuilder): PluginResult {
  // Also the way out for a features() that threw: its guard answered a PluginError, which is no
  // array, and the stack kept in it goes into the failure.
  if (!Array.isArray(offered)) {
    return pluginFailure(
      descriptor,
      'invalid features entry',
      'Plugin features() export has errors. It needs to return an array containing one or more valid features.',
      isPluginError(offered) ? offered.stackDetails : undefined,
    );
  }
  if (offered.length === 0) {
    return pluginFailure(
      descriptor,
      'no features found',
      'Plugin features() export returned an empty array when it needs to return an array containing one or more features.',
    );
  }
  const features: LoadedFeature[] = [];
  for (const feature of offered) {
    const result = loadFeatureOrReturnError(descriptor, feature, buildFeature);
    // The first bad feature rejects the whole plug-in; those built before it are dropped.
    if (result.type === 'error') return result;
    features.push(result.feature);
  }
  return { type: 'plugin loaded', plugin: { descriptor, features } };
}

export function loadFeatureOrReturnError(
  descriptor: PluginDescriptor,
  feature: PluginFeature,
  buildFeature: FeatureBuilder,
): FeatureResult {
  try {
    // Changes the feature itself, before the builder sees it, so whatever the builder keeps
    // already has guarded functions. A frozen feature with functions makes this throw, hence its
    // place inside the try.
    wrapObjectWithErrorHandling(feature, descriptor);
    return { type: 'feature loaded', feature: buildFeature(descriptor, feature) };
  } catch (error) {
    return pluginFailure(descriptor, 'invalid or incomplete feature', textOf(error));
  }
}

function readDevicePlugin(descriptor: PluginDescriptor, entryPoints: EntryPoints): PluginResult {
  try {
    // An entry point that is absent or answers nothing counts as an empty list, so a plug-in may
    // offer devices only or panels only.
    const offered = [entryPoints.getDeviceClasses?.() ?? [], entryPoints.getDeviceUIClasses?.() ?? []];
    const failure = offered.find(isPluginError);
    if (failure) return { type: 'error', error: failure };
    // The cast checks nothing. If classes has no filter method, the next step throws and the catch
    // below makes a failure of it.
    const [classes, panels] = offered as [DeviceClass[], DeviceUI[]];
    // Classes without getDeviceClassName are kept here on purpose of the next check, which refuses
    // the plug-in for them. The names are asked before the classes are guarded, so one that throws
    // ends in the catch and fails the plug-in.
    const enabled = classes.filter(one => !one.getDeviceClassName || !deviceClassDisabled(one.getDeviceClassName()));
    if (enabled.some(one => !one.getDeviceClassName)) {
      return pluginFailure(
        descriptor,
        'incomplete device implementation',
        'Plugin device implementation is incomplete. Missing getDeviceClassName() member.',
      );
    }
    // A panel is asked about every device: one that throws would take the panels of all others with it.
    for (const one of [...enabled, ...panels]) wrapObjectWithErrorHandling(one, descriptor);
    const features: LoadedFeature[] = [
      ...enabled.map(one => new VarnDeviceFeature(descriptor, one, ['Device Class'])),
      ...panels.map(panel => new VarnDeviceUIFeature(descriptor, panel)),
    ];
    // The factory needs this entry only once there are panels, as the features above are
    // constructed directly.
    if (panels.length > 0) addDeviceUIInstantiator();
    return { type: 'plugin loaded', plugin: { descriptor, features } };
  } catch (error) {
    return pluginFailure(descriptor, 'invalid or incomplete feature', textOf(error), stackOf(error));
  }
}

export const addDeviceUIInstantiator = (): void =>
  addPluginInstantiator<DeviceUI>('Device UI', (plugin, feature) => new VarnDeviceUIFeature(plugin, feature));

/** From now on the object's functions answer a `PluginError` where they would throw. Names with "__" are left alone. */
export function wrapObjectWithErrorHandling(object: object, descriptor: PluginDescriptor): void {
  // The functions are collected before the first is replaced, so the walk never meets a guard made
  // in this call. For a class these are its static functions, not the methods of its instances.
  for (const [name, work] of functionsOf(object)) {
    const guard = function (this: unknown, ...args: unknown[]): unknown {
      try {
        // Runs on the wrapped object, whatever "this" the caller used, so a function still works
        // when it is passed around on its own.
        return callPlugin(descriptor, () => work.apply(object, args));
      } catch (error) {
        const stack = stackOf(error);
        console.error(
          `Error encountered while processing function: ${name} in plugin ${descriptor.name}: ${textOf(error)} ${stack}`,
        );
        return makePluginError(descriptor, 'error calling function', textOf(error), stack);
      }
    };
    // Defines the guard on the object itself. An inherited function is thereby covered for this
    // object alone, while the prototype that others may share stays as it was.
    Object.defineProperty(object, name, { value: guard, configurable: true, enumerable: true, writable: true });
  }
}

type AnyFunction = (...args: unknown[]) => unknown;

/** Its own and those that it inherits, but for what all objects have. */
function functionsOf(object: object): Map<string, AnyFunction> {
  const found = new Map<string, AnyFunction>();
  const isCommon = (level: object) => level === Object.prototype || level === Function.prototype;
  // Goes from the object up through its prototypes. The first function found under a name wins, so
  // an override is taken and not the one that it replaces.
  for (let level: object | null = object; level && !isCommon(level); level = Object.getPrototypeOf(level)) {
    // Reads descriptors, not values: methods of classes are found although they are not
    // enumerable, and getters are not run. A getter has no value in its descriptor and is skipped
    // below.
    for (const [name, { value }] of Object.entries(Object.getOwnPropertyDescriptors(level))) {
      if (typeof value !== 'function' || found.has(name) || name === 'constructor' || name.includes('__')) continue;
      found.set(name, value as AnyFunction);
    }
  }
  return found;
}
