/** Calculation functions of plug-ins, and what developers can change about calculations. */
import { kForDevelopersLabel, kMenuGroupPriorities } from 'app/support/menu-groups';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import {
  type CalculationPluginFeature,
  VarnPluginCalculationFunction,
} from 'libs/signal-calculation-plugins/calculation-function-plugin';
import { addPluginInstantiator } from 'libs/varn-plugins/plugin-feature-factory';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import {
  allowingDisallowedCalculations,
  committingCalculationChangesToZorbel,
  toggleAllowingDisallowedCalculations,
  toggleCalculationJsLogging,
  toggleCommittCalculationChangesToZorbel,
  writingCalculationJsToConsole,
} from './channel-calculation-preferences';

/**
 * The constructor teaches the plug-in loader to build calculation functions, and the menu shows
 * the developers' preferences with a way to flip each.
 */
export class ServiceImpl extends ServiceBase {
  constructor(name: string) {
    super(name);
    // Before any plug-in is loaded.
    addPluginInstantiator<CalculationPluginFeature>(
      'Channel Calculation Function',
      (plugin, feature) => new VarnPluginCalculationFunction(plugin, feature),
    );
  }

  /**
   * Built anew at each call, because the checked states are read here. A click changes the stored
   * preference but not the items already handed out, so the menu has to be asked for again to show
   * it.
   */
  getMenu(project?: FullProject): MenuItemTemplate[] {
    // With no project open there is nothing to offer, and the caller gets an empty list rather
    // than undefined.
    if (!project) return [];
    const submenu: MenuItemTemplate[] = [
      {
        label: '&Display calculation js in console',
        type: 'checkbox',
        checked: writingCalculationJsToConsole(),
        click: toggleCalculationJsLogging,
      },
      {
        label: '&Commit calculation changes to Zorbel',
        type: 'checkbox',
        checked: committingCalculationChangesToZorbel(),
        click: toggleCommittCalculationChangesToZorbel,
      },
      {
        label: '&Enable disallowed calculations',
        type: 'checkbox',
        checked: allowingDisallowedCalculations(),
        click: toggleAllowingDisallowedCalculations,
      },
    ];
    // Two levels deep: the group for developers holds one entry, 'Calculations', and that holds
    // the checkboxes.
    return [
      {
        label: kForDevelopersLabel,
        priority: kMenuGroupPriorities.kGroupForDevelopers,
        submenu: [{ label: 'Calculations', submenu }],
      },
    ];
  }
}

// Runs on import, so loading this module is enough to register the instantiator as well.
defineService(new ServiceImpl('ChannelFunctions'));
