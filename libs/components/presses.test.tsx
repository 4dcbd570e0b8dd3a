// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { kActsAtPress } from './acts-at-press';
import { withPopup } from './hoc/with-popup';
import { kOncePerGesture } from './presses';
import { fakeLayout } from './testing/fake-layout';
import { renderInTheme } from './testing/render-in-theme';

const Popup = withPopup()(({ choose }: { choose: () => void }) => (
  <div role="menuitem" tabIndex={-1} onMouseUp={choose}>
    item
  </div>
));

beforeEach(fakeLayout);
beforeEach(() => {
  document.body.innerHTML = '<div id="portal"></div>';
});
afterEach(cleanup);

/** One click of several at the same place, of which the browser counts the number. */
function click(target: Element, detail: number): void {
  for (const act of [fireEvent.pointerDown, fireEvent.mouseDown, fireEvent.mouseUp, fireEvent.click])
    act(target, { detail });
  if (detail === 2) fireEvent.doubleClick(target, { detail });
}

/** A page with a popup whose presses tell what they have reached. */
function Page({ heard, isOpen = false }: { heard: string[]; isOpen?: boolean }) {
  const [isShown, setShown] = useState(isOpen);
  const close = () => setShown(false);
  const hear = ({ type, target }: { type: string; target: EventTarget }) =>
    heard.push(`${type} ${(target as Element).textContent || 'ground'}`);
  return (
    <>
      {/* biome-ignore lint/a11y: the ground of a view */}
      <div data-testid="ground" onMouseDown={hear} onMouseUp={hear} onClick={hear} onDoubleClick={hear}>
        <button type="button">Stop</button>
      </div>
      <button type="button" onClick={() => setShown(true)}>
        Open
        <Popup show={isShown} close={{ onClose: close }} choose={close} />
      </button>
    </>
  );
}
const ground = () => screen.getByTestId('ground');
const cover = () => document.querySelector('[style*="opacity: 0"]') as Element;

test.each([
  ['a menu item', () => screen.getByText('item'), () => screen.getByText('Stop')],
  ['a menu item', () => screen.getByText('item'), ground],
  ['the page beside a popup', cover, ground],
])('the second half of a double click on %s does not reach what lay below', (_, above, below) => {
  const heard: string[] = [];
  renderInTheme(<Page heard={heard} isOpen />);
  click(above(), 1);
  expect(screen.queryByText('item')).toBeNull();
  click(below(), 2);
  expect(heard).toEqual([]);
  click(below(), 1);
  expect(heard).toHaveLength(3);
});

test('a popup that a double click opens stays open, and the next click on its anchor closes it', () => {
  renderInTheme(<Page heard={[]} />);
  click(screen.getByText('Open'), 1);
  const anchorCover = () => screen.getByRole('dialog').previousElementSibling as Element;
  click(anchorCover(), 2);
  expect(screen.queryByText('item')).not.toBeNull();
  click(anchorCover(), 1);
  expect(screen.queryByText('item')).toBeNull();
});

test('who clicks on removes one row after the other', () => {
  const rows = ['first', 'second', 'third'];
  const removed: string[] = [];
  const draw = () => {
    document.body.innerHTML = `<button>${rows[0]}</button>`;
    document.body.querySelector('button')?.addEventListener('click', () => {
      removed.push(rows.shift() as string);
      draw();
    });
  };
  draw();
  click(screen.getByRole('button'), 1);
  click(screen.getByRole('button'), 2);
  expect(removed).toEqual(['first']);
  click(screen.getByRole('button'), 3);
  expect(removed).toEqual(['first', 'second']);
});

test.each([
  ['counts twice on most buttons', {}, 2],
  ['is one click where the next one means something else', kOncePerGesture, 1],
  ['is one click on what opens and closes', { 'aria-expanded': false }, 1],
])('a double click %s', (_, properties, times) => {
  let count = 0;
  renderInTheme(
    <button type="button" {...properties} onClick={() => count++}>
      Press
    </button>,
  );
  for (const detail of [1, 2]) click(screen.getByText('Press'), detail);
  expect(count).toBe(times);
  click(screen.getByText('Press'), 1);
  expect(count).toBe(times + 1);
});

test('what stops a stimulus stops it for who goes on pressing, and does not start it again', () => {
  const happened: string[] = [];
  const draw = (isOn: boolean) => (
    <button
      type="button"
      {...kOncePerGesture}
      {...(isOn && kActsAtPress)}
      onClick={() => {
        happened.push(isOn ? 'stopped' : 'started');
        rerender(draw(!isOn));
      }}
    >
      Press
    </button>
  );
  const { rerender } = renderInTheme(draw(false));
  for (const detail of [1, 2, 3, 3, 3]) click(screen.getByText('Press'), detail);
  expect(happened).toEqual(['started', 'stopped']);
});

