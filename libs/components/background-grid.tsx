/** The ground of the full-window status screens: a soft light from above behind a fine grid. */
import styled, { useTheme } from 'libs/varn-styled-components';
import type { ReactNode } from 'react';

interface BackgroundGridProps {
  fromColor?: string;
  toColor?: string;
  lineColor?: string;
  children?: ReactNode;
}

export function BackgroundGrid({ fromColor, toColor, lineColor, children }: BackgroundGridProps) {
  const theme = useTheme();
  const line = `${lineColor ?? theme.backgroundColor(8, 0.3)} 1px, transparent 1px`;
  return (
    <Ground
      style={{
        backgroundImage: [
          `linear-gradient(${line})`,
          `linear-gradient(90deg, ${line})`,
          `radial-gradient(ellipse at 50% 30%, ${toColor ?? theme.backgroundColor(4)} 8%, ${fromColor ?? theme.backgroundColor(0)} 100%)`,
        ].join(', '),
      }}
    >
      {children}
    </Ground>
  );
}

const Ground = styled.div`
  width: 100%;
  height: 100%;
  overflow: hidden;
  background-position: -1px -1px, -1px -1px, 0 0;
  background-size: 30px 30px, 30px 30px, 100% 100%;
`;
