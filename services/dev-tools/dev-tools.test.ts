import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { TestShell } from 'libs/window-manager/testing/test-shell';
import { expect, it } from 'vitest';
import { ServiceImpl as DevTools } from './dev-tools-service';

it('remembers whether the developer tools are open', () => {
  const shell = new TestShell('1');
  const tools = new DevTools('Developer Tools');
  tools.init();
  shell.deliver('dev-tools-opened');
  expect(getUserPreferencesStore().getUserPreference('showdevtools')).toBe(true);
  shell.deliver('dev-tools-closed');
  expect(getUserPreferencesStore().getUserPreference('showdevtools')).toBe(false);
});
