/*
 * Builds the application menu from the services' templates and the program's own items. The
 * templates are merged, menus behind inactive feature flags are dropped, known menus get their
 * fixed priority, and the result is sorted. What must stand at a certain place whatever the
 * priorities is added after sorting: the application menu on a Mac, and the items that end the
 * first menu. Shortcuts are settled at the very end, as that depends on the final order.
 */
import { kFeaturesLabel, kForDevelopersLabel, kMenuGroupPriorities } from 'app/support/menu-groups';
import { featureFlags, isFeatureFlagActive } from 'libs/feature-flags/feature-flags';
import * as commonTexts from 'libs/localisation/common-text-constants';
import { kCommonTxtMenuEdit, kCommonTxtMenuHelp } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getPlatform } from 'libs/varn-config';
import { kScheduledRecordingsModelId, type ScheduledRecordings } from 'libs/varn-project/known-models';
import { queryFullProject } from 'libs/varn-project/project-interfaces';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { showAboutDialog } from './about';
import { settleAccelerators } from './accelerators';
import { mergeMenuTemplates, plainLabel, sortMenuItems } from './merge-templates';

/** Known menus keep their place, whatever priority a contributor gives them. */
const kKnownMenus = new Map<string, number>([
  [plainLabel(commonTexts.kCommonTxtMenuFile), kMenuGroupPriorities.kGroupFile],
  [plainLabel(kCommonTxtMenuEdit), kMenuGroupPriorities.kGroupEdit],
  [plainLabel(commonTexts.kCommonTxtMenuCommands), kMenuGroupPriorities.kGroupCommands],
  [plainLabel(commonTexts.kCommonTxtMenuSetup), kMenuGroupPriorities.kGroupSetup],
  [plainLabel(commonTexts.kCommonTxtMenuView), kMenuGroupPriorities.kGroupView],
  [plainLabel(kCommonTxtMenuHelp), kMenuGroupPriorities.kGroupHelp],
  [plainLabel(kFeaturesLabel), kMenuGroupPriorities.kGroupFeatures],
  [plainLabel(kForDevelopersLabel), kMenuGroupPriorities.kGroupForDevelopers],
]);

/** The whole menu out of what the services contribute, with the items that belong to none of them. */
export function buildMenuTemplate(allServiceTemplates: readonly (readonly MenuItemTemplate[])[]): MenuItemTemplate[] {
  // Decides where About and the quit item stand: on a Mac in a menu of the application's own,
  // elsewhere in Help and File.
  const isMac = getPlatform() === 'mac';
  // The program's own menus come after those of the services, so in a shared menu the services'
  // items precede them where priorities do not decide.
  const merged = mergeMenuTemplates([...allServiceTemplates, [fileMenu], [editMenu(isMac)], [helpMenu(isMac)]])
    .filter(({ label }) => label !== kForDevelopersLabel || isFeatureFlagActive(featureFlags['For Developers Menu']))
    .filter(({ label }) => label !== kFeaturesLabel || isFeatureFlagActive(featureFlags['Features Menu']))
    .map(item => ({ ...item, priority: kKnownMenus.get(plainLabel(item.label ?? '')) ?? item.priority }));
  // Sorting reads the priorities set just above, so it cannot be done earlier.
  const menu = sortMenuItems(merged);
  if (isMac) {
    const about = { label: localise('menu.mac.about', '&About'), click: showAboutDialog };
    // Put in front after sorting, which makes it the first menu, so that the last items below go
    // into it and not into File.
    menu.unshift({ label: localise('menu.app', 'A&pp'), submenu: [about] });
  }
  const [first, ...others] = menu;
  if (!first?.submenu) return menu;
  // The first item with a shortcut keeps it, so the shortcuts are settled once the order is final
  // and the last items are in.
  return settleAccelerators([{ ...first, submenu: [...first.submenu, ...lastItems(isMac)] }, ...others]);
}

/** There in any case, for the program's end stands in it. */
const fileMenu: MenuItemTemplate = { label: commonTexts.kCommonTxtMenuFile, submenu: [] };

/**
 * The priorities leave room for contributors: an item with priority 5 lands between Paste and the
 * second separator. Equal priorities keep the order of merging.
 */
const editMenu = (isMac: boolean): MenuItemTemplate => ({
  label: kCommonTxtMenuEdit,
  submenu: [
    { type: 'separator', priority: 0 },
    { role: 'cut', priority: 0 },
    { role: 'copy', priority: 0 },
    { role: 'paste', priority: 0 },
    { type: 'separator', priority: 10 },
    // Nobody sees it: it lends text fields their shortcut.
    ...(isMac
      ? [
          {
            label: 'Select All',
            role: 'selectAll' as const,
            accelerator: 'Command+A',
            visible: false,
            acceleratorWorksWhenHidden: true,
          },
        ]
      : []),
  ],
});

/**
 * Items without a priority stand before those at infinity, so About stays behind whatever plain
 * items the services add to Help.
 */
const helpMenu = (isMac: boolean): MenuItemTemplate => ({
  label: kCommonTxtMenuHelp,
  submenu: [
    { type: 'separator' },
    { label: localise('menu.help.toggle.developer.tools', '&Toggle Developer Tools'), role: 'toggleDevTools' },
    ...(isMac
      ? []
      : [
          { type: 'separator' as const },
          {
            label: localise('menu.window.about', '&About'),
            priority: Number.POSITIVE_INFINITY,
            click: showAboutDialog,
          },
        ]),
  ],
});

/** They end the first menu, whatever priorities its other items have. */
function lastItems(isMac: boolean): MenuItemTemplate[] {
  // Looked up while the menu is built. The item's state and its click refer to the schedules found
  // now, so a menu built before a project was opened does not know that project's schedules.
  const schedules = findSchedules();
  return [
    { type: 'separator' },
    {
      label: localise('menu.preference', '&Preference'),
      submenu: [
        {
          label: localise('menu.preference.reset.scheduler.warning', '&Reset Scheduler Warning Preference'),
          enabled: schedules !== undefined,
          // Without schedules the item is disabled, and the optional call does nothing.
          click: () => schedules?.state.toggleSleepWarning(true),
        },
      ],
    },
    { type: 'separator' },
    {
      label: isMac ? localise('menu.quit', '&Quit Varnel Tarvix') : localise('menu.exit', 'E&xit'),
      role: 'quit',
    },
  ];
}

const findSchedules = (): ScheduledRecordings | undefined =>
  queryFullProject(getProjectManager()?.workspaceProject?.projectModel)?.getProjectModelById(
    kScheduledRecordingsModelId,
  );
