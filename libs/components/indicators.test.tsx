// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { setHost } from 'shell/host/current-host';
import type { Host } from 'shell/host/host';
import { afterEach, expect, test, vi } from 'vitest';
import { CircularProgressView, determineLabelPosition } from './circular-progress-view';
import DetachedScrollbar from './detached-scrollbar';
import { ErrorBoundary } from './error-boundary';
import Hyperlink from './hyperlink';
import { IconBadge, IconWithBadge } from './icon-with-badge';
import { InlineWarning } from './inline-warning';
import { KeyCombo } from './keycombo';
import { OpenFileButton } from './open-file-button';
import { Spinner } from './spinner-new';
import { determineLogoPixelSize } from './tarvix-logo';
import { renderInTheme } from './testing/render-in-theme';

// The queries of `screen` search the whole document, so a progress bar left over from one row
// would make getByRole find two in the next and throw.
afterEach(cleanup);

// The rows sit on both sides of a step: 24 pixels still have a ring of 1, 25 already one of 2. All
// of them fit one pixel for every 24 begun, as 97 / 24 is just over 4 and gives 5.
test.each([
  [undefined, 18, 1],
  [24, 24, 1],
  [25, 25, 2],
  [49, 49, 3],
  [97, 97, 5],
])('a spinner of %s pixels is %i wide, with rings of %i', (sizeInPixels, size, thickness) => {
  renderInTheme(<Spinner sizeInPixels={sizeInPixels} />);
  const spinner = screen.getByRole('progressbar');
  expect(spinner.style.width).toBe(`${size}px`);
  expect((spinner.firstChild as HTMLElement).style.borderWidth).toBe(`${thickness}px`);
});

// Progress is held between 0 and 100 and loses its fraction, so 1.9 reads 1%. Where that leaves 0,
// the text still says 0% but aria-valuenow is missing, hence the null.
test.each([
  [150, '100%', '100'],
  [1.9, '1%', '1'],
  [0.7, '0%', null],
  [-5, '0%', null],
])('progress %d shows %s', (progress, text, value) => {
  renderInTheme(<CircularProgressView progress={progress} size={78} labelPosition="center" labelPrefix="Copy" />);
  expect(screen.getByText(text)).toBeTruthy();
  expect(screen.getByRole('progressbar').getAttribute('aria-valuenow')).toBe(value);
});

// At size 10 a plain "center" gives up its label, while the two combined requests fall back to the
// side they name. At 33 the centre is large enough.
test('a label that does not fit into the ring goes where its request says', () => {
  const small = ['center', 'centerOrBottom', 'centerOrRight', 'right', 'none'] as const;
  expect(small.map(wanted => determineLabelPosition(wanted, 10))).toEqual(['none', 'bottom', 'right', 'right', 'none']);
  expect(determineLabelPosition('centerOrBottom', 33)).toBe('center');
});

// The first row pins the defaults. `as const` keeps the logo types and sizes as literals instead
// of widening them to string, and toMatchObject lets the result carry further fields.
test.each([
  [{}, [137, 137]],
  [{ logoType: 'VerticalRGB', size: 'sm' }, [104, 110]],
  [{ logoType: 'HorizontalRGB', size: 'xs' }, [28, 7]],
] as const)('the logo with %j', (properties, [width, height]) => {
  expect(determineLogoPixelSize(properties)).toMatchObject({ width, height });
});

// A third of 56 is cut to 18, and a third of 30 would be 9, so the minimum applies. The last badge
// has both an icon and a text, and its text must not appear.
test('a badge takes a third of its icon, and never less than 13 pixels', () => {
  const { container } = renderInTheme(
    <>
      <IconWithBadge mainIconId="vki-edit" mainIconSize={56} badge={{ badgeTextValue: '1' }} />
      <IconWithBadge mainIconId="vki-edit" mainIconSize={30} badge={{ badgeTextValue: '2' }} />
      <IconBadge badgeIconId="vki-tick" badgeTextValue="3" />
    </>,
  );
  expect(['1', '2'].map(text => screen.getByText(text).parentElement?.style.width)).toEqual(['18px', '13px']);
  expect(screen.queryByText('3')).toBeNull();
  expect(container.querySelector('.vki-tick')).toBeTruthy();
});

// Absent and empty messages differ: without the property no text is drawn, with an empty array the
// word "Error" stands there.
test('an inline warning without messages keeps only its room', () => {
  const { container, rerender } = renderInTheme(<InlineWarning showWarning />);
  expect(container.textContent).toBe('');
  rerender(<InlineWarning showWarning messages={[]} />);
  expect(container.textContent).toBe('Error');
});

test('a key combination shows a plus between its keys', () => {
  const { container } = renderInTheme(<KeyCombo keyNames={['Ctrl', 'Shift', 'A']} size="small" />);
  expect(container.textContent).toBe('Ctrl+Shift+A');
});

