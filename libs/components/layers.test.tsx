// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { kActsAtPress } from './acts-at-press';
import { FocusInput } from './focus-input';
import { ModalType } from './hoc/modal-size';
import { withModal } from './hoc/with-modal';
import { withPopup } from './hoc/with-popup';
import { withUpdateActivePopup } from './hoc/with-update-active-popup';
import { fakeLayout } from './testing/fake-layout';
import { renderInTheme } from './testing/render-in-theme';

const Content = ({ children, name }: { children?: ReactNode; name?: string }) => (
  <div>
    {name}
    {children}
  </div>
);
const Popup = withPopup()(Content);
const Dialog = withModal(50, { type: ModalType.Centered, width: 300, height: 200 })(Content);

let store: UIStore;
let restore: () => void;
beforeEach(fakeLayout);
beforeEach(() => {
  document.body.innerHTML = '<div id="portal"></div><div id="notification-portal"></div>';
  store = new UIStore({ getProjectManager: () => undefined, getWindowManager: () => window });
  store.setAppStatus(AppStatus.Ready);
  restore = setUIStore(store);
});
afterEach(() => {
  cleanup();
  restore();
});

const closer = () => {
  const onClose = vi.fn();
  return { onClose, close: { onClose } };
};

test('Escape goes to the layer that opened last, once, and to nobody else', async () => {
  const [dialog, popup, hint] = [closer(), closer(), vi.fn()];
  const shortcut = vi.fn((event: KeyboardEvent) => event.defaultPrevented);
  window.addEventListener('keydown', shortcut);
  const draw = (hasPopup: boolean) => (
    <>
      <Dialog show close={dialog.close}>
        <Popup show={hasPopup} close={popup.close} name="inner" />
        <Popup show passthroughMouseEvents name="hint" />
      </Dialog>
    </>
  );
  const { rerender } = renderInTheme(draw(true));
  fireEvent.keyDown(document.body, { key: 'Escape' });
  fireEvent.keyDown(document.body, { key: 'Escape', repeat: true });
  fireEvent.keyUp(document.body, { key: 'Escape' });
  expect([popup.onClose.mock.calls, dialog.onClose.mock.calls]).toEqual([[[true]], []]);
  expect(shortcut).toHaveReturnedWith(true);

  rerender(draw(false));
  await userEvent.keyboard('{Escape}');
  expect([popup.onClose.mock.calls.length, dialog.onClose.mock.calls]).toEqual([1, [[true]]]);
  expect(hint).not.toHaveBeenCalled();
  window.removeEventListener('keydown', shortcut);
});

test('a field may take the key when it goes down or when it comes up', async () => {
  const { close, onClose } = closer();
  renderInTheme(
    <Dialog show close={close}>
      <input aria-label="down" onKeyDown={event => event.preventDefault()} />
      <input aria-label="up" onKeyUp={event => event.stopPropagation()} />
      <input aria-label="none" />
    </Dialog>,
  );
  for (const [name, closes] of Object.entries({ down: 0, up: 0, none: 1 })) {
    screen.getByLabelText(name).focus();
    await userEvent.keyboard('{Escape}');
    expect([name, onClose.mock.calls.length]).toEqual([name, closes]);
  }
});

test('Escape leaves a dialog alone without a project, and while calculations keep the key', async () => {
  const { close, onClose } = closer();
  const draw = (inside?: ReactNode, beside?: ReactNode) => (
    <>
      <Dialog show close={close}>
        {inside}
      </Dialog>
      {beside}
    </>
  );
  const { rerender } = renderInTheme(draw());
  store.setAppStatus(AppStatus.NoProject);
  await userEvent.keyboard('{Escape}');
  store.setAppStatus(AppStatus.Ready);
  rerender(draw(<i className="custom-calculation-builder__GraphContainer-sc-1 x" />));
  await userEvent.keyboard('{Escape}');
  rerender(draw(undefined, <section aria-labelledby="Calculation Info" />));
  await userEvent.keyboard('{Escape}');
  expect(onClose).not.toHaveBeenCalled();
  rerender(draw());
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
});

