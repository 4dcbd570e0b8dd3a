/*
 * Drives the model of the file dialog without its view, on real files in the host's documents
 * folder. That folder is built anew before each test, and `begin` returns a model that has already
 * read its first folder. The tests then call the model as a view would and compare its rows,
 * folder, name and messages. What the model answers is collected in `answers`, so an empty list
 * there means that the dialog would still be open.
 */
import fs from 'node:fs';
import path from 'node:path';
import { getHost } from 'shell/host/current-host';
import type { Host } from 'shell/host/host';
import { beforeEach, expect, it } from 'vitest';
import { type FileChoice, FileDialogModel, type FileDialogRequest } from './file-dialog-model';

/**
 * The first filter is the one chosen at the start, so text files stay out of the list until a test
 * changes it.
 */
const filters = [
  { name: 'Data', extensions: ['qelcht'] },
  { name: 'Text', extensions: ['txt'] },
];
let documents: string;
let answers: (FileChoice | undefined)[];

beforeEach(() => {
  documents = getHost().facts.documents;
  // Some tests leave folders of their own behind, which would show up in the lists of the next
  // ones. `force` lets a missing folder pass.
  fs.rmSync(documents, { recursive: true, force: true });
  fs.mkdirSync(path.join(documents, 'Sub'), { recursive: true });
  // The names tell natural order from plain order (9 before 10, capitals ignored), and the sizes
  // 3, 2 and 1 give the data files a different order from their names.
  for (const [name, size] of Object.entries({
    'Rat 10.qelcht': 1,
    'rat 9.qelcht': 3,
    'b.QELCHT': 2,
    'n.txt': 1,
    '.h.txt': 1,
  }))
    fs.writeFileSync(path.join(documents, name), 'x'.repeat(size));
  answers = [];
});

async function begin(
  request: FileDialogRequest,
  lastFolder?: string,
  host: Host = getHost(),
): Promise<FileDialogModel> {
  // The request is spread last, so a test can bring its own filters.
  const model = new FileDialogModel({ filters, ...request }, host, lastFolder, answer => answers.push(answer));
  await model.begin();
  return model;
}
const names = (model: FileDialogModel) => model.rows.map(row => row.name);

it('lists folders first, then the files of the filter in natural order, or as sorted', async () => {
  const model = await begin({ purpose: 'open' });
  expect(names(model)).toEqual(['Sub', 'b.QELCHT', 'rat 9.qelcht', 'Rat 10.qelcht']);
  model.sortBy('size');
  // The first call sorts by size upwards, the second on the same key turns it round: 3, 2, 1. The
  // folder stays on top.
  model.sortBy('size');
  expect(names(model)).toEqual(['Sub', 'rat 9.qelcht', 'b.QELCHT', 'Rat 10.qelcht']);
  model.chooseFilter(filters[1]!);
  model.toggleHidden();
  // Both text files have size 1, so the name decides, and it runs upwards even while the sizes run
  // downwards.
  expect(names(model)).toEqual(['Sub', '.h.txt', 'n.txt']);
});

it('begins in the proposed folder, else in the last one, else in the documents', async () => {
  const sub = path.join(documents, 'Sub');
  // To open, the proposed path is tried as a folder itself first; to save, its last part is the
  // file name and the rest the folder.
  expect((await begin({ purpose: 'open', defaultPath: sub })).folder).toBe(sub);
  expect((await begin({ purpose: 'save', defaultPath: path.join(sub, 'a') })).folder).toBe(sub);
  expect((await begin({ purpose: 'save', defaultPath: '*/a' }, sub)).folder).toBe(sub);
  // A last folder that cannot be read is passed over without a message.
  expect((await begin({ purpose: 'open' }, path.join(documents, 'gone'))).folder).toBe(documents);
});

it('keeps a typed extension that has no filter, where the caller writes such files', async () => {
  const finalName = async (otherExtensions?: string[]) => {
    const model = await begin({ purpose: 'save', otherExtensions });
    model.setName('whole.hdf5');
    return model.finalName;
  };
  // An unknown extension counts as part of the name and gets that of the chosen filter. A known
  // one is kept, spelled as the caller's list has it.
  expect([await finalName(), await finalName(['HDF5'])]).toEqual(['whole.hdf5.qelcht', 'whole.HDF5']);
});

