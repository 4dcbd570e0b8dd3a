import { blockTickRangesForRange } from 'libs/chart-dataset/block-range-queries';
import { fillUnderWhite } from 'libs/components/readable-colors';
import { formatDuration, tickTimeAsSecondsToString } from 'libs/utility/time';
import styled from 'libs/varn-styled-components';
import { Duration } from 'luxon';
import { observer } from 'mobx-react-lite';
import type { Channels } from '../channels';
import { partInView } from './selection-place';
import { SelectionUnitConversionPopup } from './selection-unit-conversion-popup';

/** Pixels: of a digit in the label of the duration, and beside its text. */
const kDigitWidth = 6;
const kLabelPadding = 5;

type SelectedLanes = Pick<Channels, 'dataset' | 'selection' | 'widthPixels'>;

interface LaneSelectionProps {
  lanes: SelectedLanes;
  /** In pixels of the lanes area. */
  left: number;
  width: number;
  top?: number;
  height?: number;
  interactive?: boolean;
}

/** A stretch of time that is selected. */
export function LaneSelection({ top, height, ...props }: LaneSelectionProps) {
  const { left, width } = props;
  return (
    <Stretch style={{ left, width, top: top || undefined, height: height || undefined }}>
      <LaneSelectionOptions {...props} />
    </Stretch>
  );
}

/** What stands at a selection: how long it is, and what can be done with its value. */
const LaneSelectionOptions = observer(function LaneSelectionOptions(props: LaneSelectionProps) {
  const { lanes, left, width, interactive } = props;
  const isLeftHalf = left + width / 2 < lanes.widthPixels / 2;
  const seen = partInView({ left, width }, lanes.widthPixels);
  return (
    <>
      {seen.width >= getLeastWidthForDuration(lanes) && (
        <SelectionDurationLabel lanes={lanes} middle={seen.left + seen.width / 2 - left} />
      )}
      {interactive && (
        <SelectionUnitConversionPopup
          channels={lanes}
          alignRight={isLeftHalf}
          selectionLeft={left}
          selectionRight={left + width}
        />
      )}
    </>
  );
});

/** Where less of a selection is in view, its duration would be cut off, and be another one. */
export const getLeastWidthForDuration = (lanes: SelectedLanes): number =>
  getDurationText(lanes).length * kDigitWidth + 2 * kLabelPadding;

/** How long the selection is. The middle is in pixels of its container. */
export const SelectionDurationLabel = observer(function SelectionDurationLabel({
  lanes,
  middle,
}: {
  lanes: SelectedLanes;
  middle?: number;
}) {
  return <DurationLabel style={{ left: middle }}>{getDurationText(lanes)}</DurationLabel>;
});

/** Of the data: the time between two blocks does not count. */
function getDurationText({ dataset, selection }: SelectedLanes): string {
  if (!selection) return '';
  const { leftTickPos, rightTickPos } = selection;
  let seconds = 0;
  for (const range of blockTickRangesForRange(dataset.blockLengths, leftTickPos, rightTickPos)) {
    seconds += (range.endOffset - range.startOffset) * dataset.dataAccess.secsPerTick(range.blockIndex);
  }
  if (seconds < 1) return `${tickTimeAsSecondsToString(seconds * 1000, 3)} ms`;
  return formatDuration(Duration.fromMillis(seconds * 1000));
}

const Stretch = styled.div`
  position: absolute;
  box-sizing: border-box;
  border: solid ${({ theme }) => theme.selectionEdge};
  border-width: 0 1px;
  background: ${({ theme }) => theme.selectionFill};
`;

const DurationLabel = styled.span`
  position: absolute;
  top: 4px;
  left: 50%;
  z-index: 1;
  padding: 0 ${kLabelPadding}px;
  border-radius: 2px;
  background: ${({ theme }) => fillUnderWhite(theme, theme.otherColor('accent'))};
  color: ${({ theme }) => theme.otherColor('white')};
  font-size: ${({ theme }) => theme.smallFontSize};
  font-weight: 500;
  line-height: 15px;
  white-space: nowrap;
  transform: translateX(-50%);
`;
