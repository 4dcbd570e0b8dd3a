/** The time at the cursor, on the axis and beside the overview. The texts change with every frame while data are sampled. */
import { localise } from 'libs/localisation/localise';
import { withMinusSign } from 'libs/utility/format';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useMemo } from 'react';
import { placedBy } from '../placed-by';
import { useComputed } from '../use-computed';
import type { TimeReadoutModel } from './models/time-readout';
import { kFontCharWidth, kFontSize } from './time-axis-constants';

const kTimeTitle = localise('time-readout.time.title', 'Time');
const kDateTitle = localise('time-readout.date.title', 'Date');

/** Longer times would be cut off beside the overview. */
const kMostLargeCharacters = 12;

const kReadoutPadding = 6;
const kReadoutFontSize = 11;

/** Of the box around a time on the axis, in pixels. */
export const getReadoutWidth = (time: string): number =>
  (time.length * kFontCharWidth * kReadoutFontSize) / kFontSize + 2 * kReadoutPadding;

interface TimeReadoutProps {
  readout: TimeReadoutModel;
  isShown?(): boolean;
}

/** Follows the cursor along the axis. */
export function TimeReadout({ readout, isShown = () => true }: TimeReadoutProps) {
  const place = ({ style, firstElementChild: text }: HTMLElement) => {
    const time = isShown() ? readout.formattedTimeAtCursor : '';
    style.display = time ? 'block' : 'none';
    if (!time || !text) return;
    const { width, textClientX } = readout;
    style.width = `${width}px`;
    style.transform = `translateX(${Math.round(textClientX - width / 2)}px)`;
    text.textContent = withMinusSign(time);
  };
  return (
    <Box ref={placedBy<HTMLDivElement>(place)} data-testid="time-readout">
      <span />
    </Box>
  );
}

interface DockProps {
  readout: TimeReadoutModel;
  /** Then it is the end of the data that counts. */
  isSampling: boolean;
}

export const DockTimeReadout = ({ readout, isSampling }: DockProps) => (
  <DockEntry
    title={kTimeTitle}
    Text={Time}
    getText={() => withMinusSign(isSampling ? readout.formattedTimeAtEnd : readout.formattedTimeAtCursor)}
    // Clock times are of one size, with and without fractions of a second.
    isLong={text => readout.isTimeOfDayMode || text.length > kMostLargeCharacters}
  />
);

export function DockDateReadout({ readout, isSampling }: DockProps) {
  const getText = useMemo(() => makeDateReader(readout, isSampling), [readout, isSampling]);
  return <DockEntry title={kDateTitle} Text={DateText} getText={getText} />;
}

/** To write a date takes much longer than to see that it is still the same. */
function makeDateReader(readout: TimeReadoutModel, isSampling: boolean): () => string {
  const { lanes } = readout;
  let second = '';
  let text = '';
  return () => {
    const { blocksView, dataset } = lanes;
    const cursor = lanes.isMouseOver ? blocksView.cursorTickPosition : undefined;
    const position = isSampling ? blocksView.blockPixelMap.worldEndTickPosition : cursor;
    if (!position?.isValid()) return '';
    const { blockIndex, offsetInBlock } = position;
    const current = `${blockIndex} ${Math.floor(offsetInBlock * dataset.datasetSys.secsPerTick(blockIndex))}`;
    if (current !== second) text = isSampling ? readout.formattedDateAtEnd : readout.formattedDateAtCursor;
    second = current;
    return text;
  };
}

interface DockEntryProps {
  title: string;
  Text: typeof Time;
  getText(): string;
  /** It has room in small letters only. */
  isLong?(text: string): boolean;
}

const DockEntry = observer(function DockEntry({ title, Text, getText, isLong }: DockEntryProps) {
  const hasText = useComputed(getText, text => text() !== '');
  if (!hasText) return null;
  return (
    <Text
      title={title}
      ref={placedBy<HTMLDivElement>(element => {
        const text = getText();
        // Else it would be laid out again.
        if (element.textContent !== text) element.textContent = text;
        element.style.fontSize = isLong?.(text) ? '12px' : '';
      })}
    />
  );
});

const Box = styled.div`
  position: absolute;
  top: 3px;
  left: 0;
  text-align: center;
  pointer-events: none;

  & > span {
    display: inline-block;
    height: 16px;
    padding: 0 ${kReadoutPadding}px;
    border-radius: 2px;
    background: ${({ theme }) => theme.uiColor(0)};
    color: ${({ theme }) => theme.textColor(4)};
    font-size: ${kReadoutFontSize}px;
    font-variant-numeric: tabular-nums;
    line-height: 16px;
    white-space: nowrap;
  }
`;

const Time = styled.div`
  overflow: hidden;
  color: ${({ theme }) => theme.textColor(4)};
  font-family: UIFontmedium, sans-serif;
  font-size: 18px;
  font-variant-numeric: tabular-nums;
  line-height: 18px;
  white-space: nowrap;
`;

const DateText = styled(Time)`
  margin-top: 6px;
  color: ${({ theme }) => theme.textColor(2)};
  font-family: UIFontregular, sans-serif;
  font-size: 11px;
  line-height: 13px;
`;
