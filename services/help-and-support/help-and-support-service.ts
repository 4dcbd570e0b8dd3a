/** Leads from the program to help, and shows what is new in it. */
import { kMenuGroupPriorities } from 'app/support/menu-groups';
import { kCommonTxtMenuHelp } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api';
import type { MenuItemTemplate, ToolbarTool } from 'libs/service-api/service-api-interfaces';
import { isDevelopment } from 'libs/varn-config';
import { getShowWhatsNewOnStartupPreference } from 'services/software-updates/software-updates-preference';
import { getShell } from 'shell/page/current-shell';
import { kQelFeedbackUrl, kQelLicenseAgreementUrl, kQelSupportUrl } from './help-and-support-interfaces';
import { HelpAndSupportToolbarUI } from './help-and-support-toolbar';
import { openOutside } from './open-outside';

/**
 * The dialog is imported at the first call, so it and what it imports need not be loaded with the
 * service. Later calls get the same module again.
 */
const showReleaseNotes = async () => (await import('./release-notes-dialog')).showReleaseNotes();

export class ServiceImpl extends ServiceBase {
  readonly toolbarTools: ToolbarTool[] = [
    { component: HelpAndSupportToolbarUI, order: Number.POSITIVE_INFINITY }, // the last of all
  ];

  /**
   * once ends the subscription with the first message, even if the condition inside then decides
   * against showing the notes. isDevelopment() is asked first, so the preference counts in
   * development alone. The menu item calls showReleaseNotes directly and is not bound by either.
   */
  init(): void {
    getShell().messages.once('show-release-notes', () => {
      // Developers start a new version many times a day.
      if (!isDevelopment() || getShowWhatsNewOnStartupPreference()) void showReleaseNotes();
    });
  }

  /**
   * The & in a label marks the letter that picks the item by keyboard, so a translation needs one
   * too, and a different one for each item of the submenu.
   */
  getMenu(): MenuItemTemplate[] {
    return [
      {
        label: kCommonTxtMenuHelp,
        priority: kMenuGroupPriorities.kGroupHelp,
        submenu: [
          {
            label: localise('help-and-support-service.help.and.support', '&Help and Support'),
            // openOutside returns nothing and handles its own failure, so the click needs no await
            // and no catch.
            click: () => openOutside(kQelSupportUrl),
          },
          {
            label: localise('help-and-support-service.feedback', '&Feedback'),
            click: () => openOutside(kQelFeedbackUrl),
          },
          {
            label: localise('help-and-support-service.license.agreement', '&License Agreement'),
            click: () => openOutside(kQelLicenseAgreementUrl),
          },
          { label: localise('help-and-support-service.whats.new', "&What's New"), click: showReleaseNotes },
        ],
      },
    ];
  }
}

// Runs when the module is first imported, so the import alone registers the service.
defineService(new ServiceImpl('HelpAndSupport'));
