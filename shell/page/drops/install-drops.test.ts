// @vitest-environment jsdom
import { scriptedDialogs } from 'shell/page/dialogs/scripted-dialogs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type DroppedFile, installDrops } from './install-drops';

/** The test's page has neither of the two. */
class TestDataTransfer {
  readonly files: File[] = [];
  dropEffect = 'copy';
  /**
   * `repeatDrop` fills its new transfer through `items.add`, and the listeners read it from
   * `files`.
   */
  readonly items = { add: (file: File) => this.files.push(file) };
  /**
   * The default matters for the repeated drop too, which is made without arguments and must still
   * count as bringing files.
   */
  constructor(readonly types: string[] = ['Files']) {}
}
/**
 * Built on `MouseEvent` for the pointer's position; that class would ignore `dataTransfer`, so it
 * is kept here.
 */
class TestDragEvent extends MouseEvent {
  readonly dataTransfer: TestDataTransfer | undefined;
  constructor(type: string, init: MouseEventInit & { dataTransfer?: TestDataTransfer }) {
    super(type, init);
    this.dataTransfer = init.dataTransfer;
  }
}

/**
 * One entry for each drop that got as far as the document.
 */
let heard: string[];
let isOpen: boolean;
let dialogs: ReturnType<typeof scriptedDialogs>;
let uninstall: () => void;

beforeEach(() => {
  // Both must stand in before a drop, since `repeatDrop` creates them by their global names.
  vi.stubGlobal('DataTransfer', TestDataTransfer);
  vi.stubGlobal('DragEvent', TestDragEvent);
  document.body.innerHTML = '<div id="chart"></div><textarea id="field"></textarea>';
  heard = [];
  isOpen = false;
  dialogs = scriptedDialogs([{ errorBox: true }]);
  // The scripted dialogs have a fixed `isOpen`, so a getter replaces it and a test can change the
  // answer after installing.
  uninstall = installDrops(window, {
    pathsOf: async files => files.map(file => (file.name.startsWith('mailed') ? undefined : `/real/${file.name}`)),
    store: async file => `/stored/${file.name}`,
    dialogs: Object.defineProperty({ ...dialogs, isOpen: false }, 'isOpen', { get: () => isOpen }),
  });
  // In the bubble phase, after the capturing listener on the window: a drop held back there does
  // not arrive, its repetition does.
  document.addEventListener('drop', hear);
});
afterEach(() => {
  // The window outlives each test; a listener left on it would handle the next test's drops as
  // well.
  uninstall();
  document.removeEventListener('drop', hear);
  vi.unstubAllGlobals();
});

function hear(event: DragEvent): void {
  const files = [...(event.dataTransfer?.files ?? [])] as DroppedFile[];
  heard.push(`${(event.target as Element).id} ${event.clientX}: ${files.map(file => file.path).join(' ')}`);
}

/** Drops the files and tells whether the browser would have acted. */
async function drop(id: string, names: string[], types?: string[]): Promise<boolean> {
  const dataTransfer = new TestDataTransfer(types);
  for (const name of names) dataTransfer.items.add(new File(['x'], name));
  const event = new TestDragEvent('drop', { bubbles: true, cancelable: true, clientX: 7, dataTransfer });
  const browserActs = document.getElementById(id)!.dispatchEvent(event);
  // Locating the files takes several promise steps. A timer fires after them, so the repeated drop
  // has been heard by then.
  await new Promise(resolve => setTimeout(resolve));
  return browserActs;
}

it('sends a drop again, to the same place, when the paths of its files are known', async () => {
  // `false` belongs to the first, held-back event; the repetition is seen in `heard`.
  expect(await drop('chart', ['a.txt', 'mailed.csv'])).toBe(false);
  expect(heard).toEqual(['chart 7: /real/a.txt /stored/mailed.csv']);
});

it('refuses a project that came without its recordings, and passes on the rest', async () => {
  await drop('chart', ['mailed.vtxproj', 'own.vtxproj']);
  expect(dialogs.shown).toEqual([expect.stringContaining('mailed.vtxproj')]);
  // The extension alone is no reason to refuse: this project has a path of its own.
  expect(heard).toEqual(['chart 7: /real/own.vtxproj']);
});

it('does nothing with files while a dialog is open, and keeps links from the browser but not from text fields', async () => {
  isOpen = true;
  expect(await drop('chart', ['a.txt'])).toBe(false);
  // Checked before the links are dropped, because drops without files are not held back and do
  // reach `hear`.
  expect(heard).toEqual([]);
  expect(await drop('chart', [], ['text/uri-list'])).toBe(false);
  expect(await drop('field', [], ['text/plain'])).toBe(true);
});
