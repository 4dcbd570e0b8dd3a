/*
 * Drives the table through a real hub, with fake views in place of browser windows. Requests leave
 * from main, the table answers through the hub, and listeners gather the answers in heard, which
 * told compares as a whole and in order. Tests alter a view directly where a user would, and the
 * table's own timer has to notice. Hub, table and lists are made anew before each test.
 */
import { MessageHub } from 'shell/page/messages/message-hub';
import { WindowMessages } from 'shell/page/messages/window-messages';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { WindowTable } from './window-table';

class FakeView {
  closed = false;
  screenX = 5;
  screenY = 6;
  innerWidth = 300;
  innerHeight = 200;
  document = { hidden: false, hasFocus: () => false };
  constructor(
    readonly address: string,
    readonly features: string,
  ) {}
  get outerWidth() {
    return this.innerWidth + 10;
  }
  get outerHeight() {
    return this.innerHeight + 30;
  }
  close() {
    this.closed = true;
  }
  /**
   * Takes the outer size, as browsers do, while tests set the inner one: resizeTo(260, 230) leaves
   * a content of 250 by 200.
   */
  resizeTo(width: number, height: number) {
    this.innerWidth = width - 10;
    this.innerHeight = height - 30;
  }
}

let main: WindowMessages;
let hub: MessageHub;
let table: WindowTable;
let views: FakeView[];
let heard: unknown[][];
let blocked: boolean;

beforeEach(() => {
  views = [];
  // The listeners hold this array, not the shared variable, so a late message of one test cannot
  // turn up in the list of the next.
  const itsHeard: unknown[][] = [];
  heard = itsHeard;
  blocked = false;
  hub = new MessageHub({ send: vi.fn(), request: vi.fn(), others: undefined });
  main = new WindowMessages('1', hub);
  hub.addMainWindow(main);
  const open = (address: string, _target: string, features: string) => {
    if (blocked) return null;
    views.push(new FakeView(address, features));
    return views.at(-1) as unknown as Window;
  };
  const screen = { availWidth: 1200, availHeight: 550 };
  table = new WindowTable(hub, main, { screenX: 100, screenY: 50, outerWidth: 800, screen }, open, () => {});
  for (const name of ['createWindowFinished', 'closeWindowFinished', 'windowMoved', 'windowResized', 'window-events:2'])
    main.on(name, (...args) => void itsHeard.push([name, ...args]));
});

// Forgetting the last window also stops the table's interval, which would otherwise run on into
// later tests.
afterEach(() => table.closeAll());

/** As the first script of a child's page does. */
function enter(id: string) {
  const messages = new WindowMessages(id, hub);
  return { messages, start: table.enter(id, messages.port) };
}

const told = (...expected: unknown[][]) => vi.waitFor(() => expect(heard).toEqual(expected));

it('opens a proxied window, which starts when its owner listens, and tells what becomes of it', async () => {
  const options = { width: 500, minWidth: 250, webPreferences: { additionalArguments: ['--start=1'] } };
  const id = await main.request('open-win', options);
  expect(id).toBe('2');
  // The main window ends at 100 + 800 = 900, but 1200 - 500 leaves only 700. A height of 700 fits
  // nowhere on a screen of 550, so the first place is taken regardless.
  expect(views[0]).toMatchObject({
    address: '/child-window.html?window=2',
    features: 'popup,left=700,top=50,width=500,height=700',
  });
  const { messages, start } = enter('2');
  expect(start?.arguments).toEqual(['--start=1']);
  await start?.announced;
  messages.send('window-events', { type: 'load-complete' });
  await told(['window-events:2', { type: 'load-complete' }]);
  await new Promise(resolve => setTimeout(resolve, 300)); // it has been seen once
  views[0].screenX = 20;
  const bounds = { x: 20, y: 6, width: 300, height: 200 };
  await vi.waitFor(() => expect(heard.at(-1)).toEqual(['window-events:2', { type: 'position-changed', bounds }]));
  views[0].innerWidth = 100;
  await vi.waitFor(() => expect(views[0].innerWidth).toBe(250));
  // Set directly, past the table: only its next look finds the window gone, and so the owner is
  // told.
  views[0].closed = true;
  await vi.waitFor(() => expect(heard.at(-1)).toEqual(['window-events:2', { type: 'closed' }]));
  expect(await main.request('close-window', id)).toBeUndefined();
});

