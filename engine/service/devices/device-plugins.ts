import type { Service } from 'engine/service/service';
import { DevicePlugin, type PluginHome } from './device-plugin';

/** Until a search has ended nobody can record. */
const kPatience = 5000;

/** The device plug-ins that pages have asked for, one record for each. */
export class DevicePlugins {
  private readonly plugins = new Map<string, DevicePlugin>();

  constructor(
    private readonly service: Service,
    private readonly home: PluginHome,
  ) {}

  /** Runs the plug-in as the user trusts it. Resolves with what its author should know. */
  async run(file: string): Promise<readonly string[]> {
    const { pluginScript } = this.service;
    const scripts = this.service.trustedScripts(file);
    if (!scripts || !pluginScript) return ['The engine was not told that the user trusts it.'];
    const plugin = this.plugins.get(file) ?? new DevicePlugin(file, pluginScript, this.home);
    this.plugins.set(file, plugin);
    await plugin.run(scripts);
    for (const problem of plugin.problems) this.service.log(`${file}: ${problem}`);
    return plugin.problems;
  }

  /** Has all look for their devices. Some may take long: what these find later is plugged in then. */
  async search(): Promise<void> {
    const all = Promise.all([...this.plugins.values()].map(plugin => plugin.search()));
    await new Promise<void>(resolve => {
      const alarm = this.service.clock.after(kPatience, resolve);
      void all.finally(() => {
        alarm.cancel();
        resolve();
      });
    });
  }

  stop(): void {
    for (const plugin of this.plugins.values()) plugin.stop();
  }
}
