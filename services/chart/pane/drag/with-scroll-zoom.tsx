import { kDraggedByFingers } from 'libs/components/finger-drags';
import { isStill } from 'libs/varn-dom/still-hand';
import { type ComponentType, type CSSProperties, type MouseEvent as ReactMouseEvent, useEffect, useRef } from 'react';
import { ScrollOrZoom } from './scroll-or-zoom';

/** Fast drags with a locked pointer sometimes report a jump in the other direction. */
const POINTER_LOCK_MAX_MOVEMENT = 150;

export interface ScrollZoomProps {
  onVarnDragStart?: ((event: ReactMouseEvent) => void) | undefined;
  onVarnDragEnd?: ((event: MouseEvent) => void) | undefined;
  /** In pixels, as all movements. */
  onVarnDragScroll?: ((movement: number) => void) | undefined;
  onVarnDragZoom?: ((movement: number) => void) | undefined;
}

const kFill: CSSProperties = { width: '100%', height: '100%' };

/**
 * Makes a component a surface on which a drag along one axis scrolls and along the other one zooms: "horizontal" scrolls
 * sideways. A drag begins once the hand is no longer still, so that a click changes nothing. The pointer is locked meanwhile, so
 * that no border of the screen ends the drag; where the platform refuses that, the drag goes on while the button is held.
 */
export const withScrollZoom =
  (orientation: 'horizontal' | 'vertical', supportsDoubleClick = false) =>
  <Props extends object>(Wrapped: ComponentType<Props>) => {
    function WithScrollZoom(props: Props & ScrollZoomProps) {
      const { onVarnDragStart, onVarnDragEnd, onVarnDragScroll, onVarnDragZoom, ...passedOn } = props;
      const container = useRef<HTMLDivElement>(null);
      const stopListening = useRef<() => void>(undefined);
      // A drag outlives the render in which it began.
      const latest = useRef<ScrollZoomProps>({});
      latest.current = { onVarnDragEnd, onVarnDragScroll, onVarnDragZoom };

      useEffect(
        () => () => {
          if (stopListening.current) document.exitPointerLock?.();
          stopListening.current?.();
        },
        [],
      );

      const onMouseDown = (downEvent: ReactMouseEvent) => {
        const drag = new ScrollOrZoom();
        let isClick = true;
        let x = 0;
        let y = 0;
        const listening = new AbortController();
        stopListening.current?.();
        stopListening.current = () => {
          listening.abort();
          stopListening.current = undefined;
        };

        const onMove = ({ movementX, movementY }: MouseEvent) => {
          if (Math.max(Math.abs(movementX), Math.abs(movementY)) > POINTER_LOCK_MAX_MOVEMENT) return;
          x = isClick ? x + movementX : movementX;
          y = isClick ? y + movementY : movementY;
          isClick &&= isStill(x, y);
          if (isClick) return;
          // A pointer that is locked at the press would have no second click.
          if (supportsDoubleClick) lockPointer(container.current);
          const { onVarnDragScroll: scroll, onVarnDragZoom: zoom } = latest.current;
          const state = drag.move(x, y);
          if (state === 'zooming') orientation === 'horizontal' ? zoom?.(y) : scroll?.(-y);
          if (state === 'scrolling') orientation === 'horizontal' ? scroll?.(x) : zoom?.(x);
        };
        const onUp = (upEvent: MouseEvent) => {
          document.exitPointerLock?.();
          stopListening.current?.();
          latest.current.onVarnDragEnd?.(upEvent);
        };
        document.addEventListener('mousemove', onMove, { signal: listening.signal });
        document.addEventListener('mouseup', onUp, { signal: listening.signal });

        if (!supportsDoubleClick) lockPointer(container.current);
        onVarnDragStart?.(downEvent);
      };

      return (
        // biome-ignore lint/a11y/noStaticElementInteractions: a drag with the pointer; keys scroll and zoom the chart itself
        <div {...kDraggedByFingers} ref={container} style={kFill} onMouseDown={onMouseDown}>
          <Wrapped style={kFill} {...(passedOn as unknown as Props)} />
        </div>
      );
    }
    WithScrollZoom.displayName = `withScrollZoom(${Wrapped.displayName ?? Wrapped.name})`;
    return WithScrollZoom;
  };

function lockPointer(element: HTMLElement | null): void {
  if (!element?.requestPointerLock || document.pointerLockElement === element) return;
  // Older browsers answer nothing.
  Promise.resolve(element.requestPointerLock()).catch(() => {});
}
