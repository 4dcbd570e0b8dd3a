/*
 * Draws a horizontal bar filled in proportion to a fraction between 0 and 1, and reports that
 * progress to assistive technology in whole percent.
 */
import styled from 'libs/varn-styled-components';
import type { HTMLAttributes } from 'react';

interface ProgressBarProps extends HTMLAttributes<HTMLDivElement> {
  /** 0 to 1. */
  percentComplete: number;
}

/** Fills its parent's width. */
export function ProgressBar({ percentComplete, ...rest }: ProgressBarProps) {
  // Rounding down keeps unfinished work below full: 0.996 gives 99, and 100 needs the fraction to
  // reach 1.
  const percentage = Math.floor(percentComplete * 100);
  return (
    <Track role="progressbar" aria-valuemin={0} aria-valuemax={100} aria-valuenow={percentage} {...rest}>
      <Fill style={{ width: `${Math.min(percentage, 100)}%` }} />
    </Track>
  );
}

const Track = styled.div`
  box-sizing: border-box;
  width: 100%;
  height: 8px;
  overflow: hidden;
  border-radius: 3px;
  background: ${({ theme }) => theme.scrollbarThumb};
`;

const Fill = styled.div`
  height: 100%;
  border-radius: 3px;
  background: ${({ theme }) => theme.activeToggleColor};
`;
