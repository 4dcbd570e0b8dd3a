// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { renderInTheme } from '../testing/render-in-theme';
import { dragDropStore } from './drag-drop-store';
import { draggable } from './draggable';
import { type DropTargetHandlers, dropTarget } from './drop-target';

/**
 * Shows the item as text, by which `start` finds it; the event then rises from there to the
 * draggable box around it.
 */
const Source = draggable()(({ item }: { item: unknown }) => <b>{String(item)}</b>);
const Target = dropTarget()(({ ref, ...rest }: DropTargetHandlers) => (
  <div ref={ref as React.Ref<HTMLDivElement>} data-testid="target" {...rest} />
));

let dropped: unknown[];
let transfer: { dropEffect: string; effectAllowed: string };
beforeEach(() => {
  dropped = [];
  transfer = { dropEffect: '', effectAllowed: '' };
  // The prompts are read from this element, so it has to exist before anything is rendered.
  document.body.innerHTML = '<div id="portal"></div>';
});
afterEach(cleanup);

/**
 * Without its sources the target stays mounted, which lets a test remove a source in the middle of
 * a drag.
 */
const draw = (hasSource = true) => (
  <>
    {hasSource && <Source item="ECG" />}
    {hasSource && <Source item="note" />}
    <Target
      supportsDropForItem={({ item }) => item === 'ECG'}
      dragDrop={(_, operation) => dropped.push(operation)}
      getDragOverPrompt={({ mode }) => `over: ${mode}`}
      getDragStartedPrompt={(_, hasHadDragOver) => `started: ${hasHadDragOver}`}
    />
  </>
);
const says = () => document.getElementById('portal')?.textContent;
const target = () => screen.getByTestId('target');
// The browser's own class for these events does not exist here, so neither do their keys.
const start = (item: string, ctrlKey = false) => {
  // It must bubble to reach the handler of the box around the text. The shared `transfer` is
  // attached as a plain object, so what the handler writes can be read back from it.
  const event = new MouseEvent('dragstart', { bubbles: true, ctrlKey });
  fireEvent(screen.getByText(item), Object.assign(event, { dataTransfer: transfer }));
};

test('a target says what it can take, during the whole drag, and takes it', () => {
  renderInTheme(draw());
  start('ECG', true);
  expect([transfer.effectAllowed, says()]).toEqual(['copy', 'started: false']);
  fireEvent.dragOver(target(), { dataTransfer: transfer });
  expect([transfer.dropEffect, says()]).toEqual(['copy', 'over: copy']);
  // Leaving brings back the first prompt, now told that the target has been dragged over once.
  fireEvent.dragLeave(target());
  expect(says()).toBe('started: true');
  fireEvent.drop(target());
  expect([dropped, says()]).toEqual([[{ item: 'ECG', mode: 'copy' }], '']);
  // A second drag starts afresh: the drag over the target in the first one no longer counts.
  start('ECG');
  expect(says()).toBe('started: false');
  fireEvent.dragEnd(screen.getByText('ECG'));
  expect(dragDropStore().current).toBeUndefined();
});

test('what is refused ends its drag all the same, and so does a source that goes', () => {
  const { rerender } = renderInTheme(draw());
  start('note');
  fireEvent.dragOver(target(), { dataTransfer: transfer });
  // The target supports only "ECG", so for "note" it shows no prompt even with the item above it.
  expect(says()).toBe('');
  fireEvent.drop(target());
  // The drop handler was not called, yet the store is empty again.
  expect([dropped, dragDropStore().current]).toEqual([[], undefined]);
  start('ECG');
  // No `dragend` is fired here; the drag ends through the cleanup that runs when the source is
  // unmounted.
  rerender(draw(false));
  expect(dragDropStore().current).toBeUndefined();
});
