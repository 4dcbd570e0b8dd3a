/** The state of plug-ins inside a project or recording record: one member for each, under its class's `uuid`. */
import { all, type InterfaceToken, query, register } from 'libs/factory/index';
import type { JsonObject } from 'libs/serialiser/model-schema';
import type { Deserialize } from './load';
import type { Serialize } from './save';

export interface StatefulPlugin {
  write(serialize: Serialize): unknown;
}

/** Declared by plug-in classes whose state is stored. */
export const ISerializable = register<StatefulPlugin>('ISerializable');

/** What the class of every plug-in offers. */
export interface PluginStatics<Plugin> {
  readonly uuid: string;
  read(state: unknown, deserialize: Deserialize): Plugin;
}

export interface ReadPlugins<Plugin> {
  plugins: Plugin[];
  /** Stored state that no plug-in of this run could take; `writePlugins` writes it back. */
  unknownPlugins: JsonObject;
}

export function writePlugins(plugins: readonly object[], unknownPlugins: JsonObject, serialize: Serialize): JsonObject {
  const stored = plugins
    .filter(plugin => query(plugin, ISerializable))
    .map(plugin => {
      const { uuid } = plugin.constructor as unknown as PluginStatics<unknown>;
      return [uuid, (plugin as StatefulPlugin).write(serialize)];
    });
  return { ...Object.fromEntries(stored), ...unknownPlugins };
}

/** One instance of every class declared for the interface: from its stored state, or new. */
export function readPlugins<Plugin>(
  pluginInterface: InterfaceToken<Plugin, PluginStatics<Plugin>>,
  parsed: Readonly<JsonObject>,
  deserialize: Deserialize,
): ReadPlugins<Plugin> {
  const unknownPlugins = { ...parsed };
  const plugins = all(pluginInterface).map(clazz => {
    const { uuid } = clazz;
    const state = parsed[uuid];
    if (state) {
      try {
        const plugin = clazz.read(state, deserialize);
        delete unknownPlugins[uuid];
        return plugin;
      } catch (error) {
        // The state stays among the unknown ones: the next save must not replace it with the defaults.
        console.warn(`Data present for plugin ${uuid} could not be deserialized`, error);
      }
    } else {
      delete unknownPlugins[uuid];
    }
    return new clazz();
  });
  return { plugins, unknownPlugins };
}
