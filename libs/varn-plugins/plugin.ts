import type { Feature, FeatureType } from 'libs/varn-features/features-store-access';
import type { PluginDescriptor } from './plugins-util';

/** One plug-in that is loaded, with all that it offers. */
export interface VarnPlugin {
  readonly descriptor: PluginDescriptor;
  readonly features: readonly LoadedFeature[];
}

export type LoadedFeature = Feature & { readonly name: string; readonly displayName: string };

/** What every object that a plug-in offers must say of itself. */
export interface PluginFeature {
  readonly name: string;
  readonly type: FeatureType | readonly FeatureType[];
  readonly displayName?: string;
  readonly description?: string;
}

/** One object that a plug-in offers. Fails, with a message for the author of the plug-in, for one without a name. */
export class VarnPluginFeature<Offered extends PluginFeature = PluginFeature> implements LoadedFeature {
  readonly descriptor: Feature['descriptor'];

  constructor(
    pluginDescriptor: PluginDescriptor,
    readonly feature: Offered,
  ) {
    const { name, type } = feature;
    if (!name) {
      throw new Error(
        "Function plugin is missing required 'name' member. Add 'this.name = [your plugin name];' to plugin constructor.",
      );
    }
    // Lists that show them would not be drawn at all.
    for (const member of ['name', 'displayName', 'description'] as const) {
      if (typeof (feature[member] ?? '') !== 'string') {
        throw new Error(`Function plugin has a '${member}' member that is not a text.`);
      }
    }
    this.descriptor = { name, types: [type].flat(), pluginDescriptor };
  }

  get name(): string {
    return this.descriptor.name;
  }
  get displayName(): string {
    return this.feature.displayName ?? this.name;
  }
  dispose(): void {}
}

export interface DeviceClass {
  getDeviceClassName(): string;
}

/** A class of devices. The engine runs it, from the same file; the window knows only its name. */
export class VarnDeviceFeature implements LoadedFeature {
  readonly descriptor: Feature['descriptor'];

  constructor(
    pluginDescriptor: PluginDescriptor,
    readonly instance: DeviceClass,
    types: readonly FeatureType[],
  ) {
    this.descriptor = { name: instance.getDeviceClassName(), types, pluginDescriptor };
  }

  get name(): string {
    return this.descriptor.name;
  }
  get displayName(): string {
    return this.name;
  }
  dispose(): void {}
}
