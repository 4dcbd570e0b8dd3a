import { Pos2d } from 'libs/geometry';
import { kLineDropzoneWidth } from './diagram-constants';

export interface LineEnds {
  origin: Pos2d;
  destination: Pos2d;
}

/** Leaves and arrives horizontally. The curve begins at its left end, whichever that is. */
function curveOf({ origin, destination }: LineEnds): readonly [Pos2d, Pos2d, Pos2d, Pos2d] {
  const span = Math.abs(destination.x - origin.x);
  const [from, to] = origin.x <= destination.x ? [origin, destination] : [destination, origin];
  return [from, Pos2d.from(from.x + span, from.y), Pos2d.from(to.x - span, to.y), to];
}

export function pathOfLine(line: LineEnds): string {
  const [from, ...others] = curveOf(line).map(({ x, y }) => `${x} ${y}`);
  return `M ${from} C ${others.join(' ')}`;
}

/** From the origin (0) to the destination (1). */
export function getPointOnLine(line: LineEnds, proportion: number): Pos2d {
  const [a, b, c, d] = curveOf(line);
  const t = a === line.origin ? proportion : 1 - proportion;
  const s = 1 - t;
  const at = (axis: 'x' | 'y') =>
    s ** 3 * a[axis] + 3 * s * s * t * b[axis] + 3 * s * t * t * c[axis] + t ** 3 * d[axis];
  return Pos2d.from(at('x'), at('y'));
}

const kSteps = 32;

/** As near as something must be dragged to be put into the line. */
export function isNearLine(pos: Pos2d, line: LineEnds): boolean {
  for (let step = 0; step <= kSteps; step++) {
    const { x, y } = getPointOnLine(line, step / kSteps);
    if (Math.hypot(x - pos.x, y - pos.y) < kLineDropzoneWidth / 2) return true;
  }
  return false;
}
