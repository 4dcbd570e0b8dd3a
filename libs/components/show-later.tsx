import { type ComponentType, lazy, Suspense } from 'react';

/** A component whose module is loaded when it is first shown, so that the window starts sooner. */
export function showLater<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  const Part = lazy(async () => ({ default: await load() })) as unknown as ComponentType<Props>;
  return props => (
    <Suspense fallback={null}>
      <Part {...props} />
    </Suspense>
  );
}
