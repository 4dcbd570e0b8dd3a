/**
 * For tests of floating elements: the test's page knows no layout, and what has no size counts as scrolled out of view.
 * Gives the window and every element a size, and stands in for the observer of sizes. Returns what ends it.
 */
export function fakeLayout(): () => void {
  const ends = [
    replace(document.documentElement, 'clientWidth', 1000),
    replace(document.documentElement, 'clientHeight', 800),
    replace(Element.prototype, 'getBoundingClientRect', () =>
      DOMRect.fromRect({ x: 100, y: 100, width: 80, height: 20 }),
    ),
    replace(Element.prototype, 'checkVisibility', function (this: Element) {
      return getComputedStyle(this).opacity !== '0';
    }),
    replace(document, 'elementFromPoint', () => null),
    replace(globalThis, 'ResizeObserver', SilentObserver),
  ];
  return () => {
    for (const end of ends) end();
  };
}

class SilentObserver {
  observe(): void {}
  unobserve(): void {}
  disconnect(): void {}
}

function replace(owner: object, name: string, value: unknown): () => void {
  const former = Object.getOwnPropertyDescriptor(owner, name);
  Object.defineProperty(owner, name, { value, configurable: true, writable: true });
  return () => {
    if (former) Object.defineProperty(owner, name, former);
    else Reflect.deleteProperty(owner, name);
  };
}