test('a button that was disabled at the first half of a double click gets the second one', () => {
  let count = 0;
  const draw = (disabled: boolean) => (
    <button type="button" {...kOncePerGesture} disabled={disabled} onClick={() => count++}>
      Stop
    </button>
  );
  const { rerender } = renderInTheme(draw(true));
  fireEvent.pointerDown(screen.getByText('Stop')); // the browser tells of nothing else
  rerender(draw(false));
  for (const detail of [2, 3]) click(screen.getByText('Stop'), detail);
  expect(count).toBe(1);
});

test('two neighbours that are tapped one right after the other both get their tap', () => {
  const happened: string[] = [];
  renderInTheme(
    <>
      <button type="button" onClick={() => happened.push('Restart')}>
        Restart
      </button>
      <button type="button" onClick={() => happened.push('Stop')}>
        Stop
      </button>
    </>,
  );
  const restart = screen.getByText('Restart');
  document.elementFromPoint = () => restart;
  for (const [detail, button] of [restart, screen.getByText('Stop')].entries()) {
    fireEvent.pointerDown(button, { pointerType: 'touch', clientX: 12 * detail });
    for (const act of [fireEvent.mouseDown, fireEvent.mouseUp, fireEvent.click]) act(button, { detail: 1 });
  }
  expect(happened).toEqual(['Restart', 'Stop']);
});

test.each(['mouse', 'touch'])(
  'a button that is disabled while it makes something makes one for a double click: %s',
  pointerType => {
    let made = 0;
    const draw = (disabled: boolean) => (
      <button type="button" {...kOncePerGesture} disabled={disabled} onClick={() => made++}>
        New
      </button>
    );
    const { rerender } = renderInTheme(draw(false));
    const button = screen.getByText('New');
    const press = () => fireEvent.pointerDown(button, { pointerType });
    /** What the browser sends for a finger only when it is lifted. */
    const end = (detail: number) => {
      if (pointerType === 'touch') fireEvent.mouseDown(button, { detail });
      for (const act of [fireEvent.mouseUp, fireEvent.click]) act(button, { detail });
    };
    press();
    if (pointerType === 'mouse') fireEvent.mouseDown(button, { detail: 1 });
    end(1);
    rerender(draw(true));
    press();
    rerender(draw(false));
    end(2);
    expect(made).toBe(1);
  },
);

test.each(['mouse', 'touch'])(
  'a press on a label reaches its control, also when it has moved the label: %s',
  pointerType => {
    let count = 0;
    renderInTheme(
      <>
        <label htmlFor="it">Its label</label>
        <button id="it" type="button" onClick={() => count++} />
      </>,
    );
    const label = screen.getByText('Its label');
    fireEvent.pointerDown(label, { pointerType, clientX: 300 }); // where no other test has pressed
    fireEvent.mouseDown(label, { detail: 1 });
    label.getBoundingClientRect = () => new DOMRect(0, 9, 20, 20);
    fireEvent.mouseUp(label, { detail: 1 });
    fireEvent.click(screen.getByRole('button'), { detail: 1 }); // as the browser makes it of the label's
    expect(count).toBe(1);
  },
);

test.each([
  ['a click on what was moved away as the hand came down', 'mouse', 120, ['Restart']],
  ['a tap on what vanishes before the finger is lifted', 'touch', 420, []],
])('%s never reaches what lies there by then', (_, pointerType, clientX, expected) => {
  const happened: string[] = [];
  const names = ['Restart', 'Stop'];
  document.body.innerHTML = names.map(name => `<button>${name}</button>`).join('');
  const [restart, stop] = screen.getAllByRole('button');
  for (const button of [restart, stop]) button.addEventListener('click', () => happened.push(button.textContent));
  const place = { clientX, clientY: 110, detail: 1 };
  fireEvent.pointerDown(restart, { ...place, pointerType });
  if (pointerType === 'touch') restart.remove();
  else restart.getBoundingClientRect = () => new DOMRect(300, 100, 80, 20);
  fireEvent.mouseDown(pointerType === 'touch' ? stop : restart, place);
  fireEvent.mouseUp(stop, place);
  fireEvent.click(pointerType === 'touch' ? stop : document.body, place);
  expect(happened).toEqual(expected);
});

test('taps that a busy page hears of all at once each get their click', () => {
  const happened: string[] = [];
  const names = ['Restart', 'Stop'];
  renderInTheme(
    <div>
      {names.map(name => (
        <button key={name} type="button" onClick={() => happened.push(name)}>
          {name}
        </button>
      ))}
    </div>,
  );
  const tell = (time: number, name: string, event: Event) => {
    Object.defineProperty(event, 'timeStamp', { value: time });
    fireEvent(screen.getByText(name), event);
  };
  const kinds = { bubbles: true, cancelable: true, detail: 1 };
  for (const [at, name] of names.entries()) {
    tell(100 * at, name, new PointerEvent('pointerdown', { ...kinds, pointerType: 'touch', clientX: 50 * at }));
  }
  for (const [at, name] of names.entries()) {
    for (const type of ['mousedown', 'mouseup', 'click']) tell(100 * at + 50, name, new MouseEvent(type, kinds));
  }
  expect(happened).toEqual(names);
});
