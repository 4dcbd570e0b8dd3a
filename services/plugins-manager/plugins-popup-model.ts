import type { GroupedListModel, ListItemGroup } from 'libs/components/list/components/list-models';
import type { PluginError } from 'libs/varn-plugins/plugins-error';
import type { PluginDescriptor } from 'libs/varn-plugins/plugins-util';
import {
  isPropertiesPanelsContainer,
  type PropertiesPanelsContainer,
} from 'libs/varn-properties/models/panels-container';
import type { PropertiesPanel } from 'libs/varn-properties/models/properties-plugins';
import { action, observable, observableRef } from 'mobx';
import type { PluginsManagerModel } from './plugins-manager-model';

/** One that something was wrong with; without an error that has been dealt with. */
export interface PluginRow {
  key: string;
  descriptor: PluginDescriptor;
  error: PluginError | undefined;
}

/** The list of plug-ins that opens from the status bar. */
export class PluginsPopupModel implements PropertiesPanel {
  readonly desiredWidth = 380;
  @observable accessor showing = false;
  /** In which the list and the errors that open from it are shown. */
  @observableRef accessor container: PropertiesPanelsContainer | undefined;
  readonly featuresList: PluginsListModel;
  /** By key, in the order in which they are listed. */
  private readonly rows = new Map<string, PluginDescriptor>();

  constructor(readonly manager: PluginsManagerModel) {
    this.featuresList = new PluginsListModel(manager);
  }

  @action onDidFirstShow(container: PropertiesPanelsContainer): void {
    if (!isPropertiesPanelsContainer(container)) throw new Error('Plug-ins are listed in panels of properties.');
    this.container = container;
  }
  @action show(value: boolean): void {
    if (!this.showing) this.rows.clear();
    this.showing = value;
  }
  /**
   * As long as the list is open each row keeps its place, also when its plug-in has been loaded. Who authorises several must not find
   * another one under the pointer than the one that he has seen there: a plug-in is a program with all rights.
   */
  get errorRows(): PluginRow[] {
    const errors = new Map<string, PluginError>();
    for (const error of this.manager.pluginsWithErrors) {
      const { absolutePath } = error.descriptor;
      let key = absolutePath;
      for (let number = 2; errors.has(key); number++) key = `${absolutePath} ${number}`;
      errors.set(key, error);
      if (!this.rows.has(key)) this.rows.set(key, error.descriptor);
    }
    return [...this.rows].map(([key, descriptor]) => ({ key, descriptor, error: errors.get(key) }));
  }
  /** What has changed in the folders stands in the list when the user opens it. */
  toggleShowPopup(): void {
    this.show(!this.showing);
    if (this.showing) this.refresh();
  }
  refresh(): void {
    this.manager.refresh();
  }
}

/** The plug-ins that are loaded, each with what it offers. */
export class PluginsListModel implements GroupedListModel {
  readonly options = { type: 'basic', maxHeight: 300 } as const;
  readonly collapsed = observable.map<number, boolean>();
  @observable accessor errorsAreExpanded = true;

  constructor(readonly manager: PluginsManagerModel) {}

  get groups(): ListItemGroup[] {
    return this.manager.plugins.map(({ descriptor, features }) => ({
      name: descriptor.name,
      items: features.map(({ name }) => ({ id: name, name, selected: false })),
    }));
  }
  @action toggleErrorsAreExpanded(): void {
    this.errorsAreExpanded = !this.errorsAreExpanded;
  }
  @action onGroupClicked(index: number): void {
    this.collapsed.set(index, !this.collapsed.get(index));
  }
}

export const kPluginErrorPropertiesId = 'Plugin Error';

/** One error, as its panel is opened on it. */
export class PluginErrorView {
  readonly propertiesId = kPluginErrorPropertiesId;

  constructor(
    readonly manager: PluginsManagerModel,
    readonly error: PluginError,
  ) {}
}