it('says nothing of a closing that the owner of a proxied window asked for', async () => {
  await main.request('close-window', await main.request('open-win', {}));
  expect(views[0].closed).toBe(true);
  // Silence cannot be waited for, so a wrongly sent message gets a moment to arrive.
  await new Promise(resolve => setTimeout(resolve, 20));
  expect(heard).toEqual([]);
});

it('keeps the data for a window until it asks, the initial record first, without toggles of a theme it has not taken', async () => {
  const initialData = { dataKey: 'a', data: 1 };
  main.send('createWindow', 'readout', 'request 1', { initialData, title: 'Heart', bounds: { x: 1, y: 2 } });
  await told(['createWindowFinished', 'request 1', 2]);
  expect(views[0].features).toBe('popup,left=1,top=2,width=260,height=140');
  // Dropped, since the page has neither asked for data nor taken its theme; the same toggle after
  // takesTheme is kept.
  main.send('sendChildWindowData', 2, { dataKey: 'varn-theme-toggle', data: {} });
  main.send('sendChildWindowData', 2, { dataKey: 'b', data: 2 });
  const { messages, start } = enter('2');
  expect(start?.title).toBe('Heart');
  start?.takesTheme();
  main.send('sendChildWindowData', 2, { dataKey: 'varn-theme-toggle', data: {} });
  const records: unknown[] = [];
  messages.on('sendChildWindowData', record => void records.push((record as { dataKey: string }).dataKey));
  messages.send('initialData', '2');
  // Comes last either way: it joins the end of the queue if the feed is still closed, and is
  // passed straight on if it is open.
  main.send('sendChildWindowData', 2, { dataKey: 'c', data: 3 });
  await vi.waitFor(() => expect(records).toEqual(['a', 'b', 'varn-theme-toggle', 'c']));
  const fromChild = vi.fn();
  main.on('sendMainWindowData', fromChild);
  messages.send('sendMainWindowData', '2', { dataKey: 'd', data: 4 });
  await vi.waitFor(() => expect(fromChild).toHaveBeenCalledWith(2, { dataKey: 'd', data: 4 }));
  main.send('closeWindow', 2);
  await told(['createWindowFinished', 'request 1', 2], ['closeWindowFinished', 2]);
});

it('opens each window where none stands yet: below the last one, then in the next column', async () => {
  for (let opened = 0; opened < 4; opened++) main.send('createWindow', 'readout', String(opened), {});
  await vi.waitFor(() => expect(views).toHaveLength(4));
  // Each window takes 140 + 32 for its title bar, hence steps of 172. A fourth at 566 would end
  // below 550, so it goes left by 260 + 8, from 900 to 632.
  expect(views.map(({ features }) => /left=\d+,top=\d+/.exec(features)?.[0])).toEqual([
    'left=900,top=50',
    'left=900,top=222',
    'left=900,top=394',
    'left=632,top=50',
  ]);
});

it('answers every opening and closing, whatever happens', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  main.send('createWindow', 'unknown', 'a', {});
  main.send('closeWindow', 77);
  blocked = true;
  main.send('createWindow', 'readout', 'b', {});
  // Failed openings use up an id too, and its creation is told before its closing. The unknown 77
  // is answered without any entry.
  await told(
    ['createWindowFinished', 'a', 2],
    ['closeWindowFinished', 2],
    ['closeWindowFinished', 77],
    ['createWindowFinished', 'b', 3],
    ['closeWindowFinished', 3],
  );
  await expect(main.request('open-win', {})).rejects.toThrow('no window');
  expect(enter('99').start).toBeUndefined();
});

it('closes a window that does not load, and says so', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Must come before the opening, which starts the load timer; the interval that looks at windows
  // stays real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await main.request('open-win', {});
  vi.advanceTimersByTime(20_000);
  vi.useRealTimers();
  await told(['window-events:2', { type: 'closed' }]);
  expect(views[0].closed).toBe(true);
});
