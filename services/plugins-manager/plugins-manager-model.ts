import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { Persistable, persistableClass } from 'libs/persistence/index';
import { refreshCalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions-access';
import { isProductionBuild } from 'libs/varn-config';
import { deviceClassDisabled } from 'libs/varn-devices/fake-device-preferences';
import { VarnDeviceFeature, type VarnPlugin } from 'libs/varn-plugins/plugin';
import type { OnPluginSignWarning } from 'libs/varn-plugins/plugin-integrity';
import type { PluginError } from 'libs/varn-plugins/plugins-error';
import { getPluginPreference } from 'libs/varn-plugins/plugins-preferences';
import type { ProjectEvent } from 'libs/varn-project/project-events';
import type { ProjectModel } from 'libs/varn-project/project-model';
import { addOpenDeviceJSFile, addWorkerCalculationJSFileAsync } from 'libs/zorbel';
import { action, observableRef } from 'mobx';
import { PluginsPopupModel } from './plugins-popup-model';
import { getRegisteredPlugins, type RegistrationResult, registerAllPluginClasses } from './register-plugins';

/** A plug-in that the user has not authorised is listed as an error, from where it can be: never silently. */
const refuse: OnPluginSignWarning = (_descriptor, _message, reply) => reply('stop');

let earlyPass: Promise<RegistrationResult> | undefined;

/** While the first project is still being read: it will find the plug-ins there. */
export function loadPluginsEarly(): void {
  if (!getPluginPreference('loadplugins')) return;
  earlyPass = registerAllPluginClasses(refuse);
  earlyPass.catch(() => {}); // the project that takes it hears of it
}

function register(onPluginSignWarning: OnPluginSignWarning): Promise<RegistrationResult> {
  const pass = earlyPass ?? registerAllPluginClasses(onPluginSignWarning);
  earlyPass = undefined;
  return pass;
}

const kErrorPlugins = 'pluginswitherrors';

/** The plug-ins of the user, as a project loads and lists them. */
@persistableClass('PluginsManagerModel')
export class PluginsManagerModel extends Persistable implements ProjectModel {
  /** At most one of each name. */
  @observableRef accessor plugins: readonly VarnPlugin[] = getRegisteredPlugins();
  /** Of the last pass. */
  @observableRef accessor pluginsWithErrors: readonly PluginError[] = [];
  readonly pluginsPopup = new PluginsPopupModel(this);
  workersInitializedFromPlugins = false;

  onEventAsync({ type }: ProjectEvent): Promise<void> | undefined {
    return type === 'ProjectWillInitialize' ? this.loadPlugins() : undefined;
  }
  onEvent({ type }: ProjectEvent): void {
    if (type === 'ProjectDidFullyLoad') refreshCalculationFunctions();
  }

  async loadPlugins(registerAll = register): Promise<void> {
    if (!getPluginPreference('loadplugins')) return;
    try {
      const { loaded, pluginsWithErrors } = await registerAll(refuse);
      await this.updateWorkers(loaded);
      this.update(loaded, pluginsWithErrors);
    } catch (error) {
      console.warn(`The plug-ins could not be loaded: ${error}`);
    }
  }
  refresh(): void {
    void this.loadPlugins();
  }

  /** The engine runs classes of devices itself, and knows the calculations of plug-ins. */
  async updateWorkers(plugins: readonly VarnPlugin[]): Promise<void> {
    if (this.workersInitializedFromPlugins && !isProductionBuild()) {
      console.trace('updateWorkers called for a second time. Are you sure this is intentional?');
    }
    for (const { descriptor, features } of plugins) {
      if (features.some(feature => feature.descriptor.types.includes('Channel Calculation Function'))) {
        await addWorkerCalculationJSFileAsync(descriptor.absolutePath);
      }
      const classes = features.filter(feature => feature instanceof VarnDeviceFeature);
      if (classes.some(({ name }) => !deviceClassDisabled(name))) addOpenDeviceJSFile(descriptor.absolutePath);
    }
    this.workersInitializedFromPlugins = true;
  }

  @action update(
    loaded: readonly VarnPlugin[],
    errors: readonly PluginError[],
    refreshFunctions: () => unknown = refreshCalculationFunctions,
  ): void {
    // One that had failed and is now again as it was loaded is in neither list.
    const all = [...this.plugins, ...getRegisteredPlugins(), ...loaded];
    const byName = new Map(all.map(plugin => [plugin.descriptor.name, plugin]));
    this.plugins = [...byName.values()];
    this.updatePluginsWithErrors(errors);
    refreshFunctions();
  }

  @action updatePluginsWithErrors(errors: readonly PluginError[]): void {
    const names = [...new Set(errors.map(({ descriptor }) => descriptor.name))];
    this.plugins = this.plugins.filter(({ descriptor }) => !names.includes(descriptor.name));
    this.pluginsWithErrors = errors;
    const { errorPluginsFromLastTime } = this;
    if (names.join() !== errorPluginsFromLastTime.join()) {
      getUserPreferencesStore().setUserPreference(kErrorPlugins, names);
    }
    if (names.some(name => !errorPluginsFromLastTime.includes(name))) this.pluginsPopup.show(true);
  }

  /** Also of the last run: the list opens by itself only for plug-ins that the user has not seen in it. */
  get errorPluginsFromLastTime(): readonly string[] {
    return (getUserPreferencesStore().getUserPreference(kErrorPlugins) ?? []) as string[];
  }

  dispose(): void {}
}