test('a link opens outside, whichever button is used', () => {
  const openOutside = vi.fn(async () => undefined);
  // The link hands its address to the current host, so a host with this one method is enough here.
  setHost({ openOutside } as Partial<Host> as Host);
  renderInTheme(<Hyperlink href="https://example.org/">Notes</Hyperlink>);
  const link = screen.getByRole('link', { name: 'Notes' });
  // False: the page's own navigation was cancelled.
  expect(fireEvent.click(link)).toBe(false);
  // A middle click arrives as auxclick, not as click. The event has to bubble to reach React's
  // listener at the root, and has to be cancelable, or preventDefault would have no effect and the
  // result would be true.
  expect(fireEvent(link, new MouseEvent('auxclick', { button: 1, bubbles: true, cancelable: true }))).toBe(false);
  expect(openOutside.mock.calls).toEqual([['https://example.org/'], ['https://example.org/']]);
});

// A name of 40 characters stays whole, and from 41 on it is cut to 40 with three dots. Sizes count
// in thousands, so 999 is still in bytes and 1000 is 1.00kB. A space within the name becomes a
// non-breaking one.
test.each([
  ['a'.repeat(40), 999, `${'a'.repeat(40)} 999 bytes`],
  ['a'.repeat(41), 1000, `${'a'.repeat(40)}... 1.00kB`],
  ['my file.zip', 1_500_000, 'my\u00a0file.zip 1.50MB'],
])('the card of the file %s', (name, size, text) => {
  // The size comes from the host's status, so the host must be set before the card is drawn. Of
  // the path only the last part is expected in the text.
  setHost(partialImpl<Host>({ facts: { system: 'linux' }, status: () => ({ size }) }));
  const { container } = renderInTheme(<OpenFileButton filePath={`/data/${name}`} icon="" onClick={() => undefined} />);
  expect(container.textContent).toBe(text);
});

// Both ways to fail, a status of undefined and one that throws, must end in empty markup, and the
// exception must not escape from rendering.
test('a file that is not there, or cannot be reached, has no card', () => {
  for (const status of [
    () => undefined,
    () => {
      throw new Error('EACCES');
    },
  ]) {
    setHost(partialImpl<Host>({ facts: { system: 'linux' }, status }));
    const { container } = renderInTheme(<OpenFileButton filePath="/gone" icon="" onClick={() => undefined} />);
    expect(container.innerHTML).toBe('');
  }
});

/**
 * It throws while rendering, because an error boundary does not catch what is thrown in an event
 * handler.
 */
const Failing = () => {
  throw new Error('no signal');
};

test('a failing view is replaced, and the log hears why', () => {
  // React itself reports errors caught by a boundary on the console, which would clutter the
  // test's output.
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const logged: string[] = [];
  renderInTheme(
    <>
      <ErrorBoundary errorComponent={error => <b>{error.message}</b>} logFunc={text => logged.push(text)}>
        <Failing />
      </ErrorBoundary>
      <i>the rest</i>
    </>,
  );
  // getByText throws when it finds nothing, so the two lookups are the real check. The second
  // shows that a sibling outside the boundary survives.
  expect([screen.getByText('no signal'), screen.getByText('the rest')]).toHaveLength(2);
  expect(logged[0]).toContain('no signal');
});

test('a detached scroll bar follows its owner and reports only the user', () => {
  const heard: [number, boolean][] = [];
  const draw = (position: number, isFromItself = false) => (
    <DetachedScrollbar
      direction="horizontal"
      position={position}
      max={1000}
      positionChangeWasFromItself={isFromItself}
      onScroll={(offset, isBeforeFirstUpdate) => heard.push([offset, isBeforeFirstUpdate])}
    />
  );
  const { container, rerender } = renderInTheme(draw(10.4));
  const bar = container.firstElementChild as HTMLElement;
  // jsdom has no layout and sends no scroll event when scrollLeft is set, so the event is fired by
  // hand.
  const scrollTo = (offset: number) => {
    bar.scrollLeft = offset;
    fireEvent.scroll(bar);
  };
  expect(bar.scrollLeft).toBe(10.4);
  // 10 differs from 10.4 only by rounding and is not reported. 200 is, with true, since the bar
  // has not been updated after its first drawing; the rerender below turns that flag to false.
  scrollTo(10);
  scrollTo(200);
  rerender(draw(10.4));
  scrollTo(300);
  expect(heard).toEqual([
    [200, true],
    [300, false],
  ]);
  // A position marked as coming from the bar itself does not move it, so it stays at 300 instead
  // of 500. The next one, without the mark, does.
  rerender(draw(500, true));
  expect(bar.scrollLeft).toBe(300);
  rerender(draw(600));
  expect(bar.scrollLeft).toBe(600);

  // Where there is more room the browser pushes a bar back, until its range has grown, too.
  heard.length = 0;
  vi.spyOn(bar, 'clientWidth', 'get').mockReturnValue(700);
  // With 700 of 1000 visible only 300 remain to scroll, so a bar that should stand at 600 is
  // pushed to 300. That event is not the user's and stays unreported.
  scrollTo(300);
  expect(heard).toEqual([]);
  // After such a push the wanted 600 is restored even though the change is marked as the bar's
  // own. The 200 that follows lies short of the end at 300, so it counts as the user's.
  rerender(draw(600, true));
  expect(bar.scrollLeft).toBe(600);
  scrollTo(200);
  expect(heard).toEqual([[200, false]]);
});
