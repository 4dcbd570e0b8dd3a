/** Recordings in projects: their list, their properties, and the commands that make them and sample into them. */

import { kFileMenuPriorities, kForDevelopersLabel, kMenuGroupPriorities } from 'app/support/menu-groups';
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { refreshingDeviceSettingsFromZorbel } from 'libs/device-manager/device-settings';
import { kCommonTxtMenuCommands, kCommonTxtMenuFile } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { kDefaultProjectModelPriority, type MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import { getActiveRecording, isStop, startOrStop, whatStartDoes } from 'libs/varn-recordings/active-recording';
import { kRecordingPropertiesId } from 'libs/varn-state/ui-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { DeviceRecordingImpl, kDeviceRecordingId } from './device-recording-model';
import { makeRecordingPropertiesModel } from './recording-properties-model';
import { kRecordingPropertiesTitle, RecordingPropertiesView } from './recording-properties-view';

export const kDeviceRecordingServiceOrder = kDefaultProjectModelPriority;

export function toggleRefreshDeviceSettingsFromZorbel(): void {
  const isSuppressed = !refreshingDeviceSettingsFromZorbel();
  getUserPreferencesStore().setUserPreference('suppress-refresh-device-settings-from-zorbel', !isSuppressed);
}

export class ServiceImpl extends ServiceBase {
  readonly models = [
    {
      id: kDeviceRecordingId,
      modelFactory: () => new DeviceRecordingImpl(),
      persisted: true,
      priority: kDeviceRecordingServiceOrder,
    },
  ];
  readonly propertiesPanels = [
    {
      id: kRecordingPropertiesId,
      title: kRecordingPropertiesTitle,
      component: RecordingPropertiesView,
      modelProvider: makeRecordingPropertiesModel,
    },
  ];

  getMenu(openProject?: FullProject): MenuItemTemplate[] {
    const project = openProject && queryFullProject(openProject);
    if (!project) return [];
    const recording = getActiveRecording(project);
    const mayStop = isStop(whatStartDoes(recording));
    return [
      {
        label: kCommonTxtMenuFile,
        priority: kMenuGroupPriorities.kGroupFile,
        submenu: [
          {
            label: localise('device-recording-service.file.new.recording', 'New &Recording'),
            accelerator: 'CmdOrCtrl+N',
            endsTyping: true,
            priority: kFileMenuPriorities.kClonedSettingsRecording,
            enabled: recording !== undefined,
            click: () => project.createSessionFromActiveRecording(),
          },
          {
            label: localise('device-recording-service.file.new.recording.default', 'New Recor&ding (Default Settings)'),
            priority: kFileMenuPriorities.kDefaultSettingsRecording,
            endsTyping: true,
            click: () => project.createSession(),
          },
        ],
      },
      {
        label: kCommonTxtMenuCommands,
        priority: kMenuGroupPriorities.kGroupCommands,
        submenu: [
          {
            label: mayStop
              ? localise('device-recording-service.commands.stop.recording', '&Stop Recording')
              : localise('device-recording-service.commands.start.recording', '&Start Recording'),
            accelerator: 'Ctrl+Space',
            endsTyping: !mayStop,
            stops: mayStop,
            priority: 1,
            // Also to say why nothing starts, but for the error screen: behind it nobody would see what is recorded and stimulated.
            enabled:
              mayStop || ((recording ?? project.recordingInTheMaking) !== undefined && !getUIStore()?.anyAppError),
            click: pressedAt =>
              startOrStop(getActiveRecording(project), one => one.setSampling(!one.isSampling), pressedAt),
          },
        ],
      },
      {
        label: kForDevelopersLabel,
        priority: kMenuGroupPriorities.kGroupForDevelopers,
        submenu: [
          {
            label: 'Devices',
            submenu: [
              {
                label: 'Refresh device settings from the engine',
                type: 'checkbox',
                checked: refreshingDeviceSettingsFromZorbel(),
                click: toggleRefreshDeviceSettingsFromZorbel,
              },
            ],
          },
        ],
      },
    ];
  }

  /** The program waits for the samples when it closes the project. */
  beforeUninit(project?: FullProject): void {
    void (project && queryFullProject(project))?.recordings.stop?.();
  }
}

defineService(new ServiceImpl('Device Recording'));
