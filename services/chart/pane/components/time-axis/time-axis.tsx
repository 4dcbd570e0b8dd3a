/** The strip above the lanes that labels their time. A pixel of it is the same pixel of the lanes. */
import { ContextMenu } from 'libs/components/context-menu/context-menu';
import { getAnnotationStore } from 'libs/varn-channels/annotations/annotation-store';
import { kAllLanes } from 'libs/varn-channels/channels-constants';
import type { LaidOutChannels } from 'libs/varn-channels/interactivity/laid-out-channels';
import { clientPixelInMonitoringBlock } from 'libs/varn-channels/recorded-data';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { addAllChannelAnnotation, allChannelSelection } from '../../chart-pane-help';
import { placedBy } from '../placed-by';
import { useComputed } from '../use-computed';
import { withLanesEvents } from '../with-lanes-events';
import type { TimeAxisModel } from './models/time-axis';
import { kFontCharWidth, kFontSize, kTimeAxisHeight } from './time-axis-constants';
import { getContextMenuItems } from './time-axis-menu';
import { getReadoutWidth, TimeReadout } from './time-readout';

const kHelp = <HelpContent title="Time Axis" content={[allChannelSelection, addAllChannelAnnotation]} />;

interface TimeAxisProps {
  model: TimeAxisModel;
  /** In pixels, for what stands left of the lanes. */
  headerWidth?: number;
}

/** Without data it is blank. */
export const TimeAxis = observer(function TimeAxis({ model, headerWidth = 0 }: TimeAxisProps) {
  const hasData = useComputed(model, ({ lanes }) => lanes.blocksView.hasData);
  return (
    <Strip data-testid="time-axis" {...hoverHelp(kHelp)}>
      <Spacer style={{ width: headerWidth }} />
      {hasData && <Labels ref={placedBy<HTMLDivElement>(element => drawLabels(element, model))} />}
      <TimeReadout readout={model.readout} isShown={() => model.showReadout} />
    </Strip>
  );
});

/**
 * The labels move with every frame of a scroll, so their elements are used again. What has left the view on the left goes to the
 * right end: else all texts would be others, and would have to be laid out.
 */
function drawLabels(container: HTMLElement, { labels, lanes, readout, showReadout }: TimeAxisModel): void {
  const { width } = lanes.blocksView;
  const timeAtCursor = showReadout ? readout.formattedTimeAtCursor : '';
  const halfReadout = timeAtCursor ? getReadoutWidth(timeAtCursor) / 2 : Number.NEGATIVE_INFINITY;
  const isFirst = (element: Element) => element.lastElementChild?.textContent === labels[0]?.label;
  const left = [...container.children].findIndex(isFirst);
  for (let i = 0; i < left; i++) container.append(container.firstElementChild as Element);
  labels.forEach(({ value, label, position, blockIndex }, index) => {
    const element = (container.children[index] as HTMLElement | undefined) ?? addLabel(container);
    const number = element.lastElementChild as HTMLElement;
    element.style.transform = `translateX(${Math.round(position)}px)`;
    if (number.textContent !== label) number.textContent = label;
    // The first zero would be cut off at the left border.
    const isFirstZero = blockIndex === 0 && value === 0;
    number.style.marginLeft = isFirstZero ? `${Math.round(kFontCharWidth / 2)}px` : '0px';
    // What is left of a text at a border reads as another time: of 1:39 it is 39.
    const halfWidth = (label.length * kFontCharWidth) / 2;
    const isCut = position < halfWidth || position > width - halfWidth;
    const isCovered = Math.abs(position - readout.textClientX) < halfWidth + halfReadout;
    number.style.visibility = isCovered || (isCut && !isFirstZero) ? 'hidden' : '';
  });
  while (container.children.length > labels.length) container.lastElementChild?.remove();
}

function addLabel(container: HTMLElement): HTMLElement {
  const make = (name: string, testId?: string) => {
    const element = container.ownerDocument.createElement(name);
    if (testId) element.dataset.testid = testId;
    return element;
  };
  const label = make('div', 'time-axis-label');
  label.append(make('i'), make('span', 'time-axis-number'));
  container.append(label);
  return label;
}

const TimeAxisWithEvents = withLanesEvents()(TimeAxis);

/** For the lanes to which the axis belongs: selects time over all lanes, and makes annotations. */
export const InteractiveTimeAxis = observer(function InteractiveTimeAxis({ model }: { model: TimeAxisModel }) {
  const lanes = model.lanes as LaidOutChannels;
  const { blocksView, dataset, selections } = lanes;
  const limit = (x: number) => selections.getClientPixelLimitedToRecordedData(x);
  const addAnnotation = () => {
    const { x } = blocksView.cursorPosition;
    if (dataset.getNumberOfBlocks() === 0 || clientPixelInMonitoringBlock(x, blocksView, dataset)) return;
    if (lanes.annotations) getAnnotationStore(dataset)?.uaCreateFromSelection(lanes);
  };
  return (
    <Menu items={getContextMenuItems}>
      <TimeAxisWithEvents
        model={model}
        lanes={lanes}
        onDragStart={x => {
          selections.startMakingSelection(limit(x), kAllLanes);
          return false;
        }}
        onDrag={x => selections.dragSelectionEnd(limit(x), kAllLanes)}
        onDragFinish={() => selections.finishMakingSelection()}
        onAutoscroll={() => selections.dragSelectionEnd(limit(blocksView.cursorPosition.x), kAllLanes)}
        onDoubleClick={addAnnotation}
      />
    </Menu>
  );
});

const Menu = styled(ContextMenu)`
  flex: 1;
  min-width: 0;
`;

const Strip = styled.div`
  position: relative;
  display: flex;
  height: ${kTimeAxisHeight}px;
  overflow: hidden;
`;

const Spacer = styled.div`
  flex: none;
`;

const Labels = styled.div`
  position: relative;
  flex: 1;
  color: ${({ theme }) => theme.lightTextColor};
  font-size: ${kFontSize}px;
  font-variant-numeric: tabular-nums;

  & > div {
    position: absolute;
    bottom: 0;
    left: 0;
    width: 1px;
  }
  & > div > i {
    position: absolute;
    bottom: 0;
    width: 1px;
    height: 5px;
    background: ${({ theme }) => theme.uiColor(5)};
  }
  & > div > span {
    position: absolute;
    bottom: 7px;
    line-height: 12px;
    white-space: nowrap;
    transform: translateX(-50%);
  }
`;
