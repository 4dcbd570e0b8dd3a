/** Puts the buttons that start sampling, and open the window that controls it, into the toolbar of the chart. */
import 'modules/sampling/sampling-control/sampling-control-window';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { ChartViewToolBarRightPriorities, defineViewPlugin } from 'libs/service-api/service-api-interfaces';
import type { Recording } from 'libs/varn-recordings/recording';
import { enableMultipleMockSerialPorts } from 'libs/zorbel';
import { kChartViewId } from 'services/chart/models/chart-view-interfaces';
import { PressStartStep } from './press-start-step';
import { SamplingButtonVM } from './sampling-button-vm';
import { StartSamplingButton } from './start-sampling-button';
import { ToggleSamplingControlButton } from './toggle-sampling-control-button';

interface ViewOfRecording {
  readonly recording?: Recording;
}

export class ServiceImpl extends ServiceBase {
  readonly viewPlugins = [
    defineViewPlugin<ViewOfRecording, SamplingButtonVM | undefined>({
      targetViewTypes: [kChartViewId],
      location: 'toolbar-right',
      priority: ChartViewToolBarRightPriorities.kSamplingButton,
      component: StartSamplingButton,
      canBeShown: ({ recording }) => recording !== undefined,
      makeVM: ({ recording }) => recording && new SamplingButtonVM(recording),
    }),
    defineViewPlugin<ViewOfRecording, undefined>({
      targetViewTypes: [kChartViewId],
      location: 'toolbar-right',
      priority: ChartViewToolBarRightPriorities.kToggleSamplingControlWindow,
      component: ToggleSamplingControlButton,
      makeVM: () => undefined,
    }),
    defineViewPlugin<ViewOfRecording, SamplingButtonVM | undefined>({
      targetViewTypes: [kChartViewId],
      location: 'no data',
      priority: 2,
      component: PressStartStep,
      canBeShown: ({ recording }) => recording !== undefined,
      makeVM: ({ recording }) => recording && new SamplingButtonVM(recording),
    }),
  ];

  /** The devices for testing answer from the start, as their menu shows them. They need a plug-in that brings their class. */
  init(): void {
    enableMultipleMockSerialPorts();
  }
}

defineService(new ServiceImpl('Toggle Sampling View Button Service'));
