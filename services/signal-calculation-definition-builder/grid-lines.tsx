import type { DiagramViewport } from 'libs/diagram/diagram-viewport';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';

const kLargeGap = 80;
const kSmallGap = 20;

/** The ground of the canvas, which moves and grows with what stands on it. */
export const GridLines = observer(function GridLines({ viewport }: { viewport: DiagramViewport }) {
  const theme = useTheme();
  const lines = (color: string) => [
    `linear-gradient(${color} 1px, transparent 1px)`,
    `linear-gradient(90deg, ${color} 1px, transparent 1px)`,
  ];
  return (
    <Ground
      style={{
        ...getGridCSSObject(viewport),
        backgroundImage: [...lines(theme.backgroundColor(6, 0.6)), ...lines(theme.backgroundColor(4, 0.5))].join(', '),
      }}
    />
  );
});

/** Two layers of large cells, and two of small ones. */
export function getGridCSSObject({ scale, offset }: Pick<DiagramViewport, 'scale' | 'offset'>) {
  const gaps = [kLargeGap, kLargeGap, kSmallGap, kSmallGap];
  return {
    backgroundSize: gaps.map(gap => `${gap * scale}px ${gap * scale}px`).join(', '),
    backgroundPosition: gaps.map(() => `${offset.x}px ${offset.y}px`).join(', '),
  };
}

const Ground = styled.div`
  position: absolute;
  inset: 0;
  background-color: ${({ theme }) => theme.background};
`;
