/** The size of an element of the component, in pixels; empty until it was measured. */
import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';

export interface ElementSize {
  width?: number;
  height?: number;
}

function observe(element: Element, onSize: (size: ElementSize) => void): () => void {
  const observer = new ResizeObserver(entries => {
    for (const { contentRect } of entries) onSize({ width: contentRect.width, height: contentRect.height });
  });
  observer.observe(element);
  return () => observer.disconnect();
}

/** For the element given to the setter, which serves as its `ref`. The first size is known before the first drawing. */
export function useResizeObserver(): [size: ElementSize, setElement: (element: Element | null) => void] {
  const [size, setSize] = useState<ElementSize>({});
  const [element, setElement] = useState<Element | null>(null);
  useLayoutEffect(() => {
    if (!element) return;
    const { width, height } = element.getBoundingClientRect();
    setSize({ width, height });
    return observe(element, setSize);
  }, [element]);
  return [size, setElement];
}

/** For a reference that holds its element when the component is first shown; a later element is not seen. */
export function useResizeObserverWithRef(reference: RefObject<Element | null>): ElementSize {
  const [size, setSize] = useState<ElementSize>({});
  useEffect(() => (reference.current ? observe(reference.current, setSize) : undefined), []);
  return size;
}
