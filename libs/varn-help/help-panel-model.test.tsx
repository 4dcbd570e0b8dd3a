// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { createPortal } from 'react-dom';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getHelpPanelModel, HelpPanelModel } from './help-panel-model';
import { hoverHelp } from './with-help';

// Temporary help ends after 3000 ms, and fake timers let the tests step over that wait at once.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const [copied, gear, view] = ['copied', 'gear', 'view'].map(key => <i key={key} />);

test('temporary help gives way to what showed before it, unless the pointer moved on', () => {
  const help = new HelpPanelModel();
  help.setContent(view);
  help.setTemporaryContent(copied);
  expect(help.content).toBe(copied);
  vi.advanceTimersByTime(3000);
  expect(help.content).toBe(view);

  // The later setContent clears the pending timer, so at 3000 ms nothing brings view back in place
  // of gear.
  help.setTemporaryContent(copied);
  help.setContent(gear);
  vi.advanceTimersByTime(3000);
  expect(help.content).toBe(gear);
});

test('the help of a control goes when the pointer is over the popup that it has opened', () => {
  render(
    <button type="button" {...hoverHelp(gear)}>
      <i>Settings</i>
      {createPortal(<dialog open>Rate</dialog>, document.body)}
    </button>,
  );
  const isShownOver = (text: string) => {
    fireEvent.pointerOver(screen.getByText(text));
    return getHelpPanelModel().content === gear;
  };
  // In the DOM the button does not contain the dialog, so entering Rate sets nothing. Settings
  // lies inside and sets gear; the second Rate then reaches the pointerover listener on the
  // document, which clears it.
  expect(['Rate', 'Settings', 'Rate'].map(isShownOver)).toEqual([false, true, false]);
});
