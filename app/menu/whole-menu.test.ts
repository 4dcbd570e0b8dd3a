// @vitest-environment jsdom
import { buildThread } from 'engine/testing/build-thread';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getHost } from 'shell/host/current-host';
import { expect, it, onTestFinished, vi } from 'vitest';
import { plainLabel } from './merge-templates';

/** As "View/Sampling Control". */
const itemsWithKey = (items: readonly MenuItemTemplate[], parent = ''): string[] =>
  items.flatMap(({ label = '', accelerator, submenu }) => {
    const name = parent + plainLabel(label);
    return submenu ? itemsWithKey(submenu, `${name}/`) : accelerator ? name : [];
  });

it('no item of the whole menu loses its key to another', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {}); // the program keeps a log
  // Loaded one by one, the modules of the whole program would take ten times as long.
  const { script, remove } = await buildThread('app/menu/testing/open-program.ts');
  onTestFinished(remove);
  const { openProgram }: typeof import('./testing/open-program') = await import(script.href);
  const { menuContributions, buildMenuTemplate } = await openProgram(getHost());

  // Items that need a project are there before its first recording is, which waits for the engine's clock.
  const wanted = () => menuContributions().flatMap(items => itemsWithKey(items));
  await expect.poll(wanted).toEqual(expect.arrayContaining(['View/Hide Regions', 'View/Sampling Control']));
  const kept = itemsWithKey(buildMenuTemplate(menuContributions()));
  expect(wanted().filter(name => !kept.includes(name))).toEqual([]);
});
