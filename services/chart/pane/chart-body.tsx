/*
 * Arranges a chart from top to bottom: the overview, the annotation bar, the time axis and the
 * pane with the lanes. All parts come from one chart view, and overview, annotations and axis
 * follow the same main lanes. The upper three rows begin with a corner as wide as the lane
 * headers, which keeps their content in line with the data below. The corner of the axis row also
 * serves as the source of the delta reference.
 */
import { EmptyPage } from 'libs/components/empty-page';
import { ResizableContext } from 'libs/components/hoc/resizable';
import { localise } from 'libs/localisation/localise';
import type { StandardChannelsModel } from 'libs/varn-channels/interactivity/standard-channels-model';
import { DeltaDeployed, DeltaHead, DeltaSymbol } from 'libs/varn-delta/components/delta-head';
import type { DeltaDragItem } from 'libs/varn-delta/delta-drag-item';
import { DeltaStart } from 'libs/varn-delta/delta-start';
import type { Recording } from 'libs/varn-recordings/recording';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ChartViewImpl } from '../chart-view-impl';
import { ChartPane } from './chart-pane';
import { InteractiveAnnotationBar } from './components/annotations/interactive-annotation-bar';
import { OverviewBar } from './components/overview-bar';
import { InteractiveTimeAxis } from './components/time-axis/time-axis';
import { kAnnotationBarHeight, kTimeAxisHeight } from './components/time-axis/time-axis-constants';
import { DockDateReadout, DockTimeReadout } from './components/time-axis/time-readout';
import { getPluginComponents } from './toolbar/components-for-location';

/** A chart below its header: the overview, the time axis and the lanes. */
export const ChartBody = observer(function ChartBody({ chartView }: { chartView: ChartViewImpl }) {
  const { main, overview, recording, timeAxis, scrollbar, layout } = chartView;
  // ChartPane places its data at this same distance from the left. A corner of another width would
  // shift a row against the traces, and a time would no longer stand above its data.
  const corner = { width: main.headerPlusSubjectStripWidth };
  // A chart without a recording counts as one that is not sampling.
  const isSampling = recording?.isSampling ?? false;
  return (
    <ResizableContext value={layout?.resizing ?? false}>
      <OverviewRow>
        <Dock style={corner}>
          {timeAxis && <DockTimeReadout readout={timeAxis.readout} isSampling={isSampling} />}
          {timeAxis && <DockDateReadout readout={timeAxis.readout} isSampling={isSampling} />}
        </Dock>
        <Overview lanes={overview} mainBlocksView={main.blocksView} />
      </OverviewRow>
      <AnnotationRow>
        <Corner style={corner} />
        <Annotations lanes={main} />
      </AnnotationRow>
      <AxisRow>
        <Corner style={corner}>
          <DeltaSource lanes={main} />
        </Corner>
        {timeAxis && <InteractiveTimeAxis model={timeAxis} />}
      </AxisRow>
      <ChartPane lanes={main} scrollable timeAxis={timeAxis} scrollbar={scrollbar}>
        {recording && isEmpty(recording) && (
          <EmptyPage title={localise('chart-view.empty', 'This recording has no data yet')}>
            {getPluginComponents(chartView, 'no data')}
          </EmptyPage>
        )}
      </ChartPane>
    </ResizableContext>
  );
});

/** Neither data nor anything that could be recorded, as far as a search for devices has found. */
const isEmpty = ({ dataset: { signals, blockLengths }, devicesRef }: Recording): boolean =>
  signals.length === 0 && blockLengths.length === 0 && devicesRef?.searchStatus.type !== 'started';

/**
 * An observer of its own, so that a change of the display settings draws the bar again and not the
 * whole chart.
 */
const Annotations = observer(function Annotations({ lanes }: { lanes: StandardChannelsModel }) {
  const { showAnnotations, annotationLabelState } = lanes.displayConfig;
  // The row keeps its fixed height and its corner without a bar, so nothing below it moves when
  // annotations are missing.
  if (!lanes.annotations) return null;
  return (
    <AnnotationBarPlace
      model={lanes.annotations}
      showAnnotations={showAnnotations}
      annotationLabelState={annotationLabelState}
      clusterPadPixels={0}
    />
  );
});

const kDeltaTitle = localise('chart-pane.delta-source', 'Drag onto the lanes to set the delta reference');

const kDeltaFocusTitle = localise('chart-pane.delta-focus', 'Show the delta reference');

/** Where the delta reference is taken from while it is nowhere. While it is somewhere, a click brings it into view. */
const DeltaSource = observer(function DeltaSource({ lanes }: { lanes: StandardChannelsModel }) {
  const { deltaStart: delta } = lanes.dataset;
  // The test narrows the type for position and focus below. Where the dataset has no such delta,
  // the corner stays empty.
  if (!(delta instanceof DeltaStart)) return null;
  if (delta.position) {
    return <DeltaDeployed title={kDeltaFocusTitle} aria-label={kDeltaFocusTitle} onClick={() => delta.focus()} />;
  }
  // The item carries the delta itself and the view it is dragged from. While it is under way, the
  // pointer layer of ChartPane lets it through to the lanes.
  const item: DeltaDragItem = { type: 'delta', delta, blocksView: lanes.blocksView };
  return (
    <DeltaHead item={item} title={kDeltaTitle} aria-label={kDeltaTitle}>
      <DeltaSymbol />
    </DeltaHead>
  );
});

const OverviewRow = styled.div`
  display: flex;
  flex: none;
  border-bottom: 1px solid ${({ theme }) => theme.backgroundColor(6)};
  background: ${({ theme }) => theme.background};
`;

/**
 * With border-box the 8 pixels of padding and the 1 pixel of border count within the width given
 * by the style. Without it each corner would be 9 pixels wider than the lane headers.
 */
const Corner = styled.div`
  padding: 4px 0 0 8px;
  flex: none;
  box-sizing: border-box;
  border-right: 1px solid ${({ theme }) => theme.backgroundColor(6)};
  background: ${({ theme }) => theme.backgroundColor(2)};
`;

/**
 * Changes only the padding at the top. The left padding and the box sizing must stay those of the
 * corner, or the readouts lose their line with the rows below.
 */
const Dock = styled(Corner)`
  padding: 9px 0 0 8px;
`;

const Overview = styled(OverviewBar)`
  flex: 1;
`;

/**
 * A flex item does not shrink below its content by default. The zero lets the bar become narrower
 * together with the chart.
 */
const AnnotationBarPlace = styled(InteractiveAnnotationBar)`
  flex: 1;
  min-width: 0;
`;

const AnnotationRow = styled.div`
  display: flex;
  flex: none;
  height: ${kAnnotationBarHeight}px;
  background: ${({ theme }) => theme.backgroundColor(2)};
`;

const AxisRow = styled.div`
  display: flex;
  flex: none;
  height: ${kTimeAxisHeight}px;
  border-bottom: 1px solid ${({ theme }) => theme.uiColor(3)};
  background: ${({ theme }) => theme.backgroundColor(2)};
`;
