import { formatNumbersForLabel, scaleNumbers, withMinusSign } from 'libs/utility/format';
import { lookupOrMeasureCharWithPixels } from 'libs/varn-dom/index';
import styled from 'libs/varn-styled-components';
import { memo } from 'react';
import {
  getMajorIndicatorLabelsAndPositions,
  getNumberDistance,
  type IndicatorLabel,
  type ScaleOrientation,
} from './beautiful-indicators';
import { kGraphScaleNumberHeight, kGraphScaleZIndex } from './graph-scale-constants';
import { Indicator } from './indicator';

const kNumberRightOffset = 7;
const kNumberLeftPadding = 4;
const kFontSize = '10px';
/** The fewest characters for which a number has room. */
const kLeastNumberLength = 1.5;
/** Over the data, numbers may reach that far. */
const kCompactClipWidth = 100;

export interface GraphScaleProps {
  orientation: ScaleOrientation;
  sizeInPixels: number;
  /** Of the start and the end of the scale. Without both it stays empty, as for a lane with mixed units. */
  topValue?: number | undefined;
  bottomValue?: number | undefined;
  showLabels?: boolean;
  /** For short lanes. */
  closerIndicators?: boolean;
  /** Across the scale, in pixels. */
  width: number;
  /** The numbers stand over the data, right of the scale. */
  compact?: boolean;
  side?: 'left' | 'right';
}

/** A strip along the edge of a lane with a mark at every round value, and the values in numbers. */
export const GraphScale = memo(function GraphScale(props: GraphScaleProps) {
  const { orientation, showLabels, width, compact = false } = props;
  const marks = getMarks(props);
  return (
    <ClipArea style={{ width: compact ? kCompactClipWidth : width }}>
      <Strip $compact={compact} style={{ width }}>
        <Marks style={{ width }}>
          {showLabels && <Numbers marks={marks} compact={compact} width={width} length={props.sizeInPixels} />}
          {marks.map(({ label, position }) => (
            <Indicator key={label} type="major" position={position} orientation={orientation} compact={compact} />
          ))}
        </Marks>
      </Strip>
    </ClipArea>
  );
});

function getMarks(props: GraphScaleProps): IndicatorLabel[] {
  const { orientation, sizeInPixels, topValue, bottomValue, closerIndicators } = props;
  if (topValue === undefined || bottomValue === undefined) return [];
  const unitsPerPixel = Math.abs(topValue - bottomValue) / sizeInPixels;
  const room = getNumberDistance(closerIndicators);
  return getMajorIndicatorLabelsAndPositions(orientation, sizeInPixels, topValue, bottomValue, unitsPerPixel, room);
}

interface NumbersProps {
  marks: readonly IndicatorLabel[];
  compact: boolean;
  width: number;
  /** Of the scale, in pixels. */
  length: number;
}

function Numbers({ marks, compact, width, length }: NumbersProps) {
  const charWidth = lookupOrMeasureCharWithPixels(kFontSize);
  const places = placeNumbers(marks, length);
  return getNumberTexts(marks).map((text, index) => {
    const { label } = marks[index];
    if (!text) return null;
    const numberWidth = charWidth * Math.max(text.length, kLeastNumberLength) + kNumberLeftPadding;
    const place = compact ? { left: width, paddingLeft: kNumberLeftPadding } : { right: kNumberRightOffset };
    return (
      <ScaleNumber key={label} $compact={compact} style={{ top: places[index], width: numberWidth, ...place }}>
        {withMinusSign(text)}
      </ScaleNumber>
    );
  });
}

/**
 * The upper edge of each number: beside its mark, but within the lane, whose border would cut it in half. Those next to one that
 * had to move make room for it.
 */
export function placeNumbers(marks: readonly Pick<IndicatorLabel, 'position'>[], length: number): number[] {
  const last = marks.length - 1;
  const end = length - kGraphScaleNumberHeight;
  const distance = Math.min(kGraphScaleNumberHeight, end / Math.max(1, last));
  return marks.map(({ position }, index) =>
    Math.max(index * distance, Math.min(position - kGraphScaleNumberHeight / 2, end - (last - index) * distance)),
  );
}

/** Without their common power of ten, which stands beside the scale, and with the same number of decimals. */
function getNumberTexts(marks: readonly IndicatorLabel[]): string[] {
  const values = marks.map(({ label }) => Number(label));
  const wrong = values.find(value => !Number.isFinite(value));
  if (wrong !== undefined) throw new Error(`Expected numbers in graph scale, got ${wrong}`);
  return formatNumbersForLabel(scaleNumbers(values).scaledNums);
}

const ClipArea = styled.div`
  position: absolute;
  height: 100%;
  overflow: clip;
  pointer-events: none;
`;

const Strip = styled.div<{ $compact: boolean }>`
  position: relative;
  box-sizing: border-box;
  height: 100%;
  border-right: 1px solid ${({ theme }) => theme.backgroundColor(6)};
  background: ${({ theme, $compact }) => ($compact ? 'transparent' : theme.backgroundColor(2))};
  cursor: all-scroll;
  pointer-events: auto;
`;

/** Numbers reach over the data, which must go on hearing of the pointer. */
const Marks = styled.div`
  position: absolute;
  top: 0;
  height: 100%;
  pointer-events: none;
`;

const ScaleNumber = styled.div<{ $compact: boolean }>`
  position: absolute;
  z-index: ${kGraphScaleZIndex};
  box-sizing: border-box;
  height: ${kGraphScaleNumberHeight}px;
  background: ${({ theme, $compact }) => ($compact ? theme.textOnDataBackground : theme.backgroundColor(2))};
  color: ${({ theme }) => theme.lightTextColor};
  font-size: ${kFontSize};
  line-height: ${kGraphScaleNumberHeight}px;
  text-align: ${({ $compact }) => ($compact ? 'left' : 'right')};
  white-space: nowrap;
`;
