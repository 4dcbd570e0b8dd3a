import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';

interface TooltipProps {
  visible: boolean;
  /** Pixels from where the tooltip stands in its parent. */
  top?: number;
  left?: number;
  right?: number;
  bottom?: number;
  borderColor?: string;
  type?: 'WARNING' | 'ERROR' | 'INFO';
  children?: ReactNode;
}

/** A note at a fixed place beside its owner. Everything but the time field has the floating tooltip. */
export default function Tooltip({ visible, top, left, right, bottom, borderColor, type, children }: TooltipProps) {
  return (
    <Origin style={{ display: visible ? 'block' : 'none' }}>
      <Place style={visible ? { top, left, right, bottom } : undefined}>
        <Body role="tooltip" $type={type} style={{ width: visible ? 182 : 0, borderColor }}>
          {children}
        </Body>
      </Place>
    </Origin>
  );
}

const Origin = styled.div`
  position: relative;
`;

const Place = styled.div`
  position: absolute;
  z-index: 2;
`;

const Body = styled.div<{ $type?: string }>`
  box-sizing: border-box;
  padding: 7px 9px;
  border: 1px solid ${({ theme }) => theme.chromeBorderColor};
  border-radius: ${({ theme }) => theme.popupBorderRadius};
  background: ${({ theme, $type }) =>
    $type === 'WARNING'
      ? theme.tooltipBackgroundWarning
      : $type === 'ERROR'
        ? theme.tooltipBackgroundError
        : theme.tooltipBackgroundInfo};
  box-shadow: ${({ theme }) => theme.dimmestShadow};
  color: ${({ $type }) => ($type === 'ERROR' ? 'white' : 'black')};
  line-height: 1.35;
`;
