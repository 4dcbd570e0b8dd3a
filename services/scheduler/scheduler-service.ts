/** Puts scheduled recordings into the program: the model of each project, the button in the chart's toolbar, the dialog. */
// Stored with projects, so it is there before one is read.
import './settings/scheduler-composite-action';
import { kMenuGroupPriorities, kSetupMenuPriorities } from 'app/support/menu-groups';
import { ControlRowBetweenItemSpacer } from 'libs/components/control-row';
import { kCommonTxtMenuSetup } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import {
  ChartViewToolBarRightPriorities,
  defineViewPlugin,
  type MenuItemTemplate,
  ServiceEvents,
} from 'libs/service-api/service-api-interfaces';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import { kChartViewId } from 'services/chart/models/chart-view-interfaces';
import { SchedulerButton } from './scheduler-button';
import { getSchedulerModel, kScheduledRecordingsModelId } from './scheduler-interfaces';
import { SchedulerModel } from './scheduler-model';
import { showSchedulerSettings } from './settings/show-scheduler-settings';

export class ServiceImpl extends ServiceBase {
  readonly models = [{ id: kScheduledRecordingsModelId, modelFactory: () => new SchedulerModel(), persisted: true }];
  readonly apis = [{ name: 'scheduler', api: showSchedulerSettings }];
  readonly viewPlugins = [ControlRowBetweenItemSpacer, SchedulerButton].map(component =>
    defineViewPlugin({
      targetViewTypes: [kChartViewId],
      location: 'toolbar-right',
      priority: ChartViewToolBarRightPriorities.kSchedulerButton,
      component,
      makeVM: () => undefined,
    }),
  );

  /** A project that cannot be saved stays open where nobody sees it: it must neither record nor stimulate any more. */
  onEvent(event: ServiceEvents, project?: FullProject): void {
    if (event === ServiceEvents.kProjectWillChange) getSchedulerModel(project)?.sampler.leaveProject();
  }

  getMenu(project?: FullProject): MenuItemTemplate[] {
    if (!project || !queryFullProject(project)) return [];
    return [
      {
        label: kCommonTxtMenuSetup,
        priority: kMenuGroupPriorities.kGroupSetup,
        submenu: [
          { type: 'separator', priority: 4 },
          {
            label: localise('scheduler-service.setup.schedules', 'Sc&hedule recording...'),
            priority: kSetupMenuPriorities.kRecordingSchedules,
            click: showSchedulerSettings,
          },
        ],
      },
    ];
  }
}

defineService(new ServiceImpl('Scheduled Recordings Service'));
