/** Loads the plug-ins of the user and those that come with the program, and lists them. */
import { kForDevelopersLabel, kMenuGroupPriorities } from 'app/support/menu-groups';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { MenuItemTemplate, StatusBarTool } from 'libs/service-api/service-api-interfaces';
import type { IdOf } from 'libs/utility/id-of';
import { getIntegrityCheckSetting } from 'libs/varn-plugins/plugin-integrity';
import {
  getPluginPreference,
  type PluginPreference,
  togglePluginPreference,
} from 'libs/varn-plugins/plugins-preferences';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { PluginError, PluginErrorViewModel } from './plugin-error';
import { PluginsManager } from './plugins-manager';
import { loadPluginsEarly, PluginsManagerModel } from './plugins-manager-model';
import { kPluginErrorPropertiesId, type PluginErrorView } from './plugins-popup-model';
import { kPluginsManagerId, PluginsStatusBarButton } from './plugins-status-bar-button';

/** Stored with projects: never change it. */
export const kPluginsManager = 'Plugins Manager' as IdOf<PluginsManagerModel>;

/**
 * Undefined for a project that holds no model under this id, so callers have to allow for that.
 */
export const getPluginsManagerModel = (
  project: Pick<FullProject, 'getProjectModelById'>,
): PluginsManagerModel | undefined => project.getProjectModelById(kPluginsManager);

/**
 * The check mark is read when the item is made. It follows a change of the preference because
 * getMenu makes the items anew at each call.
 */
const preference = (label: string, key: PluginPreference): MenuItemTemplate => ({
  label,
  type: 'checkbox',
  checked: getPluginPreference(key),
  click: () => togglePluginPreference(key),
});

export class ServiceImpl extends ServiceBase {
  /**
   * The factory gives each project a manager of its own, under the id by which
   * getPluginsManagerModel finds it.
   */
  readonly models = [{ id: kPluginsManager, modelFactory: () => new PluginsManagerModel(), persisted: true }];
  readonly statusBarTools: StatusBarTool[] = [
    {
      id: 'Plugins List',
      component: PluginsStatusBarButton,
      location: 'right',
      priority: 50,
      // Without the model there is no popup model either, and the button's provider gives
      // undefined.
      modelProvider: project => getPluginsManagerModel(project)?.pluginsPopup,
    },
  ];
  readonly propertiesPanels = [
    { id: kPluginsManagerId, title: 'Plugins', component: PluginsManager },
    {
      id: kPluginErrorPropertiesId,
      title: (view: PluginErrorView) => view.error.descriptor.name,
      component: PluginError,
      // The view arrives untyped and is not checked here: whoever opens this panel must pass a
      // PluginErrorView, since title and component both read its error.
      modelProvider: (_project: unknown, view?: unknown) => new PluginErrorViewModel(view as PluginErrorView),
    },
  ];

  init(): void {
    // Starts the first pass without waiting. The first project to load its plug-ins takes over
    // this very pass instead of starting a second one.
    loadPluginsEarly();
  }

  getMenu(project?: FullProject): MenuItemTemplate[] {
    if (!project) return [];
    // One object for both the check mark and the click, so that the click toggles the setting that
    // is shown.
    const integrity = getIntegrityCheckSetting();
    const submenu: MenuItemTemplate[] = [
      preference('Load plugins', 'loadplugins'),
      {
        label: 'Check plugin signatures',
        type: 'checkbox',
        checked: integrity.check,
        click: () => integrity.toggleCheck(),
      },
      preference('Load test devices', 'loadtestdevices'),
      preference('Use Orvelle device', 'userealorvelledevice'),
      preference('Load Dunmere device', 'loaddunmeredevice'),
    ];
    return [
      {
        label: kForDevelopersLabel,
        priority: kMenuGroupPriorities.kGroupForDevelopers,
        submenu: [{ label: 'Plugins', submenu }],
      },
    ];
  }
}

// Runs on import. The service bears the same name as the model that it stores with projects.
defineService(new ServiceImpl(kPluginsManager));
