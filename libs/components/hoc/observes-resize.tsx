/*
 * Puts a component into a div that fills its parent and hands it the measured size of that div as
 * a prop. The div's ref callback starts a ResizeObserver, whose reports go into state, which draws
 * the component again, and on to onSizeChanged. Until the first report the size is undefined.
 */
import { Size2d } from 'libs/geometry';
import styled from 'libs/varn-styled-components';
import { type ComponentType, useCallback, useRef, useState } from 'react';
import { getDisplayName } from './get-display-name';

/** Tells a component the size of its place, from the first measurement on. The place fills its parent. */
export const observesResize =
  <P extends { className?: string; size?: Size2d }>(onSizeChanged?: (props: P, size: Size2d) => void) =>
  (Wrapped: ComponentType<P>): ComponentType<P> => {
    const ObservesResize = (props: P) => {
      const [size, setSize] = useState<Size2d>();
      // The observer's callback is made once, so it reads the props through this ref; otherwise it
      // would keep reporting those of the first render.
      const latest = useRef(props);
      latest.current = props;

      // The empty dependency list keeps the function the same. With a new one at each render React
      // would detach and observe again, and the report that follows would cause the next render.
      const observe = useCallback((element: HTMLDivElement) => {
        const observer = new ResizeObserver(entries => {
          for (const { contentRect } of entries) {
            const measured = Size2d.create(contentRect.width, contentRect.height).unwrapOr(Size2d.zero);
            setSize(measured);
            onSizeChanged?.(latest.current, measured);
          }
        });
        observer.observe(element);
        // React calls this when the element goes, which ends the reports.
        return () => observer.disconnect();
      }, []);

      return (
        <Place ref={observe} className={props.className}>
          <Wrapped {...props} size={size} />
        </Place>
      );
    };
    ObservesResize.displayName = `observesResize(${getDisplayName(Wrapped)})`;
    return ObservesResize;
  };

const Place = styled.div`
  width: 100%;
  height: 100%;
`;
