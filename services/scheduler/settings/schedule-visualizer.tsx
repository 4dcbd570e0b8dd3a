import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useMemo } from 'react';
import type { RecurringIntervalModel } from '../recurring-interval-model';
import { type ScheduleRange, ScheduleVisualizerVm, titleForRange } from './schedule-visualizer-vm';

const kSidePaddingInPixels = 20;
const kLabelWidth = 38;
const kContentStartYPosition = 18;
const kBlockHeight = 22;
/** More would be narrower than a pixel, and take long to draw. */
const kMostBlocks = 1440;
const requiredHeight = () => kContentStartYPosition + kBlockHeight + 4;

interface StripProps {
  vm: ScheduleVisualizerVm;
  pixelsPerHour: number;
}

const gridlineXPosForIndex = (index: number, pixelsPerHour: number) => kSidePaddingInPixels + index * pixelsPerHour;
const xPosForMinute = (minute: number, pixelsPerHour: number) => gridlineXPosForIndex(minute / 60, pixelsPerHour);

interface ScheduleVisualizerProps {
  model: RecurringIntervalModel;
  /** In pixels. */
  width: number;
}

/** Draws one day of the schedule. */
export const ScheduleVisualizer = observer(function ScheduleVisualizer({ model, width }: ScheduleVisualizerProps) {
  const vm = useMemo(() => new ScheduleVisualizerVm(model), [model]);
  const size = { width, height: requiredHeight() };
  if (!vm.shouldDisplayVisualizer || vm.numberOfBlocks() === 0) {
    return (
      <Notice role="alert" style={size}>
        <Text intent="dim" relativeSize={-1}>
          {localise(
            'schedule-visualizer.visualizer.is.disabled',
            'The schedule preview is disabled because the schedule is not valid. Please resolve error in schedule above.',
          )}
        </Text>
      </Notice>
    );
  }
  const strip = { vm, pixelsPerHour: (width - 2 * kSidePaddingInPixels) / vm.numberOfBlocks() };
  return (
    <Box style={size}>
      <Header {...strip} />
      <RenderedSchedule {...strip} />
      <Gridlines {...strip} />
    </Box>
  );
});

/** As many hours as there is room for. */
const Header = observer(function Header({ vm, pixelsPerHour }: StripProps) {
  const hoursPerLabel = Math.ceil(kLabelWidth / pixelsPerHour);
  const count = Math.floor(vm.numberOfBlocks() / hoursPerLabel) + 1;
  return Array.from({ length: count }, (_, i) => i * hoursPerLabel).map(index => (
    <HourLabel key={index} style={{ left: gridlineXPosForIndex(index, pixelsPerHour) - kLabelWidth / 2 }}>
      {`${String(vm.startHourForBlockIndex(index)).padStart(2, '0')}:00`}
    </HourLabel>
  ));
});

const RenderedSchedule = observer(function RenderedSchedule({ vm, pixelsPerHour }: StripProps) {
  const draw = (range: ScheduleRange, index: number) => {
    const minute = range.start.diff(vm.earliestTimeToRender).as('minutes');
    return (
      <Block
        key={`${range.type} ${index}`}
        $type={range.type}
        title={titleForRange(vm.name, range, index)}
        style={{
          left: xPosForMinute(minute, pixelsPerHour),
          width: Math.max(1, range.duration.as('hours') * pixelsPerHour),
        }}
      />
    );
  };
  if (vm.state.repeat.number > kMostBlocks) {
    const width = vm.length.as('hours') * pixelsPerHour;
    return <Block $type="recording" style={{ left: xPosForMinute(vm.start.minute, pixelsPerHour), width }} />;
  }
  return [...vm.waitRanges().map(draw), ...vm.sampleRanges().map(draw)];
});

const Gridlines = observer(function Gridlines({ vm, pixelsPerHour }: StripProps) {
  return Array.from({ length: vm.numberOfBlocks() + 1 }, (_, index) => (
    <Gridline
      // biome-ignore lint/suspicious/noArrayIndexKey: an hour is known by its place
      key={index}
      $isMidnight={vm.startHourForBlockIndex(index) === 0}
      style={{ left: gridlineXPosForIndex(index, pixelsPerHour) }}
    />
  ));
});

const Box = styled.div`
  position: relative;
  overflow: hidden;
  border: 1px solid ${({ theme }) => theme.subtleDialogSeparatorColor};
  border-radius: 4px;
  background: ${({ theme }) => theme.background};
`;

const Notice = styled(Box)`
  display: flex;
  align-items: center;
  justify-content: center;
`;

const HourLabel = styled.span`
  position: absolute;
  top: 2px;
  width: ${kLabelWidth}px;
  color: ${({ theme }) => theme.textColor(1)};
  font-size: 10px;
  text-align: center;
`;

const Block = styled.div<{ $type: ScheduleRange['type'] }>`
  position: absolute;
  top: ${kContentStartYPosition}px;
  height: ${kBlockHeight}px;
  background: ${({ theme, $type }) => ($type === 'recording' ? theme.otherColor('success') : theme.uiColor(0))};
`;

const Gridline = styled.div<{ $isMidnight: boolean }>`
  position: absolute;
  top: ${kContentStartYPosition}px;
  bottom: 0;
  width: 1px;
  background: ${({ theme, $isMidnight }) => ($isMidnight ? theme.textColor(2) : theme.subtleDialogSeparatorColor)};
  pointer-events: none;
`;
