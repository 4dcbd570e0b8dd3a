/** A ring that fills with the share of a task that is done, or turns while that cannot be said. */
import { kUIAnimationDuration } from 'app/theme/theme-interfaces';
import { localise } from 'libs/localisation/localise';
import styled, { keyframes, useTheme } from 'libs/varn-styled-components';
import { getTextColorFromIntent, getTextFamilyFromWeight } from './text/text';

const kMinimumSize = 14;
const kMinimumStrokeSize = 2;
const kMinimumCircleSizeForCenterLabel = 36;

/** Below one per cent nothing can be shown of it. */
export const kCircularProgressShowIndeterminate = 0;

type UsedPosition = 'none' | 'center' | 'bottom' | 'right';
export type ProgressLabelPosition = UsedPosition | 'centerOrBottom' | 'centerOrRight';

export function determineLabelPosition(wanted: ProgressLabelPosition, innerRadius: number): UsedPosition {
  const fits = 2 * innerRadius >= kMinimumCircleSizeForCenterLabel;
  switch (wanted) {
    case 'center':
      return fits ? 'center' : 'none';
    case 'centerOrBottom':
      return fits ? 'center' : 'bottom';
    case 'centerOrRight':
      return fits ? 'center' : 'right';
    default:
      return wanted;
  }
}

interface CircularProgressViewProps {
  /** 0 to 100. */
  progress: number;
  /** Diameter in pixels. */
  size: number;
  labelPosition: ProgressLabelPosition;
  /** Not shown in the centre. */
  labelPrefix?: string;
  fillColor?: string;
}

export function CircularProgressView({
  progress,
  size,
  labelPosition,
  labelPrefix,
  fillColor = 'transparent',
}: CircularProgressViewProps) {
  const theme = useTheme();
  const percentage = Math.floor(Math.min(100, Math.max(0, progress)));
  const isIndeterminate = percentage < 1;
  const diameter = Math.max(kMinimumSize, size);
  const radius = Math.floor(diameter / 2);
  const strokeWidth = Math.max(kMinimumStrokeSize, Math.floor(diameter / 20));
  const innerRadius = radius - 2 * strokeWidth;
  const circumference = 2 * Math.PI * innerRadius;
  const position = determineLabelPosition(labelPosition, innerRadius);
  const prefix = labelPrefix && position !== 'center' ? `${labelPrefix}: ` : '';
  const ring = { cx: diameter / 2, cy: diameter / 2, r: innerRadius, strokeWidth };

  return (
    <Whole
      role="progressbar"
      aria-label={labelPrefix ?? localise('circular-progress.label', 'Progress')}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={isIndeterminate ? undefined : percentage}
      $isColumn={position === 'bottom'}
    >
      <svg width={diameter} height={diameter} aria-hidden>
        <circle {...ring} fill={fillColor} stroke={theme.uiColor(0)} />
        <Done
          {...ring}
          fill="none"
          stroke={theme.otherColor('accentHigh')}
          strokeLinecap="round"
          strokeDasharray={isIndeterminate ? `${circumference / 4} ${circumference}` : circumference}
          strokeDashoffset={isIndeterminate ? 0 : circumference - (percentage / 100) * circumference}
          $turns={isIndeterminate}
        />
      </svg>
      {position !== 'none' && (
        <Label
          $isCentered={position === 'center'}
          style={{
            color: percentage === 100 ? getTextColorFromIntent('info', theme) : theme.textColor(3),
            fontSize: position === 'center' ? Math.max(10, Math.floor(innerRadius * 0.55)) : 12,
          }}
        >
          {`${prefix}${percentage}%`}
        </Label>
      )}
    </Whole>
  );
}

const Whole = styled.span<{ $isColumn: boolean }>`
  position: relative;
  display: inline-flex;
  flex: none;
  flex-direction: ${({ $isColumn }) => ($isColumn ? 'column' : 'row')};
  align-items: center;
  gap: 6px;
`;

const turn = keyframes`
  from { transform: rotate(-90deg); }
  to { transform: rotate(270deg); }
`;

/** From the top, clockwise. */
const Done = styled.circle<{ $turns: boolean }>`
  transform: rotate(-90deg);
  transform-origin: center;
  transition: stroke-dashoffset ${kUIAnimationDuration}s ease-out;
  animation: ${turn} ${({ $turns }) => ($turns ? '1.2s linear infinite' : '0s')};
`;

const Label = styled.span<{ $isCentered: boolean }>`
  position: ${({ $isCentered }) => ($isCentered ? 'absolute' : 'static')};
  inset: 0;
  display: flex;
  align-items: center;
  justify-content: center;
  font-family: ${getTextFamilyFromWeight('medium')};
  line-height: 1;
  white-space: nowrap;
`;
