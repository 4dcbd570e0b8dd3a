import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HelpPanelModel } from './help-panel-model';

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
