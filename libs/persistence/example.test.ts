// A small model as every persisted one is declared, written and read back. Copy from here.
import { autorun, observable, runInAction } from 'mobx';
import { expect, test } from 'vitest';
import notesV1 from './fixtures/notebook-1.json';
import notesV2 from './fixtures/notebook-2.json';
import { list, map, objectNoRefs, objectOrRef, Persistable, persistableClass, varnSerializable } from './index';
import { callOnDeserializeCompleteOnNewObjects, createDeserialize, varnDeserialize } from './load';
import { PersistenceContextImpl } from './persistence-context';
import { createSerialize } from './save';

@persistableClass('Example-Author')
class Author extends Persistable {
  @varnSerializable() @observable accessor name = '';
}

/** Version 1 kept one text; version 2 keeps lines. */
class NoteV1 extends Persistable {
  /**
   * This class has no type id of its own: it serves only as the layout in which version 1 records
   * of `Example-Note` are read.
   */
  @varnSerializable() accessor text = '';
  @varnSerializable(objectOrRef()) accessor author: Author | undefined;
}

@persistableClass(
  'Example-Note',
  [],
  [
    { version: 1, schema: NoteV1 },
    {
      version: 2,
      // Runs after all records are read, on a note that also carries the members of the old
      // layout. `author` has the same name in both versions, so only the text needs converting.
      upgrade: (note: Note & NoteV1) => {
        note.lines = note.text.split('\n');
      },
    },
  ],
)
class Note extends Persistable {
  @varnSerializable(list()) @observable accessor lines: string[] = [];
  @varnSerializable(objectOrRef()) @observable accessor author: Author | undefined;
  @varnSerializable({ dataType: 'data' }) accessor timesRead = 0;
}

@persistableClass('Example-Notebook')
class Notebook extends Persistable {
  @varnSerializable(list(objectNoRefs())) @observable accessor notes: Note[] = [];
  /**
   * Holds the same authors as the notes do, hence `objectOrRef`; with `objectNoRefs` they would
   * count as owned by the map.
   */
  @varnSerializable(map(objectOrRef()), { dataType: 'all', previousNames: ['people'] })
  accessor authors = observable.map<string, Author>();
  isOpen = true; // not stored
  /**
   * Counts the completions, so that a test can tell one run from none or several.
   */
  completed = 0;

  override onDeserializeComplete(): void {
    this.completed++;
  }
}

function makeNotebook(): Notebook {
  // One author for the map and both notes, so that the graph has a shared object to write.
  const author = Object.assign(new Author(), { name: 'Ada' });
  const notebook = new Notebook();
  notebook.authors.set('Ada', author);
  notebook.notes = ['first\nsecond', ''].map(text => Object.assign(new Note(), { lines: text.split('\n'), author }));
  return notebook;
}

/**
 * Gives what a file would hold: plain JSON, in which members that are undefined are gone.
 */
const writeThroughText = (json: unknown) => JSON.parse(JSON.stringify(json));
/**
 * A new context for each call keeps the objects of one document apart from those of another.
 * Upgrades and completions run inside the call, as they are not suppressed.
 */
const read = (json: unknown) => varnDeserialize(Notebook, json, { persistenceContext: new PersistenceContextImpl() });

test('a graph is written as its document: shared objects once, then by number', () => {
  const json = createSerialize(new PersistenceContextImpl())(makeNotebook());
  expect(writeThroughText(json)).toEqual(notesV2);
  // `toEqual` disregards the order of keys, so the texts are compared as well.
  expect(JSON.stringify(json)).toBe(JSON.stringify(notesV2)); // the order of the keys is part of the form
});

test.each([
  ['version 1', notesV1],
  ['version 2', notesV2],
])('a document of %s reads as the current model', (_version, document) => {
  const notebook = read(document);
  expect(notebook).toBeInstanceOf(Notebook);
  expect(notebook.notes.map(({ lines, version }) => ({ lines, version }))).toEqual([
    { lines: ['first', 'second'], version: 2 },
    { lines: [''], version: 2 },
  ]);
  const [first, second] = notebook.notes;
  // `toBe` asks for the identical object: an equal copy of the author for each note would fail.
  expect(second?.author).toBe(first?.author);
  expect(notebook.authors.get('Ada')).toBe(first?.author);
  expect(notebook.completed).toBe(1);
  // Whichever version was read, it is saved in the newest layout.
  expect(writeThroughText(createSerialize(new PersistenceContextImpl())(notebook))).toEqual(notesV2);
});

test('a save of settings leaves recorded data out', () => {
  const json = createSerialize(new PersistenceContextImpl({ filter: 'setting' }))(new Note());
  // `timesRead` is missing because its data type is 'data', which the filter 'setting' leaves out.
  expect(json).toEqual({ objIdx: 0, _typeId_: 'Example-Note', version: 2, lines: [], author: undefined });
});

test('pieces of one document share their objects', () => {
  const [first, second] = makeNotebook().notes;
  // Both pieces go through one function and one context, so the second can refer to an author that
  // was written with the first.
  const write = createSerialize(new PersistenceContextImpl());
  const pieces = writeThroughText([write(first), write(second)]);
  // Only a reference, without the name: this piece cannot be read alone.
  expect(pieces[1].author).toEqual({ _typeId_: 'Example-Author', version: 1, objIdx: -2 });

  const context = new PersistenceContextImpl();
  // The function suppresses upgrades and completions, which therefore have to be run once by hand
  // after the last piece.
  const deserialize = createDeserialize(context);
  const notes = pieces.map((piece: unknown) => deserialize<Note>(piece));
  callOnDeserializeCompleteOnNewObjects(context);
  expect(notes[0].author.name).toBe('Ada');
  expect(notes[1].author).toBe(notes[0].author);
});

test('what was read is observable as before', () => {
  const notebook = read(notesV2);
  const seen: (string | undefined)[] = [];
  const stop = autorun(() => seen.push(notebook.notes[0]?.lines.join()));
  // Changes the list in place, which the autorun notices only if the list that was read is itself
  // observable.
  runInAction(() => notebook.notes[0]?.lines.push('third'));
  stop();
  expect(seen).toEqual(['first,second', 'first,second,third']);
});
