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

const kSteps = 32;

/** As near as something must be dragged to be put into the line. */
export function isNearLine(pos: Pos2d, line: LineEnds): boolean {
  const [a, b, c, d] = curveOf(line);
  for (let step = 0; step <= kSteps; step++) {
    const t = step / kSteps;
    const s = 1 - t;
    const at = (axis: 'x' | 'y') =>
      s ** 3 * a[axis] + 3 * s * s * t * b[axis] + 3 * s * t * t * c[axis] + t ** 3 * d[axis];
    if (Math.hypot(at('x') - pos.x, at('y') - pos.y) < kLineDropzoneWidth / 2) return true;
  }
  return false;
}
