/** The chart's entries in the menu bar. */

import { kMenuGroupPriorities, kSetupMenuPriorities } from 'app/support/menu-groups';
import { SysTimeMode } from 'engine/protocol/enums';
import {
  kChartViewTitle,
  kCommonTxtDelete,
  kCommonTxtMenuCommands,
  kCommonTxtMenuEdit,
  kCommonTxtMenuSetup,
  kCommonTxtMenuView,
} from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { hasChannelsInteractivity } from 'libs/varn-channels/interactivity/with-channels-interactivity';
import { getPlatform } from 'libs/varn-config/index';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import { deleteDataInUse } from './delete-selected-data';
import { getChartViewAccess } from './models/chart-view-access';

export function chartMenu(openProject: FullProject | undefined): MenuItemTemplate[] {
  const project = openProject && queryFullProject(openProject);
  if (!project) return [];
  const chart = getChartViewAccess(project);
  const chartView = chart?.chartView;
  const recording = chartView?.recording;
  const isVisible = chart?.viewVisible ?? false;

  const deleteSelection = () => {
    if (chartView && isNothingElseInUse()) deleteDataInUse(chartView);
  };
  const autoscale = () => {
    const lanes = chart?.chartView?.main;
    if (lanes && hasChannelsInteractivity(lanes)) lanes.uaAutoscaleAllChannels();
  };
  const timeMode = (label: string, mode: SysTimeMode): MenuItemTemplate => ({
    label,
    type: 'checkbox',
    checked: project.timeDisplayMode === mode,
    click: () => project.uaSetTimeMode(mode),
  });

  return [
    {
      label: kCommonTxtMenuEdit,
      priority: kMenuGroupPriorities.kGroupEdit,
      submenu: [
        {
          label: kCommonTxtDelete,
          accelerator: getPlatform() === 'mac' ? 'Backspace' : 'Delete',
          priority: 5,
          enabled: recording !== undefined && !recording.isSampling,
          click: deleteSelection,
        },
      ],
    },
    {
      label: kCommonTxtMenuView,
      priority: kMenuGroupPriorities.kGroupView,
      submenu: [
        {
          label: localise('chart-service.menu.chart.view', '&${0}', kChartViewTitle),
          type: 'checkbox',
          checked: isVisible,
          priority: 10,
          enabled: chart?.canToggleViewVisible ?? false,
          click: () => chart?.uaSetViewVisible(!chart.viewVisible),
        },
      ],
    },
    {
      label: kCommonTxtMenuCommands,
      priority: kMenuGroupPriorities.kGroupCommands,
      submenu: [
        {
          label: localise('chart-service.commands.autoscale.all.channels', '&Autoscale All Channels'),
          accelerator: 'CmdOrCtrl+Shift+A',
          enabled: chartView !== undefined,
          click: autoscale,
        },
      ],
    },
    {
      label: kCommonTxtMenuSetup,
      priority: kMenuGroupPriorities.kGroupSetup,
      submenu: [
        {
          label: localise('chart-service.recording.setup.sampling.settings', 'Recorded &Signal Settings...'),
          priority: kSetupMenuPriorities.kRecordingSampling,
          enabled: isVisible,
          click: () => chart?.chartView?.recording?.sessionRecording.setSamplingSettingsPopupOpen(true),
        },
        { type: 'separator', priority: 10 },
        {
          label: localise('chart-service.time.mode', '&Time Mode'),
          priority: 10,
          submenu: [
            timeMode(localise('chart-service.start.of.block', '&Start of Block'), SysTimeMode.kFromStartOfBlock),
            timeMode(localise('chart-service.start.of.file', 'Start of &File'), SysTimeMode.kFromStartOfFile),
            timeMode(localise('chart-service.time.of.day', '&Time of Day'), SysTimeMode.kTimeOfDay),
          ],
        },
      ],
    },
  ];
}

/**
 * The key that deletes data is also used while typing, in lists, in dialogs and in other windows. Other buttons keep the keyboard
 * after a press and have no use for it.
 */
function isNothingElseInUse(): boolean {
  const focused = document.activeElement ?? document.body;
  const isLoneButton = focused.matches('button, [role="button"]') && !focused.closest('[role="list"]');
  const hasModal = (document.getElementById('portal')?.children.length ?? 0) > 0;
  return document.hasFocus() && (isLoneButton || focused.matches('html, body')) && !hasModal;
}
