import fs from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3';
import { getHost } from 'shell/host/current-host';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { MemoryBudget } from '../memory-budget';
import { DatabaseFile, giveName } from './database-file';

test('a drive with hardly any room left gets back what was deleted, in smaller steps', () => {
  const file = DatabaseFile.create(path.join(getHost().facts.documents, 'a.vtxrec'));
  const insert = 'insert into chunk (series, level, position, items) values (1, 1, ?, ?)';
  file.transaction(() => {
    for (let position = 0; position < 100; position++) file.prepare(insert).run(position, new Uint8Array(16_000));
  });
  file.transaction(() => file.prepare('delete from chunk').run());
  const { exec } = Database.prototype;
  const full = vi.spyOn(Database.prototype, 'exec').mockImplementation(function (this: Database.Database, sql) {
    // The journal of the step does not fit.
    if (Number(/vacuum\((\d+)\)/.exec(sql)?.[1]) > 50) throw Object.assign(new Error('full'), { code: 'SQLITE_FULL' });
    return exec.call(this, sql);
  });
  while (file.shorten());
  expect(file.prepare('pragma freelist_count').pluck().get()).toBe(0);
  full.mockRestore();
  file.close();
});

test('a drive that fails in the middle of a commit and is back at once gets all of it, not the rest alone', () => {
  const file = DatabaseFile.create(path.join(getHost().facts.documents, 'contact.vtxrec'));
  const add = (name: string) => file.prepare('insert into stream (name) values (?)').run(name);
  let isLoose = true;
  file.transaction(() => {
    add('beginning');
    file.read(() => {
      if (!isLoose) return;
      isLoose = false;
      file.prepare('rollback').run(); // as the database does by itself
      throw Object.assign(new Error('disk I/O error'), { code: 'SQLITE_IOERR_READ' });
    });
    add('rest');
  });
  expect(file.prepare('select name from stream order by id').pluck().all()).toEqual(['beginning', 'rest']);
  file.close();
});

describe('on a copy of a whole drive, or one that does not say when files were made', () => {
  const name = (text: string) => `insert into stream (name) values ('${text}')`;
  const write = (file: DatabaseFile, text: string) => file.transaction(() => file.prepare(name(text)).run());

  test.each<[string, number, (copy: Database.Database) => void, string | undefined]>([
    ['the file that comes back', 2, () => {}, undefined],
    ['with a commit that was never answered', 2, copy => copy.exec(name('unanswered')), undefined],
    ['a copy from last week', 0, () => {}, 'was moved or removed'],
  ])('%s is told from others', (_name, commitsBefore, change, failure) => {
    const { statSync } = fs;
    const stat = vi.spyOn(fs, 'statSync').mockImplementation(((...args: Parameters<typeof fs.statSync>) => {
      const status = statSync(...args) as fs.Stats | undefined;
      return status && Object.assign(status, { birthtimeMs: 1 });
    }) as typeof fs.statSync);
    onTestFinished(() => void stat.mockRestore());
    const place = path.join(fs.mkdtempSync(path.join(getHost().facts.documents, 'stick-')), 'a.vtxrec');
    const file = DatabaseFile.create(place);
    for (let commit = 0; commit < 2; commit++) {
      if (commit === commitsBefore) fs.copyFileSync(place, `${place}.copy`);
      write(file, `${commit}`);
    }
    if (commitsBefore === 2) fs.copyFileSync(place, `${place}.copy`);
    const copy = new Database(`${place}.copy`);
    change(copy);
    copy.close();

    const stick = path.dirname(place);
    fs.renameSync(stick, `${stick} away`);
    expect(() => write(file, 'away')).toThrow('was moved or removed');
    fs.mkdirSync(stick);
    fs.renameSync(path.join(`${stick} away`, 'a.vtxrec.copy'), place);
    if (failure) expect(() => write(file, 'back')).toThrow(failure);
    else write(file, 'back');
    file.close();
  });
});

test('a drive that numbers a file anew when it was away, as memory sticks do, has none that others have changed', () => {
  const file = DatabaseFile.create(path.join(getHost().facts.documents, 'stick.vtxrec'));
  file.onLeft = () => expect.unreachable();
  const write = (name: string) =>
    file.transaction(() => file.prepare('insert into stream (name) values (?)').run(name));
  write('before');
  const { statSync } = fs;
  let isLoose = true;
  file.read(() => {
    if (!isLoose) return;
    isLoose = false;
    const stat = vi.spyOn(fs, 'statSync').mockImplementation(((...args: Parameters<typeof fs.statSync>) => {
      const status = statSync(...args) as fs.Stats | undefined;
      return status && args[0] === file.path ? Object.assign(status, { ino: 1 }) : status;
    }) as typeof fs.statSync);
    onTestFinished(() => void stat.mockRestore());
    throw Object.assign(new Error('disk I/O error'), { code: 'SQLITE_IOERR_READ' });
  });
  write('after');
  file.close();
});

test('a file that others replace while a slow drive still writes it is left to them, and nothing is missing in the new one', () => {
  const place = path.join(getHost().facts.documents, 'slow.vtxrec');
  const file = DatabaseFile.create(place);
  const write = (name: string, replace = () => {}) =>
    file.transaction(() => {
      file.prepare('insert into stream (name) values (?)').run(name);
      replace();
    });
  write('before');
  fs.copyFileSync(place, `${place}.theirs`);
  const theirs = fs.readFileSync(place);
  write('meanwhile', () => fs.renameSync(`${place}.theirs`, place));
  write('after');
  expect(fs.readFileSync(place).equals(theirs)).toBe(true);
  expect(file.prepare('select name from stream').pluck().all()).toEqual(['before', 'meanwhile', 'after']);
  file.close();
});

