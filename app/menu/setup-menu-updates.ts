/** Keeps the application menu on what the services offer, as the state that they read changes. */

import { menuUpdatesAreSuspended } from 'app/projects/menu-updates';
import { kFeaturesLabel, kMenuGroupPriorities } from 'app/support/menu-groups';
import { all } from 'libs/factory';
import { featureFlags, isFeatureFlagActive, toggleFeatureFlag } from 'libs/feature-flags/feature-flags';
import { kCommonTxtMenuEdit, kCommonTxtMenuFile } from 'libs/localisation/common-text-constants';
import { getServices } from 'libs/service-api/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { IMenuProvider } from 'libs/ui';
import { tempUndoHistoryIsActive } from 'libs/undohistory/undo-history-access';
import { isDevelopment } from 'libs/varn-config';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { queryFullProject } from 'libs/varn-project/project-interfaces';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { kProjectDialogModalId } from 'libs/varn-state/components/app-modal-access';
import { autorun } from 'mobx';
import { getShell } from 'shell/page/current-shell';
import type { MenuDescription } from 'shell/page/menu/menu-description';
import { buildMenuTemplate } from './build-menu-template';
import { describeMenu, runMenuItem } from './menu-handlers';

/**
 * One inner list for each contributor. The lists stay apart until buildMenuTemplate receives them,
 * so cutDownUnderModal can filter each one by itself.
 */
type Templates = readonly (readonly MenuItemTemplate[])[];

/** Returns what ends it. */
export function setupMenuUpdates(): () => void {
  const developers = featureFlags['For Developers Menu'];
  // The flag can only be toggled here, not set, so the check in front keeps a flag that is already
  // active from being turned off.
  if (isDevelopment() && !isFeatureFlagActive(developers)) toggleFeatureFlag(developers);
  const { messages } = getShell();
  const stopListening = messages.on('application-menu-item', (id, pressedAt) =>
    runMenuItem(String(id), pressedAt as number | undefined),
  );
  // The last text sent under each message name. It belongs to this one call, so a new setup starts
  // empty and sends both menus again.
  const sent = new Map<string, string>();
  const send = (name: string, description: MenuDescription) => {
    const text = JSON.stringify(description);
    // The autorun also runs again when a change leaves the menu as it was. Comparing the JSON text
    // keeps such a run from sending anything.
    if (text === sent.get(name)) return;
    sent.set(name, text);
    messages.send(name, description);
  };
  const stopUpdating = autorun(
    () => {
      // MobX tracks only what a run has read. After this early return the next run therefore waits
      // for a change in what these two conditions read.
      if (!getProjectManager() || menuUpdatesAreSuspended()) return;
      // Collected once and used for both menus, so the services are asked a single time in each
      // run.
      const whole = menuContributions();
      send('set-whole-menu', describeMenu(buildMenuTemplate(whole)));
      // The last one described is the one whose items run.
      send('set-application-menu', describeMenu(buildMenuTemplate(cutDownUnderModal(whole))));
    },
    // One action changes much of what the services read, and the menu is built once for all of it.
    { scheduler: run => queueMicrotask(run) },
  );
  return () => {
    stopUpdating();
    stopListening();
  };
}

/** The whole menu, by those who bring its parts. */
export function menuContributions(): Templates {
  const project = queryFullProject(getProjectManager()?.workspaceProject?.projectModel);
  // Each service has its own handleError, so the notification names the one that failed. A service
  // without getMenu yields undefined, which becomes an empty list.
  const ofServices = getServices().map(
    service =>
      handleError(() => service.getMenu?.(project), {
        type: 'notify and log',
        id: kProjectErrorNotificationId,
        title: `The menu of the '${service.name}' feature is not working`,
        onceOnly: `menu of ${service.name}`,
        actions: [{ type: 'ignore' }],
      }) ?? [],
  );
  const features: MenuItemTemplate[] = isFeatureFlagActive(featureFlags['Features Menu'])
    ? [{ label: kFeaturesLabel, priority: kMenuGroupPriorities.kGroupForDevelopers }]
    : [];
  return [...ofServices, ...all(IMenuProvider).map(({ menuItems }) => menuItems), features];
}

/** A dialog leaves only what works on it, and the keys that stop something: the menus' own buttons cannot be disabled. */
export function cutDownUnderModal(templates: Templates): Templates {
  const modal = getAppModalAccess().active;
  if (!modal) return templates;
  // Gathered from all templates before any are dropped, so an item that stops something keeps its
  // key although its own menu goes.
  const submenu = templates.flatMap(hiddenStops);
  const emptyFile = [{ label: kCommonTxtMenuFile, priority: kMenuGroupPriorities.kGroupFile, submenu }];
  // Checked before the modal's id, so it holds for the project dialog too. Lists without an Edit
  // menu become empty but stay: [File, Edit] and [View] give [Edit], [] and the File menu with the
  // hidden items.
  if (tempUndoHistoryIsActive()) {
    return [...templates.map(items => items.filter(({ label }) => label === kCommonTxtMenuEdit)), emptyFile];
  }
  return modal.options.modalId === kProjectDialogModalId ? templates : [emptyFile];
}

/**
 * Flattens to any depth: an item with a submenu is replaced by what is found inside it. From File
 * > [Open, Recording > [Stop]], where only Stop has stops set, [Stop] is left.
 */
const hiddenStops = (items: readonly MenuItemTemplate[]): MenuItemTemplate[] =>
  items.flatMap(item => {
    if (item.submenu) return hiddenStops(item.submenu);
    // The spread makes a copy, so the item that the service handed over stays visible in the whole
    // menu.
    return item.stops ? { ...item, visible: false, acceleratorWorksWhenHidden: true } : [];
  });
