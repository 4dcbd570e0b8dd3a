/*
 * Checks that the Hints item needs a project, and that a click asks for the opposite of the
 * present state: helpIsVisible is true here, so setHelpVisible gets false.
 */
import { expect, it, vi } from 'vitest';
import { ServiceImpl as HelpMenu } from './help-menu-service';

it('offers hints with a project only', () => {
  const sidebar = { helpIsVisible: true, setHelpVisible: vi.fn() };
  const service = new HelpMenu('Help-Menu');
  expect(service.getMenu()).toEqual([]);
  const [item] = service.getMenu({ createSession() {}, sidebar } as never)[0].submenu ?? [];
  expect(item).toMatchObject({ label: '&Hints', checked: true, priority: 10 });
  item.click?.();
  expect(sidebar.setHelpVisible).toHaveBeenCalledWith(false);
});
