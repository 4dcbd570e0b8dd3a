/** Arcs as parts of SVG paths, from where the path has come to. */
import type { Pos2d } from 'libs/geometry';

/** A quarter of an ellipse, clockwise. */
export function cornerArc(from: Pos2d, to: Pos2d, additionalRadius = 0): string {
  const rx = Math.abs(from.x - to.x) + additionalRadius;
  const ry = Math.abs(from.y - to.y) + additionalRadius;
  return `A ${rx} ${ry} 0 0 1 ${to.x} ${to.y}`;
}

/** Half an ellipse between two points above each other. Drawn downwards it stands out to the side that is named. */
export function arc(from: Pos2d, to: Pos2d, directionOut: 'left' | 'right', width: number): string {
  return `A ${width} ${Math.abs(from.y - to.y) / 2} 0 0 ${directionOut === 'right' ? 1 : 0} ${to.x} ${to.y}`;
}