test.each(['moved away', 'replaced'])(
  'a file that is %s while nobody uses it goes on whole, and closes as before',
  how => {
    const folder = fs.mkdtempSync(path.join(getHost().facts.documents, 'rests-'));
    const place = path.join(folder, 'a.vtxrec');
    const file = DatabaseFile.create(place);
    const memory = new MemoryBudget(1e6);
    file.countIn(memory);
    const write = (name: string) =>
      file.transaction(() => file.prepare('insert into stream (name) values (?)').run(name));
    write('before');
    memory.keep(1e6, () => {}); // others need the room of the connection
    fs.renameSync(place, `${folder} away`);
    if (how === 'replaced') fs.writeFileSync(place, 'of somebody else');
    write('meanwhile');
    expect(file.prepare('select name from stream').pluck().all()).toEqual(['before', 'meanwhile']);
    file.close();
    file.takeNameBack();
    expect(fs.readdirSync(folder)).toEqual(how === 'replaced' ? ['a (1).vtxrec', 'a.vtxrec'] : ['a.vtxrec']);
  },
);

test('nothing is made in a project that somebody else has open where ours was', () => {
  const folder = (name: string) => fs.mkdtempSync(path.join(getHost().facts.documents, name));
  const [ours, theirs] = ['ours-', 'theirs-'].map(name => DatabaseFile.create(path.join(folder(name), 'a.vtxrec')));
  const place = path.dirname(ours!.path);
  fs.renameSync(place, `${place} away`);
  fs.renameSync(path.dirname(theirs!.path), place);
  const insert = "insert into stream (name) values ('a')";
  expect(() => ours!.transaction(() => ours!.prepare(insert).run())).toThrow('was moved or removed');
  expect(fs.readdirSync(place)).toEqual(['a.vtxrec', 'a.vtxrec.lock']);
  ours!.close();
  theirs!.close();
});

test('a file that is renamed after a commit that has failed half-way is as it was before that commit', () => {
  const folder = getHost().facts.documents;
  const [place, next] = [path.join(folder, 'failed.vtxrec'), path.join(folder, 'renamed.vtxrec')];
  const file = DatabaseFile.create(place);
  const memory = new MemoryBudget(1e6);
  file.countIn(memory);
  const fill = (byte: number) => {
    const insert = 'insert or replace into chunk (series, level, position, items) values (1, 1, ?, ?)';
    for (let position = 0; position < 30; position++)
      file.prepare(insert).run(position, new Uint8Array(50_000).fill(byte));
  };
  file.transaction(() => fill(1));
  file.prepare('pragma cache_size = 10').run(); // writes before the commit
  const half = new Map<string, Buffer>();
  const fail = () => {
    fill(2);
    for (const one of [place, `${place}-journal`]) half.set(one, fs.readFileSync(one));
    throw new Error('The drive is gone.');
  };
  expect(() => file.transaction(fail)).toThrow('The drive is gone.');
  memory.keep(1e6, () => {});
  for (const [one, bytes] of half) fs.writeFileSync(one, bytes);

  file.moveTo(next, () => giveName(place, next));
  const items = file.prepare('select items from chunk').pluck().all() as Uint8Array[];
  expect(items.map(([first]) => first)).toEqual(Array(30).fill(1));
  file.close();
});

test('a file that others have changed is not taken for ours when its folder is renamed', () => {
  const folder = fs.mkdtempSync(path.join(getHost().facts.documents, 'project-'));
  const file = DatabaseFile.create(path.join(folder, 'a.vtxrec'));
  const write = (name: string) =>
    file.transaction(() => file.prepare('insert into stream (name) values (?)').run(name));
  fs.copyFileSync(file.path, `${file.path}.older`);
  write('before');
  fs.renameSync(`${file.path}.older`, file.path);
  const theirs = fs.readFileSync(file.path);
  const next = path.join(`${folder} renamed`, 'a.vtxrec');
  file.moveTo(next, () => fs.renameSync(folder, path.dirname(next)));
  write('after');
  expect(fs.readFileSync(next).equals(theirs)).toBe(true);
  file.close();
});

test('others may write a new file as the system says, also its lock', () => {
  const former = process.umask(0o002);
  onTestFinished(() => void process.umask(former));
  const file = DatabaseFile.create(path.join(getHost().facts.documents, 'shared.vtxrec'));
  expect([file.path, `${file.path}.lock`].map(one => fs.statSync(one).mode & 0o777)).toEqual([0o664, 0o664]);
  file.close();
});

test('of files that grow while they are open, as in recording, only as many keep what they have read as the memory allows', () => {
  const memory = new MemoryBudget(5e6);
  const files = [1, 2, 3, 4].map(name => DatabaseFile.create(path.join(getHost().facts.documents, `${name}.vtxrec`)));
  const insert = 'insert into chunk (series, level, position, items) values (1, 1, ?, ?)';
  for (const file of files) {
    file.countIn(memory);
    for (const position of [1, 2, 3])
      file.transaction(() => file.prepare(insert).run(position, new Uint8Array(1e6).fill(position)));
  }
  expect(memory.usedBytes).toBeGreaterThan(2e6);
  expect(memory.usedBytes).toBeLessThan(5e6);
  for (const file of files) {
    expect(file.prepare('select count(*) from chunk').pluck().get()).toBe(3);
    file.close();
  }
  expect(memory.usedBytes).toBe(0);
});
