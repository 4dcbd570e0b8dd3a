/** Shows what a recording samples with, and lets the user choose it. */

import { kMenuGroupPriorities, kSetupMenuPriorities } from 'app/support/menu-groups';
import { kCommonTxtMenuSetup } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import {
  ChartViewToolBarLeftCollapsePriorities,
  defineViewPlugin,
  type MenuItemTemplate,
} from 'libs/service-api/service-api-interfaces';
import { requireExists } from 'libs/utility/assert';
import { getDevices } from 'libs/varn-devices/devices';
import { kChartViewId } from 'libs/varn-project/known-models';
import { type FullProject, queryFullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import { getShownRecording } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import { AddDeviceViewModel } from './add-device-model';
import { AddDevices } from './add-devices';
import { ConnectDevicesStep, showRecordingDevices } from './connect-devices-step';
import { type RecordingDevicesViewModel, RecordingDevicesViewModelImpl } from './devices-panel-model';
import { RecordingDevices } from './recording-devices';
import {
  kAddDevicePanelId,
  kAddDevicesTitle,
  kRecordingDevicesPanelId,
  kRecordingDevicesServiceId,
  kRecordingDevicesTitle,
} from './texts';
import { type RecordingDevicesToolModel, ShowRecordingDevicesProperties } from './toolbar-button';

/**
 * The part of a chart view that the plug-ins below rely on; the recording is undefined when the
 * view has none.
 */
interface ViewOfRecording {
  readonly recording: Recording | undefined;
}

/**
 * Ties the recording devices UI into the program at three places: the chart view, the properties
 * panels and the setup menu. Each place has its own way to the recording: the toolbar reads it
 * from its view, the devices panel looks up the one that the chart shows, and the panel to add
 * devices takes over the state of the devices panel.
 */
export class ServiceImpl extends ServiceBase {
  readonly viewPlugins = [
    defineViewPlugin<ViewOfRecording, RecordingDevicesToolModel>({
      targetViewTypes: [kChartViewId],
      location: 'toolbar-middle-non-collapsible',
      priority: ChartViewToolBarLeftCollapsePriorities.kRecordingDevicesUI,
      component: ShowRecordingDevicesProperties,
      canBeShown: ({ recording }) => recording !== undefined,
      makeVM: view => ({
        // A getter, so that the button follows the view when its recording changes. A plain
        // property would keep the recording from when the model was made.
        get recording() {
          return view.recording;
        },
        devices: getDevices(),
      }),
    }),
    defineViewPlugin<ViewOfRecording, undefined>({
      targetViewTypes: [kChartViewId],
      location: 'no data',
      priority: 1,
      component: ConnectDevicesStep,
      // This step gets no model, so its component has to find for itself what it needs.
      makeVM: () => undefined,
    }),
  ];

  readonly propertiesPanels = [
    {
      id: kRecordingDevicesPanelId,
      title: kRecordingDevicesTitle,
      component: RecordingDevices,
      // The panel cannot exist without a recording, so opening it while the chart shows none
      // throws here instead of giving an empty panel.
      modelProvider(project: unknown) {
        const recording = getShownRecording(requireFullProject(project));
        return new RecordingDevicesViewModelImpl(
          requireExists(recording, 'The chart shows no recording'),
          getDevices(),
        );
      },
    },
    {
      id: kAddDevicePanelId,
      title: kAddDevicesTitle,
      component: AddDevices,
      // The metadata has to be the view model of the devices panel, which passes itself when it
      // opens this one. The cast checks nothing, and without metadata reading the state throws.
      // Sharing the state makes both panels work on the same recording.
      modelProvider: (_project: unknown, metadata?: unknown) =>
        new AddDeviceViewModel((metadata as RecordingDevicesViewModel).state),
    },
  ];

  getMenu(openProject?: FullProject): MenuItemTemplate[] | undefined {
    const project = queryFullProject(openProject);
    // No project means no menu entry at all; a project without an active chart view still gets the
    // entry, but disabled.
    if (!project) return undefined;
    return [
      {
        label: kCommonTxtMenuSetup,
        priority: kMenuGroupPriorities.kGroupSetup,
        submenu: [
          {
            label: localise('recording-devices-ui-service.', 'Recording &Devices...'),
            priority: kSetupMenuPriorities.kRecordingDevices,
            enabled: project.anyActiveChartView !== undefined,
            click: showRecordingDevices,
          },
        ],
      },
    ];
  }
}

// Registration happens as a side effect of importing this module.
defineService(new ServiceImpl(kRecordingDevicesServiceId));
