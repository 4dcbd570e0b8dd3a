// @vitest-environment jsdom
import { act, fireEvent, screen } from '@testing-library/react';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import type { StatusBarTool } from 'libs/service-api/service-api-interfaces';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';
import { expect, it, vi } from 'vitest';
import { ActiveLightNotifications } from './active-light-notifications';
import { Splitter } from './splitter';
import { StatusBar } from './status-bar';
import { FadeOut } from './status-screens';

it('a splitter tells how far it is from where the drag began', () => {
  // The work has to run later, not within the call: run at once, it would reset the frame before
  // the returned 1 is stored, and pointerup would then report the same 40 again. The 1 matters
  // too, as 0 means that no frame is pending.
  vi.spyOn(window, 'requestAnimationFrame').mockImplementation(work => {
    queueMicrotask(() => work(0));
    return 1;
  });
  Object.assign(HTMLElement.prototype, { setPointerCapture: () => {} });
  const moves: number[] = [];
  const finishAdjusting = vi.fn();
  const model = {
    bounds: { x: 0, y: 0 },
    startAdjusting: () => {},
    adjustPos: (by: number) => moves.push(by),
    finishAdjusting,
  };
  const { container } = renderInTheme(<Splitter model={model} splitsHorizontally />);
  const bar = container.firstElementChild as Element;
  // A MouseEvent under a pointer event's name suffices: its button defaults to 0, which the
  // splitter requires, and pageX follows clientX.
  const at = (type: string, clientX: number) => fireEvent(bar, new MouseEvent(type, { bubbles: true, clientX }));
  at('pointerdown', 100);
  at('pointermove', 140);
  // No microtask has run between these synchronous events, so the pending move is delivered by
  // pointerup itself: 140 - 100 = 40.
  at('pointerup', 140);
  // Comes after the end of the drag and must add nothing.
  at('pointermove', 200);
  expect(moves).toEqual([40]);
  expect(finishAdjusting).toHaveBeenCalledOnce();
});

it('the status bar orders its tools by side and priority, and survives one that fails', () => {
  const tool = (id: string, location: 'left' | 'right', priority?: number): StatusBarTool => ({
    id,
    location,
    priority,
    component: ({ model }) => <i>{model ?? id}</i>,
  });
  // Given in the reverse of the expected order. The left tool comes first and shows its model "A";
  // at the right, b without priority counts as 0 and precedes c with 50, which makes "Abc".
  const service = { name: 's', statusBarTools: [tool('c', 'right', 50), tool('b', 'right'), tool('a', 'left')] };
  const tools = { items: [{ id: 'a', model: 'A' }] };
  const { container } = renderInTheme(<StatusBar allServices={[service]} tools={tools} />);
  expect(container.textContent).toBe('Abc');

  // React reports errors to the console even when a boundary catches them; this keeps the test's
  // output quiet.
  vi.spyOn(console, 'error').mockReturnValue();
  const component = () => {
    throw new Error('no model');
  };
  renderInTheme(
    <StatusBar allServices={[{ name: 's', statusBarTools: [{ id: 'x', location: 'left', component }] }]} />,
  );
  expect(screen.getByText('An error occurred: Error: no model')).toBeTruthy();
});

it('a light notification that no service shows has its texts, and a button that ends it', () => {
  document.body.innerHTML = '<div id="notification-portal"></div>';
  renderInTheme(<ActiveLightNotifications allServices={[]} />);
  // Inside act, so that the render caused by the store is done before the texts are looked for.
  act(() => getLightNotificationStore().showNotification('any', { title: 'Copied', message: 'To the clipboard' }));
  expect(screen.getByText('To the clipboard')).toBeTruthy();
  fireEvent.click(screen.getByText('Continue'));
  expect(screen.queryByText('Copied')).toBeNull();
});

it('what fades out is there until the end of it', () => {
  const { rerender, container } = renderInTheme(<FadeOut show>Loading</FadeOut>);
  rerender(<FadeOut show={false}>Loading</FadeOut>);
  expect(container.textContent).toBe('Loading');
  // Sent by hand, because jsdom runs no CSS transitions and the event would never come.
  fireEvent.transitionEnd(container.firstElementChild as Element);
  expect(container.textContent).toBe('');
  // Shown again after it was gone, the content has to return in the same render.
  rerender(<FadeOut show>Loading</FadeOut>);
  expect(container.textContent).toBe('Loading');
});