test('a press outside closes a popup that lets it through, but not from a popup above it', async () => {
  const [outer, inner] = [closer(), closer()];
  renderInTheme(
    <>
      <button type="button">page</button>
      <Popup show passthroughMouseEvents close={outer.close}>
        <Popup show passthroughMouseEvents close={inner.close} name="inner" />
        outer
      </Popup>
    </>,
  );
  await userEvent.click(screen.getByText('inner'));
  expect([outer.onClose.mock.calls, inner.onClose.mock.calls]).toEqual([[], []]);
  await userEvent.click(screen.getByText('outer'));
  expect([outer.onClose.mock.calls, inner.onClose.mock.calls]).toEqual([[], [[false]]]);
  await userEvent.click(screen.getByText('page'));
  expect(outer.onClose.mock.calls).toEqual([[false]]);
});

test.each([true, false])(
  'what is typed in a popup is taken by a press outside, passed through or not: %s',
  async passes => {
    const heard: string[] = [];
    const draw = (show: boolean) => (
      <>
        <button type="button">page</button>
        <Popup show={show} passthroughMouseEvents={passes} close={{ onClose: () => rerender(draw(false)) }}>
          <FocusInput initialValue="ECG" commitOnUnmount={false} onValueCommitted={text => heard.push(text)} />
        </Popup>
      </>
    );
    const { rerender } = renderInTheme(draw(true));
    await userEvent.type(screen.getByRole('textbox'), ' 2');
    const cover = document.querySelector('[style*="opacity: 0"]') as Element;
    await userEvent.click(passes ? screen.getByText('page') : cover);
    expect([heard, screen.queryByRole('textbox')]).toEqual([['ECG 2'], null]);
  },
);

test('a dialog can be answered by key after a press beside it', async () => {
  const answer = vi.fn();
  renderInTheme(
    <Dialog show>
      <button type="button" ref={element => element?.focus()} onClick={answer}>
        OK
      </button>
    </Dialog>,
  );
  await userEvent.click(screen.getByRole('dialog').parentElement?.previousElementSibling as Element);
  await userEvent.keyboard('{Enter}');
  expect(answer).toHaveBeenCalledOnce();
});

const Failing = () => {
  throw new TypeError('No signal');
};

test('content that fails says so inside the open popup', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  renderInTheme(
    <Popup show name="around it">
      <Failing />
    </Popup>,
  );
  for (const text of ['around it', 'Unexpected Error', 'TypeError', 'No signal']) screen.getByText(text);
  logged.mockRestore();
});

test('a popup is listed among the active ones while it is shown, and a modal one ignores presses outside', async () => {
  const Listed = withUpdateActivePopup({ type: 'units', dismissibleByOverlay: false })(
    ({ show, onClose, isModal }: { show?: boolean; onClose(): void; isModal(): boolean }) => (
      <Popup show={show} isModal={isModal} close={{ onClose, button: true }} name="units" />
    ),
  );
  const onClose = vi.fn();
  const { rerender } = renderInTheme(<Listed show onClose={onClose} />);
  expect(store.isAModalPopupActive).toBe(true);
  const overlay = screen.getByRole('dialog').parentElement?.parentElement?.previousElementSibling;
  await userEvent.click(overlay as Element);
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.click(screen.getByRole('button', { name: 'Close' }));
  expect([onClose.mock.calls.length, store.activePopups]).toEqual([1, []]);
  rerender(<Listed onClose={onClose} />);
  rerender(<Listed show onClose={onClose} />);
  expect(store.activePopups.length).toBe(1);
  act(() => cleanup());
  expect(store.activePopups).toEqual([]);
});

test('the stacking order belongs to the whole layer and goes back with any popup', () => {
  const root = document.getElementById('portal') as HTMLElement;
  const draw = (isSecond: boolean) => (
    <>
      <Popup show zIndex={100100} />
      {isSecond && <Popup show />}
    </>
  );
  const { rerender } = renderInTheme(draw(true));
  expect(root.style.zIndex).toBe('100100');
  rerender(<i />);
  expect([root.style.zIndex, root.childElementCount]).toEqual(['100000', 0]);
});

