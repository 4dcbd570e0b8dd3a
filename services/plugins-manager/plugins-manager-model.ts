import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { localise } from 'libs/localisation/localise';
import { Persistable, persistableClass } from 'libs/persistence/index';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import { refreshCalculationFunctions } from 'libs/signal-calculation-functions/calculation-functions-access';
import { isProductionBuild } from 'libs/varn-config';
import { deviceClassDisabled } from 'libs/varn-devices/fake-device-preferences';
import { VarnDeviceFeature, type VarnPlugin } from 'libs/varn-plugins/plugin';
import type { OnPluginSignWarning } from 'libs/varn-plugins/plugin-integrity';
import { makePluginError, type PluginError } from 'libs/varn-plugins/plugins-error';
import { getPluginPreference } from 'libs/varn-plugins/plugins-preferences';
import { makePluginDescriptor, type PluginDescriptor } from 'libs/varn-plugins/plugins-util';
import { getProject } from 'libs/varn-project/project-access';
import type { ProjectEvent } from 'libs/varn-project/project-events';
import type { ProjectModel } from 'libs/varn-project/project-model';
import { addOpenDeviceJSFile, addWorkerCalculationJSFileAsync } from 'libs/zorbel';
import { action, observable, observableRef } from 'mobx';
import { recordingsOf } from 'services/device-recording/recordings-of';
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
const kEngineErrorPlugins = 'pluginswithengineerrors';

const hasCalculations = ({ features }: Pick<VarnPlugin, 'features'>): boolean =>
  features.some(({ descriptor }) => descriptor.types.includes('Channel Calculation Function'));

/** What lacked a function that has come now. */
async function computeWhatHasFailed(): Promise<void> {
  const project = getProject();
  const recordings = project ? recordingsOf(project).openedRecordings : [];
  for (const { dataset } of recordings) await getSignalCalculations(dataset).tryFailedAgain();
}

/** The plug-ins of the user, as a project loads and lists them. */
@persistableClass('PluginsManagerModel')
export class PluginsManagerModel extends Persistable implements ProjectModel {
  /** At most one of each name. */
  @observableRef accessor plugins: readonly VarnPlugin[] = [...getRegisteredPlugins().values()];
  /** Of the last pass. */
  @observableRef private accessor errorsOfPass: readonly PluginError[] = [];
  /** What the engine has found wrong with device plug-ins, by entry file. This window may have them all the same. */
  private readonly errorsOfEngine = observable.map<string, readonly PluginError[]>({}, { deep: false });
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
      this.runDevicePlugins(loaded);
      if (loaded.some(hasCalculations)) await computeWhatHasFailed();
    } catch (error) {
      console.warn(`The plug-ins could not be loaded: ${error}`);
    }
  }
  refresh(): void {
    void this.loadPlugins();
  }

  /** The user has dealt with what is wrong. To compile the plug-in may take seconds. */
  @action tryAgain(descriptor: PluginDescriptor): void {
    const loading = makePluginError(descriptor, 'unknown', localise('plugins-manager.loading', 'Is being loaded'));
    const isSame = (error: PluginError) => error.descriptor.absolutePath === descriptor.absolutePath;
    this.errorsOfPass = this.errorsOfPass.map(error => (isSame(error) ? loading : error));
    this.refresh();
  }

  get pluginsWithErrors(): readonly PluginError[] {
    const files = new Set(this.errorsOfPass.map(({ descriptor }) => descriptor.absolutePath));
    const ofEngine = [...this.errorsOfEngine].flatMap(([file, errors]) => (files.has(file) ? [] : errors));
    return [...this.errorsOfPass, ...ofEngine];
  }

  /** The engine knows the calculations of plug-ins. */
  async updateWorkers(plugins: readonly VarnPlugin[]): Promise<void> {
    if (this.workersInitializedFromPlugins && !isProductionBuild()) {
      console.trace('updateWorkers called for a second time. Are you sure this is intentional?');
    }
    for (const { descriptor, features } of plugins) {
      if (hasCalculations({ features })) await addWorkerCalculationJSFileAsync(descriptor.absolutePath);
    }
    this.workersInitializedFromPlugins = true;
  }

  /**
   * The engine runs classes of devices itself: those of all plug-ins that there are, whatever the list shows. It leaves alone
   * what it runs already, and says again what is wrong. Where a change has failed in this window, the former version goes on.
   */
  private runDevicePlugins(loaded: readonly VarnPlugin[]): void {
    const faulty = new Set(this.errorsOfPass.map(({ descriptor }) => descriptor.absolutePath));
    for (const [entryFile, plugin] of getRegisteredPlugins()) {
      if (faulty.has(entryFile) && !loaded.includes(plugin)) continue;
      const { descriptor, features } = plugin;
      const classes = features.filter(feature => feature instanceof VarnDeviceFeature);
      if (classes.every(({ name }) => deviceClassDisabled(name))) continue;
      const listed = makePluginDescriptor(entryFile);
      addOpenDeviceJSFile(descriptor.absolutePath, problems => this.noteEngineErrors(listed, problems));
    }
  }

  @action update(
    loaded: readonly VarnPlugin[],
    errors: readonly PluginError[],
    refreshFunctions: () => unknown = refreshCalculationFunctions,
  ): void {
    // One that had failed and is now again as it was loaded is in neither list.
    const all = [...this.plugins, ...getRegisteredPlugins().values(), ...loaded];
    const byName = new Map(all.map(plugin => [plugin.descriptor.name, plugin]));
    this.plugins = [...byName.values()];
    this.updatePluginsWithErrors(errors);
    refreshFunctions();
  }

  @action updatePluginsWithErrors(errors: readonly PluginError[]): void {
    const names = [...new Set(errors.map(({ descriptor }) => descriptor.name))];
    this.plugins = this.plugins.filter(({ descriptor }) => !names.includes(descriptor.name));
    this.errorsOfPass = errors;
    const { errorPluginsFromLastTime } = this;
    if (names.join() !== errorPluginsFromLastTime.join()) {
      getUserPreferencesStore().setUserPreference(kErrorPlugins, names);
    }
    if (names.some(name => !errorPluginsFromLastTime.includes(name))) this.pluginsPopup.show(true);
  }

  @action private noteEngineErrors(descriptor: PluginDescriptor, problems: readonly string[]): void {
    const { absolutePath: file } = descriptor;
    const errors = problems.map(message => makePluginError(descriptor, 'incomplete device implementation', message));
    this.errorsOfEngine.set(file, errors);
    const known = (getUserPreferencesStore().getUserPreference(kEngineErrorPlugins) ?? []) as string[];
    const isFaulty = errors.length > 0;
    if (known.includes(file) === isFaulty) return;
    const others = known.filter(one => one !== file);
    getUserPreferencesStore().setUserPreference(kEngineErrorPlugins, isFaulty ? [...others, file] : others);
    if (isFaulty) this.pluginsPopup.show(true);
  }

  /** Also of the last run: the list opens by itself only for plug-ins that the user has not seen in it. */
  get errorPluginsFromLastTime(): readonly string[] {
    return (getUserPreferencesStore().getUserPreference(kErrorPlugins) ?? []) as string[];
  }

  dispose(): void {}
}
