/*
 * Places a component in an absolutely positioned box, so `bounds` count from the nearest
 * positioned ancestor.
 */
import type { ComponentType } from 'react';

interface Bounds {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** Pins a component to a rectangle in pixels. */
export const withSizedContent =
  () =>
  <P extends { bounds: Bounds; show?: boolean }>(Wrapped: ComponentType<P>): ComponentType<P> =>
  props => {
    const { x, y, w, h } = props.bounds;
    // `show` follows the spread, so the component gets false whatever the caller passed.
    return (
      <div style={{ position: 'absolute', display: 'flex', left: x, top: y, width: w, height: h }}>
        <Wrapped {...props} show={false} />
      </div>
    );
  };
