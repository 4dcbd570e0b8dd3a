import type { Service } from 'engine/service/service';
import { DevicePlugin, type PluginHome } from './device-plugin';

/** The device plug-ins that pages have asked for, one record for each. */
export class DevicePlugins {
  private readonly plugins = new Map<string, DevicePlugin>();
  /** One after the other: of two that offer the same device, the first one has it. */
  private loading: Promise<unknown> = Promise.resolve();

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
    await this.inTurn(() => plugin.run(scripts));
    for (const problem of plugin.problems) this.service.log(`${file}: ${problem}`);
    return plugin.problems;
  }

  /** Those that have ended. Resolves when all that were asked for until now run, or cannot. */
  async startAgain(): Promise<void> {
    await this.inTurn(() => Promise.all([...this.plugins.values()].map(plugin => plugin.startAgain())));
  }

  stop(): void {
    for (const plugin of this.plugins.values()) plugin.stop();
  }

  private inTurn(work: () => Promise<unknown>): Promise<unknown> {
    this.loading = this.loading.then(work);
    return this.loading;
  }
}