test.each(['Stop', 'Its label'])(
  'a button that stops something acts once, before the press ends the typing in a field: %s',
  async pressed => {
    const happened: string[] = [];
    renderInTheme(
      <>
        <input onBlur={() => happened.push('handed over')} />
        <label htmlFor="stop">Its label</label>
        <button id="stop" type="button" onClick={() => happened.push('stopped')} {...kActsAtPress}>
          Stop
        </button>
      </>,
    );
    const user = userEvent.setup();
    await user.type(screen.getByRole('textbox'), '9');
    await user.click(screen.getByText(pressed));
    expect(happened).toEqual(['stopped', 'handed over']);
    screen.getByRole('button').focus();
    await user.keyboard('{Enter}');
    expect(happened).toHaveLength(3);
  },
);

test('a press beside a popup closes it, and acts only on what must not wait', () => {
  const [popup, stop, other] = [closer(), vi.fn(), vi.fn()];
  renderInTheme(
    <>
      <button type="button" onClick={stop} {...kActsAtPress}>
        Stop
      </button>
      <button type="button" onClick={other}>
        Other
      </button>
      <Popup show close={popup.close} name="message" />
    </>,
  );
  const overlay = document.querySelector('[style*="opacity: 0"]') as Element;
  const place = (element: Element, left: number) => {
    element.getBoundingClientRect = () => new DOMRect(left, 0, 20, 20);
  };
  place(screen.getByText('Stop'), 0);
  place(screen.getByText('Other'), 20);
  place(screen.getByRole('dialog'), 10); // hides half of the first button
  for (const clientX of [5, 15, 25]) fireEvent.mouseDown(overlay, { clientX, clientY: 5 });
  expect([popup.onClose, stop, other].map(({ mock }) => mock.calls.length)).toEqual([3, 1, 0]);
});

test('a button that stops something acts as a finger comes down, once, and what comes to lie there gets nothing', () => {
  const happened: string[] = [];
  const hear = (name: string) => () => happened.push(name);
  renderInTheme(
    <>
      <button type="button" onClick={hear('stopped')} {...kActsAtPress}>
        Stop
      </button>
      <button type="button" onMouseDown={hear('other pressed')} onClick={hear('other clicked')}>
        Other
      </button>
    </>,
  );
  const touch = { pointerType: 'touch', pointerId: 2, isPrimary: false };
  fireEvent.pointerDown(screen.getByText('Stop'), touch);
  expect(happened).toEqual(['stopped']);
  for (const act of [fireEvent.mouseDown, fireEvent.mouseUp, fireEvent.click])
    act(screen.getByText('Other'), { detail: 1 });
  expect(happened).toEqual(['stopped']);
});

test('a finger presses only what could be seen', () => {
  const happened: string[] = [];
  const draw = (isHovered: boolean) => (
    // biome-ignore lint/a11y: a row of a list
    <li onClick={() => happened.push('selected')}>
      {/* biome-ignore lint/a11y: its cell keeps the clicks on buttons */}
      <span onClick={event => event.stopPropagation()}>
        <button type="button" style={{ opacity: isHovered ? 1 : 0 }} onClick={() => happened.push('removed')}>
          Remove
        </button>
      </span>
    </li>
  );
  const { rerender } = renderInTheme(draw(false));
  const tap = (clientX: number) => {
    fireEvent.pointerDown(screen.getByText('Remove'), { pointerType: 'touch', clientX });
    rerender(draw(true)); // the browser moves the pointer there before it tells of the click
    for (const act of [fireEvent.mouseDown, fireEvent.mouseUp, fireEvent.click]) {
      act(screen.getByText('Remove'), { detail: 1 });
    }
  };
  for (const x of [100, 110]) tap(x); // a double tap
  expect(happened).toEqual(['selected', 'selected']);
  fireEvent.click(screen.getByText('Remove')); // by key, which shows it, too
  tap(200);
  expect(happened).toEqual(['selected', 'selected', 'removed', 'removed']);
});
