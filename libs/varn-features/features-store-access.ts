/** What the loaded plug-ins contribute to this window. No two features share a name together with a type. */
import { addToVarnStore } from 'libs/varn-api/varn-api';
import { action, observableRef } from 'mobx';

export type FeatureType = 'Channel Calculation Function' | 'Device Class' | 'Device UI' | 'Stimulator Waveform';

export interface Feature {
  descriptor: {
    name: string;
    types: readonly FeatureType[];
    /** Of the plug-in that the feature came with. */
    pluginDescriptor?: unknown;
  };
  dispose?(): void;
}

export class FeaturesStore {
  /** In the order in which they were added. Whoever looks for one can follow whether it comes. */
  @observableRef accessor features: readonly Feature[] = [];

  @action add(feature: Feature): void {
    const { name, types } = feature.descriptor;
    for (const type of types) {
      if (this.get(name, type)) {
        throw new Error(
          `Cannot add feature to features store. A feature with same name: ${name} and type: ${type} was already added`,
        );
      }
    }
    this.features = [...this.features, feature];
  }

  /** For one whose plug-in is loaded anew. */
  @action remove(feature: Feature): void {
    feature.dispose?.();
    this.features = this.features.filter(other => other !== feature);
  }

  get(name: string, type?: FeatureType | ''): Feature | undefined {
    return this.features.find(
      ({ descriptor }) => descriptor.name === name && (!type || descriptor.types.includes(type)),
    );
  }

  allOfType(type: FeatureType): Feature[] {
    return this.features.filter(({ descriptor }) => descriptor.types.includes(type));
  }

  @action clear(): void {
    for (const feature of this.features) feature.dispose?.();
    this.features = [];
  }
}

let store: FeaturesStore | undefined;

export function getFeaturesStore(): FeaturesStore {
  if (!store) {
    store = new FeaturesStore();
    if (globalThis.window) addToVarnStore({ name: 'plugins', api: store });
  }
  return store;
}
