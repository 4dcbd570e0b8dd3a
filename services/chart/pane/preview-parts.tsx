/** Gives previews what they show of the chart. */
import { supplyPreviewParts } from 'libs/varn-data-preview/preview-parts';
import { getProject } from 'libs/varn-project/project-access';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import styled from 'libs/varn-styled-components';
import { ChannelTrackers } from 'services/trace-trackers/channel-trackers';
import { InteractiveLanesElements } from './components/interactive-lanes-elements';
import { SizedPaneScrollbar } from './components/pane-scrollbar';
import { TimeAxisModel } from './components/time-axis/models/index';
import { TimeAxis } from './components/time-axis/time-axis';
import { kTimeAxisHeight } from './components/time-axis/time-axis-constants';

supplyPreviewParts({
  makeTimeAxis: lanes => new TimeAxisModel(lanes, queryFullProject(getProject()) as FullProject),
  timeAxisHeight: kTimeAxisHeight,
  TimeAxis: ({ model, headerWidth }) => <TimeAxis model={model as TimeAxisModel} headerWidth={headerWidth} />,
  Scrollbar: ({ scrollbar }) => <SizedPaneScrollbar blocksViewScrollbar={scrollbar} />,
  Pointer: ({ channels }) => <FillingPointer channels={channels} interactiveLayout={false} />,
  Trackers: ChannelTrackers,
});

const FillingPointer = styled(InteractiveLanesElements)`
  position: absolute;
  inset: 0;
`;
