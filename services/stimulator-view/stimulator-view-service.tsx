/** Puts the stimulator into the program: its view, and the stimulator model of each recording. */
import './components/sampling-control/stimulator-control-widget';
import { kForDevelopersLabel, kMenuGroupPriorities, kSetupMenuPriorities } from 'app/support/menu-groups';
import { kCommonTxtMenuSetup, kCommonTxtMenuView, kStimulatorViewTitle } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { MenuItemTemplate, StatusBarTool } from 'libs/service-api/service-api-interfaces';
import { addPluginInstantiator } from 'libs/varn-plugins/plugin-feature-factory';
import {
  getPluginPreference,
  type PluginPreference,
  togglePluginPreference,
} from 'libs/varn-plugins/plugins-preferences';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import { ToggleViewToolbarButton } from 'libs/varn-views/components/toggle-view-toolbar-button';
import { ActiveOutputs } from './components/active-outputs';
import { StimulatorView } from './components/stimulator-view-later';
import { StimulatorViewProperties, StimulatorViewPropertiesModel } from './components/stimulator-view-properties';
import { kStimulatorSettingsTitle, StimulatorProjectModel } from './stimulator-project-model';
import { getStimulatorViewAccess } from './util/stimulator-model-access';
import { kStimulatorWaveformType, makeWaveformFeature } from './util/stimulator-script-accessors';
import { kStimulatorViewIdentifier, kStimulatorViewKey } from './util/stimulator-types-and-utilities';

/**
 * Passes a missing project through as undefined, so the toolbar button, the status bar, the
 * properties panel and the menu can ask before a project is open. Each of them then works on the
 * same model, the one that getStimulatorViewAccess finds for the project.
 */
const accessModel = (project?: FullProject) => project && getStimulatorViewAccess(project);

const StimulatorViewControls = ({ project }: { project?: FullProject }) => (
  <ToggleViewToolbarButton
    project={project}
    getProjectModel={accessModel}
    viewName={kStimulatorViewTitle.toLowerCase()}
    iconClass="vki-stimulator"
  />
);

/**
 * The text before the tab of a choice is its label, with & before the letter that selects it by
 * keyboard; the second entry is the preference that getMenu reads and toggles. A further developer
 * choice needs just a row here.
 */
const kDeveloperChoices: readonly [label: string, preference: PluginPreference][] = [
  ['Show &Waveform Segments', 'showStimulatorSegmentsUI'],
  ['Show &Mute', 'showStimulatorMute'],
  ['Load stimulator testing waveforms', 'loadStimulatorTestWaveforms'],
];

export class ServiceImpl extends ServiceBase {
  constructor(name: string) {
    super(name);
    // Before any plug-in is loaded.
    addPluginInstantiator(kStimulatorWaveformType, makeWaveformFeature);
  }

  readonly views = [{ name: kStimulatorViewIdentifier, component: StimulatorView }];
  /**
   * The model is registered under the same identifier as the view above, one new
   * StimulatorProjectModel for each call of the factory.
   */
  readonly models = [
    { id: kStimulatorViewIdentifier, modelFactory: (project: FullProject) => new StimulatorProjectModel(project) },
  ];
  readonly toolbarTools = [{ component: StimulatorViewControls, order: 101 }];
  readonly statusBarTools: StatusBarTool[] = [
    { id: 'Active outputs', component: ActiveOutputs, location: 'left', modelProvider: accessModel },
  ];
  readonly propertiesPanels = [
    {
      id: kStimulatorViewKey,
      title: kStimulatorSettingsTitle,
      component: StimulatorViewProperties,
      // The panel hands over an unknown value, so queryFullProject has to find the project first.
      // Without a project or its model the result is falsy and no properties model is made;
      // otherwise each call wraps the shared view model in a new one.
      modelProvider(project: unknown) {
        const model = accessModel(queryFullProject(project));
        return model && new StimulatorViewPropertiesModel(model);
      },
    },
  ];

  /**
   * Enabled and checked states are read while the menu is built, so a menu shows later changes
   * once it is asked for again. Without a model the service adds no entries, not even those for
   * developers.
   */
  getMenu(project?: FullProject): MenuItemTemplate[] {
    const model = accessModel(project);
    if (!model) return [];
    // Shared by the entries in the View and the Setup menu, so that both show and change the same
    // visibility. Each spreads it and adds its own label and priority.
    const toggle = {
      type: 'checkbox',
      enabled: model.canToggleViewVisible,
      checked: model.viewVisible,
      // Reads the visibility at the click and not when the menu was built, so a menu that was
      // built earlier still switches to the opposite of the present state.
      click: () => model.uaSetViewVisible(!model.viewVisible),
    } as const;
    return [
      {
        label: kCommonTxtMenuView,
        priority: kMenuGroupPriorities.kGroupView,
        submenu: [
          { ...toggle, priority: 10, label: localise('stimulator-view-service.viewmenu.title', 'Stim&ulator View') },
        ],
      },
      {
        label: kCommonTxtMenuSetup,
        priority: kMenuGroupPriorities.kGroupSetup,
        submenu: [
          { type: 'separator', priority: 3 },
          {
            ...toggle,
            priority: kSetupMenuPriorities.kStimulatorView,
            label: localise('stimulator-view-service.setupmenu.title', 'Stim&ulator'),
          },
        ],
      },
      {
        label: kForDevelopersLabel,
        priority: kMenuGroupPriorities.kGroupForDevelopers,
        submenu: [
          {
            label: 'Sti&mulator',
            submenu: kDeveloperChoices.map(([label, preference]) => ({
              label,
              type: 'checkbox',
              checked: getPluginPreference(preference),
              click: () => togglePluginPreference(preference),
            })),
          },
        ],
      },
    ];
  }
}

// Creating the instance runs the constructor, so importing this module is what registers the
// waveform instantiator. An import that comes after the plug-ins were loaded would be too late for
// them.
defineService(new ServiceImpl(kStimulatorViewIdentifier));
