// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getHelpPanelModel, HelpPanelModel, setHelpContent } from './help-panel-model';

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

  help.setTemporaryContent(copied);
  help.setContent(gear);
  vi.advanceTimersByTime(3000);
  expect(help.content).toBe(gear);
});

test('the help of a control goes when the pointer is elsewhere, also if nobody said that it left', () => {
  const page = document.body;
  page.innerHTML = '<main></main><div id="portal"><dialog><i></i></dialog></div>';
  const [control, other, popup] = ['i', 'main', 'dialog'].map(name => page.querySelector(name)!);
  const pointAt = (element: Element) => element.dispatchEvent(new Event('pointerover', { bubbles: true }));
  setHelpContent(gear, control);
  pointAt(popup);
  expect(getHelpPanelModel().content).toBe(gear);
  popup.remove();
  pointAt(other);
  expect(getHelpPanelModel().content).not.toBe(gear);
});
