import { type ComponentType, useEffect, useState } from 'react';
import { getDisplayName } from './get-display-name';

/** Lets the rest of a view appear first: what is slow to draw comes two animation frames later. */
export const deferredRender =
  () =>
  <P extends { show?: boolean }>(Wrapped: ComponentType<P>): ComponentType<Omit<P, 'show'>> => {
    const DeferredRender = (props: Omit<P, 'show'>) => {
      const [isDue, setIsDue] = useState(false);
      useEffect(() => {
        let frame = requestAnimationFrame(() => {
          frame = requestAnimationFrame(() => setIsDue(true));
        });
        return () => cancelAnimationFrame(frame);
      }, []);
      if (!isDue) return null;
      return (
        <div style={{ position: 'absolute', display: 'flex' }}>
          <Wrapped {...(props as P)} show />
        </div>
      );
    };
    DeferredRender.displayName = `deferredRender(${getDisplayName(Wrapped)})`;
    return DeferredRender;
  };
