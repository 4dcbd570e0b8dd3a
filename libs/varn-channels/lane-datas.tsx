import type { Canvas } from 'libs/varn-canvas/canvas';
import { makeCanvasFromElement } from 'libs/varn-canvas/canvas-access';
import { observer } from 'mobx-react-lite';
import { useLayoutEffect, useRef } from 'react';
import { styled } from 'styled-components';

/** Draws the traces of all lanes on a canvas that it is given. */
export interface DrawsOnCanvas<LanesCanvas = unknown> {
  makeLanesCanvas(canvas: Canvas): LanesCanvas;
  initCanvas(lanesCanvas: LanesCanvas): void;
  /** It has left the page. */
  forgetCanvas(lanesCanvas: LanesCanvas): void;
}

const FillingCanvas = styled.canvas`
  position: absolute;
  top: 0;
  left: 0;
  width: 100%;
  height: 100%;
`;

/** Where the traces appear. It fills its container. */
export const LaneDatas = observer(function LaneDatas<LanesCanvas>({
  lanesData,
  className,
}: {
  lanesData: DrawsOnCanvas<LanesCanvas>;
  className?: string;
}) {
  const element = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => {
    if (!element.current) return undefined;
    const lanesCanvas = lanesData.makeLanesCanvas(makeCanvasFromElement(element.current));
    lanesData.initCanvas(lanesCanvas);
    return () => lanesData.forgetCanvas(lanesCanvas);
  }, [lanesData]);
  return <FillingCanvas className={className} ref={element} />;
});
