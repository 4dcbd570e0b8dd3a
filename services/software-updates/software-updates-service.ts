/** Offers newer versions of the program. What was downloaded is shown in its folder and never started. */
import { kForDevelopersLabel, kMenuGroupPriorities } from 'app/support/menu-groups';
import { kCommonTxtMenuHelp } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { getTaskManager } from 'libs/varn-tasks/varn-task-manager';
import type { Path } from 'shell/host/host';
import { getShell } from 'shell/page/current-shell';
import { DownloadUpdateTask } from './download-update-task';
import {
  getCheckForSoftwareUpdatesPreference,
  getShowWhatsNewOnStartupPreference,
  getUseLocalJSONFileForSoftwareUpdatesPreference,
  toggleShowWhatsNewOnStartupPreference,
  toggleUseLocalJSONFileForSoftwareUpdatesPreference,
} from './software-updates-preference';
import { updateNotifications } from './update-notifications';
import { checkAtStart, checkForUpdates, pollForUpdates, stopWaitingForAnswer } from './update-requests';

const kPollPeriodHourInMilliseconds = 3_600_000;
const kPollPeriodTwoMinutesInMilliseconds = 120_000;
/** The preferences are there by then. */
const kStartDelayMs = 1000;

/**
 * Joins three things: a timer that polls for new versions, listeners that turn the shell's
 * messages into a download task or an error, and the menu entries. The requests themselves are
 * made in update-requests, which also keeps track of whether an answer is awaited.
 */
export class ServiceImpl extends ServiceBase {
  readonly lightNotifications = updateNotifications;
  /**
   * Undefined while no polling is going on, as before the delayed start and during sleep.
   */
  private pollTimer: ReturnType<typeof setInterval> | undefined;

  constructor(name: string) {
    super(name);
    // setupPolling reads a preference to choose its period, so it has to wait for the delay. The
    // listeners for sleep and waking are added at the same moment, so a suspend message cannot
    // come before there is a timer to stop.
    setTimeout(() => {
      this.setupPolling();
      getShell().messages.on('suspend', () => this.stopPolling());
      // Waking starts a whole new period. If the computer slept 50 minutes into an hour, the next
      // poll comes 60 minutes after waking, not 10.
      getShell().messages.on('resume', () => this.setupPolling());
    }, kStartDelayMs);
  }

  init(): void {
    const { messages } = getShell();
    messages.on('update-download-started', download => {
      const { version, file } = download as { version: string; file: Path };
      // The task is passed as a function that makes it, and its listeners for progress, error and
      // completion exist only once that function has run.
      getTaskManager().addTask(`Downloading version ${version}`, () => new DownloadUpdateTask(version, file), { file });
    });
    messages.on('update-installer-exists', () => {
      // This message is an answer too, so the waiting ends before the error is reported.
      stopWaitingForAnswer();
      reportExistingInstaller();
    });
    // Comes last, so that the listeners above are in place before any answer to this check can
    // arrive.
    checkAtStart();
  }

  /**
   * Stopping first keeps it to one timer, even when a resume message comes without a suspend
   * before it. The period is chosen here and nowhere else, so switching to the local version file
   * changes the pace only at the next call.
   */
  setupPolling(): void {
    this.stopPolling();
    const period = getUseLocalJSONFileForSoftwareUpdatesPreference()
      ? kPollPeriodTwoMinutesInMilliseconds
      : kPollPeriodHourInMilliseconds;
    log('Software updates polling at', period, 'ms intervals');
    this.pollTimer = setInterval(pollForUpdates, period);
  }

  /**
   * The ticks show the preferences as they were when the menu was built, so a later change is seen
   * only in a newly built menu.
   */
  getMenu(): MenuItemTemplate[] {
    const automatic = getCheckForSoftwareUpdatesPreference();
    return [
      {
        label: kCommonTxtMenuHelp,
        priority: kMenuGroupPriorities.kGroupHelp,
        submenu: [
          { type: 'separator' },
          {
            label: localise('software-updates-service.updates', '&Updates'),
            submenu: [
              {
                label: localise('software-updates-service.updates.check.now', '&Check For Updates Now'),
                click: checkForUpdates,
              },
              {
                label: localise('software-updates-service.updates.auto', '&Automatically Check For Updates'),
                type: 'checkbox',
                checked: automatic.check,
                // Flips the value held by the object made for this menu and stores the result:
                // with the tick set, the first click stores false and a second one true.
                click: () => automatic.toggleCheck(),
              },
            ],
          },
        ],
      },
      {
        label: kForDevelopersLabel,
        priority: kMenuGroupPriorities.kGroupForDevelopers,
        submenu: [
          {
            label: 'Updates',
            submenu: [
              {
                label: "Show what's new on startup",
                type: 'checkbox',
                checked: getShowWhatsNewOnStartupPreference(),
                click: toggleShowWhatsNewOnStartupPreference,
              },
              {
                label: 'Test Software &Updates manually using local version-file',
                type: 'checkbox',
                checked: getUseLocalJSONFileForSoftwareUpdatesPreference(),
                click: toggleUseLocalJSONFileForSoftwareUpdatesPreference,
              },
            ],
          },
        ],
      },
    ];
  }

  private stopPolling(): void {
    // Clearing an undefined timer does nothing, so this may be called before polling has begun or
    // twice in a row.
    clearInterval(this.pollTimer);
    this.pollTimer = undefined;
  }
}

/**
 * The error is thrown inside a function because handleError takes the work to run and reports what
 * it throws. With onceOnly set, a second message about the same installer adds no second
 * notification.
 */
const reportExistingInstaller = (): void =>
  handleError(
    () => {
      throw new Error('Please delete the Varnel Tarvix Installer from downloads');
    },
    {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: 'Varnel Tarvix installer already exists.',
      onceOnly: 'download error',
      actions: [{ type: 'ignore' }],
    },
  );

// The service is made as soon as the module is loaded, which also starts the delay in the
// constructor.
defineService(new ServiceImpl('Software Updates'));
