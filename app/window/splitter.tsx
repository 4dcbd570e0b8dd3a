import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type PointerEvent, useRef } from 'react';

export interface SplitterModel {
  readonly bounds: { x: number; y: number };
  startAdjusting(): void;
  /** Pixels since the drag began. */
  adjustPos(delta: number): void;
  finishAdjusting(): void;
}

interface SplitterProps {
  model: SplitterModel;
  /** Between neighbours beside each other. */
  splitsHorizontally?: boolean;
  className?: string;
}

export const Splitter = observer(function Splitter({ model, splitsHorizontally, className }: SplitterProps) {
  const drag = useRef<{ from: number; to: number; frame: number } | undefined>(undefined);
  const positionOf = (event: PointerEvent) => (splitsHorizontally ? event.pageX : event.pageY);

  const update = () => {
    if (!drag.current) return;
    drag.current.frame = 0;
    model.adjustPos(drag.current.to - drag.current.from);
  };
  const begin = (event: PointerEvent) => {
    if (event.button !== 0) return;
    event.preventDefault();
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = { from: positionOf(event), to: positionOf(event), frame: 0 };
    model.startAdjusting();
  };
  const move = (event: PointerEvent) => {
    if (!drag.current) return;
    drag.current.to = positionOf(event);
    drag.current.frame ||= requestAnimationFrame(update);
  };
  const end = () => {
    if (!drag.current) return;
    if (drag.current.frame) {
      cancelAnimationFrame(drag.current.frame);
      update();
    }
    drag.current = undefined;
    model.finishAdjusting();
  };

  return (
    <Bar
      className={className}
      $splitsHorizontally={splitsHorizontally}
      style={splitsHorizontally ? { left: model.bounds.x } : { top: model.bounds.y }}
      onPointerDown={begin}
      onPointerMove={move}
      onPointerUp={end}
      onLostPointerCapture={end}
    />
  );
});

const Bar = styled.div<{ $splitsHorizontally?: boolean }>`
  position: absolute;
  z-index: 20;
  touch-action: none;
  box-sizing: border-box;
  transition: background-color 120ms ease-out;
  ${({ $splitsHorizontally, theme }) =>
    $splitsHorizontally
      ? `top: 0; width: 5px; height: 100%; border-left: 1px solid ${theme.chromeBorderColor}; cursor: ew-resize;`
      : 'left: 0; width: 100%; height: 5px; cursor: ns-resize;'}

  &:hover,
  &:active {
    background: ${({ theme }) => theme.uiColor(1)};
  }
`;
