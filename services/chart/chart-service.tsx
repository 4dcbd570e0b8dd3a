/** Puts the chart into the program: the view of a recording's traces, its properties, and its commands. */
import './pane/drawers/web-gl-context-access-impl';
import './pane/preview-parts';
import './signals/signal-settings-tools';
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { kChartViewPropertiesTitle, kChartViewTitle } from 'libs/localisation/common-text-constants';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import type { ChannelsMenuContext } from 'libs/varn-channels/channels-interfaces';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import { lookupRecordingFromDataset } from 'libs/varn-recordings/dataset-recording-migration';
import { copyAsText } from 'libs/varn-selection/copy-as-text';
import { kSelectionPropertiesId } from 'libs/varn-selection/selection-interfaces';
import { kActiveChartViewPropertiesId } from 'libs/varn-state/ui-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { ToggleViewToolbarButton } from 'libs/varn-views/components/toggle-view-toolbar-button';
import { chartMenu } from './chart-menu';
import { ChartProjectModel } from './chart-project-model';
import { ChartView } from './chart-view';
import { deleteSelectedData } from './delete-selected-data';
import { getChartViewAccess } from './models/chart-view-access';
import { kChartViewId } from './models/chart-view-interfaces';
import { onDocumentCopy, onDocumentKeyPress } from './pane/chart-keyboard';
import { initWebGlFactory } from './pane/drawers/web-gl-formats';
import { ChartProperties } from './properties/chart-properties';
import { makeChartPropertiesViewModel } from './properties/chart-properties-model';
import { SelectionProperties } from './properties/selection-properties';
import { SelectionPropertiesConfigurableModel } from './properties/selection-table-model';

// Before any recording is opened, whose samples are kept for drawing.
initWebGlFactory();

const ToggleChartViewButton = ({ project }: { project?: FullProject }) => (
  <ToggleViewToolbarButton
    project={project}
    getProjectModel={getChartViewAccess}
    viewName={kChartViewTitle.toLowerCase()}
    iconClass="vki-datawave-1"
  />
);

function makeSelectionPropertiesModel(openProject: unknown): SelectionPropertiesConfigurableModel | undefined {
  const project = queryFullProject(openProject);
  if (!project?.anyActiveChartView) return undefined;
  return new SelectionPropertiesConfigurableModel(() => getChartViewAccess(project)?.chartView?.main, project);
}

export class ServiceImpl extends ServiceBase {
  readonly views = [{ name: kChartViewId, component: ChartView }];
  readonly models = [{ id: kChartViewId, modelFactory: () => new ChartProjectModel() }];
  readonly propertiesPanels = [
    {
      id: kActiveChartViewPropertiesId,
      title: kChartViewPropertiesTitle,
      component: ChartProperties,
      modelProvider: makeChartPropertiesViewModel,
    },
    {
      id: kSelectionPropertiesId,
      title: 'Selection Properties',
      component: SelectionProperties,
      modelProvider: makeSelectionPropertiesModel,
    },
  ];
  readonly toolbarTools = [{ component: ToggleChartViewButton, order: 100 }];

  init(): void {
    const store = getUIStore();
    store?.registerKeydownHandler?.(kChartViewId, onDocumentKeyPress);
    store?.registerCopyHandler?.(kChartViewId, onDocumentCopy);
  }
  uninit(): void {
    const store = getUIStore();
    store?.deregisterKeydownHandler?.(kChartViewId);
    store?.deregisterCopyHandler?.(kChartViewId);
  }

  getMenu(project?: FullProject): MenuItemTemplate[] {
    return chartMenu(project);
  }

  /** For the selection on which the menu of the lanes was opened. */
  getContextMenuItems(options: object): ContextMenuItem[] {
    const { type, channels: lanes, selectionUnderCursor: selection } = options as Partial<ChannelsMenuContext>;
    if (type !== 'channels' || !lanes || !selection) return [];
    const { dataset } = lanes;
    const copy = 'Copy selection as text';
    const items: ContextMenuItem[] = [
      {
        label: copy,
        ariaLabel: copy,
        enabled: true,
        callback: () => void copyAsText(dataset, lanes.shownSelection ?? selection),
      },
    ];
    const recording = lookupRecordingFromDataset(dataset);
    if (!recording) return items;
    const remove = 'Delete data in selection';
    items.push({
      label: remove,
      ariaLabel: remove,
      enabled: !recording.isSampling,
      callback: () => deleteSelectedData(recording, selection),
    });
    return items;
  }
}

defineService(new ServiceImpl(kChartViewId));