it('answers with several files, in the order shown', async () => {
  const model = await begin({ purpose: 'open', multiple: true });
  // Two letters search from the first row on and find "rat 9.qelcht", which also becomes the
  // anchor. The step with `upTo` then stretches the choice to "Rat 10.qelcht".
  model.findByStart('ra');
  model.move(1, 'upTo');
  model.select('b.QELCHT', 'also');
  await model.accept();
  // "b.QELCHT" was added last but comes first: the answer follows the rows, not the order of the
  // clicks.
  const chosen = ['b.QELCHT', 'rat 9.qelcht', 'Rat 10.qelcht'].map(name => path.join(documents, name));
  expect(answers).toEqual([{ folder: documents, paths: chosen }]);
});

it('enters a chosen folder, and comes back to it', async () => {
  const model = await begin({ purpose: 'open' });
  model.select('Sub');
  await model.accept();
  expect([model.folder, names(model)]).toEqual([path.join(documents, 'Sub'), []]);
  await model.goUp();
  // Going up selects the folder just left, so the arrow keys move on from there.
  expect([model.folder, model.current]).toEqual([documents, 'Sub']);
  expect(answers).toEqual([]);
});

it('asks before a file is replaced, and stays open when it is not to be', async () => {
  // The proposal has no extension; the filter's is added before the model looks for an existing
  // file.
  const model = await begin({ purpose: 'save', defaultPath: '*/Rat 10' });
  await model.accept();
  expect(model.doubtful).toBe('Rat 10.qelcht');
  model.settleDoubt(false);
  expect(answers).toEqual([]);
  // Saying no clears the doubt and nothing else, so the same name leads to the same question
  // again.
  await model.accept();
  model.settleDoubt(true);
  expect(answers).toEqual([{ folder: documents, paths: [path.join(documents, 'Rat 10.qelcht')] }]);
});

it('says why a name cannot be', async () => {
  const model = await begin({ purpose: 'save' });
  expect(model.obstacle).toBe('Type a name first.');
  model.setName('a:b');
  expect(model.obstacle).toMatch('cannot contain');
  // Made after the model has read the folder, so its list does not have it. `accept` finds it only
  // because it reads the folder again.
  fs.mkdirSync(path.join(documents, 'Taken.txt'));
  model.setName('Taken.txt');
  await model.accept();
  expect(model.obstacle).toBe('A folder has this name already.');
  expect(answers).toEqual([]);
});

it('takes a typed path as a folder to go to, a file to open or a name to save under', async () => {
  const opening = await begin({ purpose: 'open' });
  // The completions keep the "~" as typed, ignore case and leave out what the filter hides.
  expect(await opening.complete('~/Documents/ra')).toEqual(['~/Documents/rat 9.qelcht', '~/Documents/Rat 10.qelcht']);
  expect(await opening.acceptPath('Sub/')).toBeUndefined();
  expect(opening.folder).toBe(path.join(documents, 'Sub'));
  expect(await opening.acceptPath('missing.txt')).toMatch('missing.txt');
  // A typed file need not fit the filter: "n.txt" is taken while data files are shown. The answer
  // names the file's own folder, though the model is in "Sub".
  expect(await opening.acceptPath('~/Documents/n.txt')).toBeUndefined();
  expect(answers).toEqual([{ folder: documents, paths: [path.join(documents, 'n.txt')] }]);

  const saving = await begin({ purpose: 'save' });
  // To save, a typed path only fills in the folder and the name; it does not answer yet.
  await saving.acceptPath(path.join(documents, 'Sub', 'new.txt'));
  expect([saving.folder, saving.name]).toEqual([path.join(documents, 'Sub'), 'new.txt']);
});

it('makes a folder and goes there, or says why not', async () => {
  const model = await begin({ purpose: 'save' });
  expect(await model.makeFolder('Sub')).toBe('“Sub” exists already.');
  // The name is checked before the drive is asked, so no folder "a" is looked for.
  expect(await model.makeFolder('a/b')).toMatch('cannot contain');
  expect(await model.makeFolder(' New ')).toBeUndefined();
  expect(model.folder).toBe(path.join(documents, 'New'));
});

it('shows where the user went last, though a slow folder answers later', async () => {
  const slow = path.join(documents, 'Sub');
  let finish = () => {};
  const host: Host = {
    ...getHost(),
    browse: async folder => {
      // Holds back the reading of this one folder until the test calls `finish`.
      if (folder === slow) await new Promise<void>(resolve => (finish = resolve));
      return getHost().browse(folder);
    },
  };
  const model = await begin({ purpose: 'open' }, undefined, host);
  // Not awaited: it hangs in `browse` while the next `goTo` overtakes it. When it goes on, it is
  // no longer the newest reading and must change nothing.
  const late = model.goTo(slow);
  await model.goTo(path.join(documents, 'gone'));
  finish();
  await late;
  expect([model.folder, model.folderTrouble]).toEqual([
    path.join(documents, 'gone'),
    'This folder does not exist any more.',
  ]);
});
