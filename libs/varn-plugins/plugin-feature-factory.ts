/** Which class a feature of a plug-in gets: services register one for each type that they know. */
import { type LoadedFeature, type PluginFeature, VarnPluginFeature } from './plugin';
import type { PluginDescriptor } from './plugins-util';

type Instantiator = (plugin: PluginDescriptor, feature: PluginFeature) => LoadedFeature;

const instantiators = new Map<string, Instantiator>();

/** In place of the one there was for the type. */
export function addPluginInstantiator<Offered extends PluginFeature>(
  type: string,
  instantiate: (plugin: PluginDescriptor, feature: Offered) => LoadedFeature,
): void {
  instantiators.set(type, instantiate as Instantiator);
}

/** Of several types the first that is known decides. */
export function instantiatePluginFeature(plugin: PluginDescriptor, feature: PluginFeature): LoadedFeature {
  const type = [feature.type].flat().find(one => instantiators.has(one));
  return (type && instantiators.get(type)?.(plugin, feature)) || new VarnPluginFeature(plugin, feature);
}
