/** Gives previews what they show of the chart. */
import { hasChannelsInteractivity } from 'libs/varn-channels/interactivity/with-channels-interactivity';
import { supplyPreviewParts } from 'libs/varn-data-preview/preview-parts';
import { getProject } from 'libs/varn-project/project-access';
import { type FullProject, queryFullProject } from 'libs/varn-project/project-interfaces';
import styled from 'libs/varn-styled-components';
import { ChannelTrackers } from 'services/trace-trackers/channel-trackers';
import { AnnotationBar } from './components/annotations/annotation-bar';
import {
  InteractivePreviewAnnotationBar,
  kPreviewClusterPadPixels,
} from './components/annotations/interactive-annotation-bar';
import { LaneAnnotations } from './components/annotations/lane-annotations';
import { type EventsModel, EventsRenderer } from './components/events/channel-events';
import { InteractiveLanesElements } from './components/interactive-lanes-elements';
import { BlockHeaders } from './components/lanes/block-headers';
import { SizedPaneScrollbar } from './components/pane-scrollbar';
import { LaneRegions } from './components/regions/lane-regions';
import { TimeAxisModel } from './components/time-axis/models/index';
import { TimeAxis } from './components/time-axis/time-axis';
import { kTimeAxisHeight } from './components/time-axis/time-axis-constants';

// The call runs as the module loads, when the two styled constants further down have no value yet.
// It works because they are named only inside arrow functions, which render later; handing over
// FillingPointer itself here would throw a ReferenceError.
supplyPreviewParts({
  // A time mode that is passed in wins. Only for null or undefined is the full project queried, at
  // the time of the call and not when the parts are supplied.
  makeTimeAxis: (lanes, timeMode) =>
    new TimeAxisModel(lanes, timeMode ?? (queryFullProject(getProject()) as FullProject)),
  timeAxisHeight: kTimeAxisHeight,
  // The cast relies on the model having come from makeTimeAxis, which builds a TimeAxisModel.
  TimeAxis: ({ model, headerWidth }) => <TimeAxis model={model as TimeAxisModel} headerWidth={headerWidth} />,
  Scrollbar: ({ scrollbar }) => <SizedPaneScrollbar blocksViewScrollbar={scrollbar} narrow />,
  Pointer: ({ channels }) => <FillingPointer channels={channels} interactiveLayout={false} />,
  Regions: LaneRegions,
  // The wrapper lets the mouse through to what lies beneath, so the headers are seen but cannot be
  // used here.
  BlockHeaders: ({ lanes }) => (
    <UntouchedLayer>
      <BlockHeaders channels={lanes} />
    </UntouchedLayer>
  ),
  AnnotationBar: ({ lanes }) => {
    const { annotations, displayConfig } = lanes;
    if (!annotations) return null;
    // Only the plain bar is handed the padding of a preview. The interactive one comes from the
    // same module as that constant and gets none from here.
    return hasChannelsInteractivity(lanes) ? (
      <InteractivePreviewAnnotationBar model={annotations} {...displayConfig} />
    ) : (
      <AnnotationBar model={annotations} {...displayConfig} clusterPadPixels={kPreviewClusterPadPixels} />
    );
  },
  Annotations: ({ lanes: { annotations, displayConfig } }) =>
    annotations && (
      <LaneAnnotations model={annotations} showAnnotations={displayConfig.showAnnotations} clusterPadPix={0} />
    ),
  // Nothing is drawn while either the events or their state is missing.
  Events: ({ lanes: { events } }) =>
    events?.state ? <EventsRenderer eventsModel={events.state as EventsModel} /> : null,
  Trackers: ChannelTrackers,
});

const UntouchedLayer = styled.div`
  position: absolute;
  inset: 0;
  overflow: hidden;
  pointer-events: none;
`;

const FillingPointer = styled(InteractiveLanesElements)`
  position: absolute;
  inset: 0;
`;
