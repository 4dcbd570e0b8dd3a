// @vitest-environment jsdom
import { act, cleanup, screen } from '@testing-library/react';
import type { Size2d } from 'libs/geometry';
import { useContext, useRef } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { renderInTheme } from '../testing/render-in-theme';
import { useResizeObserver, useResizeObserverWithRef } from '../use-resize-observer';
import { deferredRender } from './deferred-render';
import { observesResize } from './observes-resize';
import { ResizableContext, resizable } from './resizable';
import { withDelayLoad } from './with-delay-load';

/** Stands in for the browser's, which knows no layout here. */
class FakeObserver {
  /**
   * Static, so it outlives a single test: an observer that is not disconnected would go on being
   * reported to in the next one.
   */
  static readonly active = new Set<FakeObserver>();
  constructor(private readonly report: (entries: { contentRect: object }[]) => void) {}
  /**
   * The element is ignored; being in the set is all that counts, and resize reports the same size
   * to every active observer.
   */
  observe = () => FakeObserver.active.add(this);
  disconnect = () => FakeObserver.active.delete(this);
  /**
   * Wrapped in act so that the state set by the reports is already drawn when the next assertion
   * runs.
   */
  static resize = (width: number, height: number) =>
    act(() => {
      for (const observer of FakeObserver.active) observer.report([{ contentRect: { width, height } }]);
    });
}

beforeEach(() => {
  vi.stubGlobal('ResizeObserver', FakeObserver);
});
afterEach(() => {
  // Unmounting comes first, while the stubbed observer and any fake timers are still there for
  // what the components undo.
  cleanup();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const Content = ({ size }: { name: string; size?: Size2d }) => <b>{size ? `${size.w} x ${size.h}` : 'unknown'}</b>;

test('content hears of the size of its place until it goes', () => {
  const onSizeChanged = vi.fn();
  const Observing = observesResize(onSizeChanged)(Content);
  const { unmount } = renderInTheme(<Observing name="lane" />);
  expect(screen.getByText('unknown')).toBeTruthy();
  FakeObserver.resize(300, 40);
  expect(screen.getByText('300 x 40')).toBeTruthy();
  // The callback gets the props given to the wrapper, without the size that is added for the
  // content.
  expect(onSizeChanged).toHaveBeenCalledExactlyOnceWith({ name: 'lane' }, expect.objectContaining({ w: 300 }));
  expect(Observing.displayName).toBe('observesResize(Content)');
  unmount();
  expect(FakeObserver.active.size).toBe(0);
});

function View({ isShown }: { isShown: boolean }) {
  // A ref object changes without telling anyone, whereas React calls the setter of the other hook
  // as soon as its element is there. Both elements are missing from the first render to bring out
  // this difference.
  const reference = useRef<HTMLDivElement>(null);
  const byReference = useResizeObserverWithRef(reference);
  const [size, setElement] = useResizeObserver();
  return (
    <>
      {isShown && <div ref={reference} />}
      {isShown && <div ref={setElement} />}
      <b>{`${size.width} ${byReference.width}`}</b>
    </>
  );
}

test('an element that comes later is measured through the setter and missed through a reference', () => {
  const { rerender } = renderInTheme(<View isShown={false} />);
  expect(screen.getByText('undefined undefined')).toBeTruthy();
  rerender(<View isShown />);
  // No resize was reported yet: the 0 is there as soon as the setter has the element, in a page
  // without layout.
  expect(screen.getByText('0 undefined')).toBeTruthy();
  FakeObserver.resize(120, 10);
  expect(screen.getByText('120 undefined')).toBeTruthy();
});

/**
 * React draws nothing for a bare boolean, hence the conversion to text.
 */
const Inner = () => <b>{String(useContext(ResizableContext))}</b>;
const Outer = resizable()((_: { resizing?: boolean }) => <Inner />);

test('what stands below a resize knows of it', () => {
  renderInTheme(
    <>
      <Inner />
      <Outer resizing />
    </>,
  );
  expect(screen.getAllByText(/true|false/).map(element => element.textContent)).toEqual(['false', 'true']);
});

// The option belongs to the wrapper and delayMs to the single element. The rows show that an
// option of 0 still waits, while a delayMs of 0 wins over the option and does not.
test.each([
  { option: 5000, delayMs: undefined, waits: 5000 },
  { option: 0, delayMs: undefined, waits: 100 },
  { option: 5000, delayMs: 0, waits: 0 },
])('expensive content comes after its delay: %j', ({ option, delayMs, waits }) => {
  vi.useFakeTimers();
  const Delayed = withDelayLoad(option)(() => <b>expensive</b>);
  renderInTheme(<Delayed delayMs={delayMs} />);
  // Stops 20 ms early and then goes 40 ms past the delay: for 5000 it looks at 4980 and 5040. For
  // a wait of 0 the clock stays at 0, where the progress bar still has to show.
  act(() => vi.advanceTimersByTime(Math.max(0, waits - 20)));
  expect([screen.queryByText('expensive'), screen.queryByRole('progressbar')]).toEqual([null, expect.anything()]);
  act(() => vi.advanceTimersByTime(60));
  expect(screen.getByText('expensive')).toBeTruthy();
});

test('a view that is slow to draw comes with the second frame', () => {
  vi.useFakeTimers();
  const Deferred = deferredRender()(({ show }: { show?: boolean }) => <b>{show && 'slow'}</b>);
  renderInTheme(<Deferred />);
  // The first frame must pass without the content, so a wrapper that waited for one frame would
  // fail here.
  act(() => vi.advanceTimersToNextFrame());
  expect(screen.queryByText('slow')).toBeNull();
  act(() => vi.advanceTimersToNextFrame());
  expect(screen.getByText('slow')).toBeTruthy();
});
