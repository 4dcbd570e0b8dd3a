import { getActiveTheme } from 'app/theme/active-theme';
import styled from 'libs/varn-styled-components';
import { placedBy } from '../placed-by';
import type { TimeAxisModel } from '../time-axis/models/time-axis';

/** Hairlines through all lanes at the labels of the time axis. One row of pixels, drawn out to the height of the lanes. */
export const TimeGrid = ({ timeAxis }: { timeAxis: TimeAxisModel }) => (
  <Row
    height={1}
    ref={placedBy<HTMLCanvasElement>(canvas => {
      const ratio = globalThis.devicePixelRatio || 1;
      const width = Math.round(timeAxis.widthPixels * ratio);
      if (canvas.width !== width) canvas.width = width;
      const context = canvas.getContext('2d');
      if (!context) return;
      context.clearRect(0, 0, width, 1);
      context.fillStyle = getActiveTheme().chartGrid;
      for (const { position } of timeAxis.labels) {
        context.fillRect(Math.round(position) * ratio, 0, Math.max(1, Math.round(ratio)), 1);
      }
    })}
  />
);

const Row = styled.canvas`
  position: absolute;
  top: 0;
  left: 0;
  width: 100%;
  height: 100%;
  /* Smoothed, the row would take the browser longer than all traces where there is no graphics card. */
  image-rendering: pixelated;
`;
