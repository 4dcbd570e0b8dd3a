/*
 * Opens database files that have been tampered with and checks which ones the gate refuses,
 * repairs or lets through. Each test starts from a fresh, valid file in a temporary folder of its
 * own. It then changes that file, or puts something beside it, without going through DatabaseFile,
 * and only afterwards calls DatabaseFile.open.
 */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { DatabaseFile } from './database-file';
import { kFormerTables } from './schema';

let folder: string;
let file: string;

beforeEach(() => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'gate-'));
  file = path.join(folder, 'a.vtxrec');
  DatabaseFile.create(file).close();
});
afterEach(() => fs.rmSync(folder, { recursive: true }));

/** A rollback journal without pages, which may name another one, as the database writes it for commits to several files. */
function journal(pages: number, name = ''): Buffer {
  const magic = Buffer.from('d9d505f920a163d7', 'hex');
  const header = Buffer.alloc(512);
  magic.copy(header);
  // The gate multiplies the numbers at 16 and 24 to learn how long the file once was. The count of
  // page copies at 8 stays zero.
  header.writeUInt32BE(pages, 16);
  header.writeUInt32BE(512, 20);
  header.writeUInt32BE(4096, 24);
  if (!name) return header;
  const text = Buffer.from(name);
  const numbers = Buffer.alloc(8);
  numbers.writeUInt32BE(text.length, 0);
  // SQLite ignores a name whose bytes do not add up to this, and the test would then prove
  // nothing.
  const sum = text.reduce((total, byte) => total + byte, 0);
  numbers.writeUInt32BE(sum, 4);
  return Buffer.concat([header, Buffer.alloc(4), text, numbers, magic]);
}

test.each(['a.vtxrec', 'a.vtxrec.lock'])('a journal beside %s removes no other file', name => {
  const victim = path.join(folder, 'thesis.txt');
  fs.writeFileSync(victim, 'years of work');
  // A lock with content is not one of ours, so it is removed together with its journal, and
  // opening succeeds. The journal beside the database itself leads to a refusal instead.
  fs.copyFileSync(file, `${file}.lock`);
  fs.writeFileSync(path.join(folder, `${name}-journal`), journal(fs.statSync(file).size / 4096, victim));
  const open = () => DatabaseFile.open(file).close();
  if (name === 'a.vtxrec') expect(open).toThrow(`${file} was not made by this program or is damaged.`);
  else open();
  expect(fs.readFileSync(victim, 'utf8')).toBe('years of work');
  expect(fs.readdirSync(folder).filter(one => one.includes('.lock'))).toEqual([]);
});

test('what a crash left half done is taken back, but not in a copy from yesterday that was put in its place', () => {
  const add = (name: string) => {
    const opened = DatabaseFile.open(file);
    opened.transaction(() => opened.prepare('insert into stream (name) values (?)').run(name));
    opened.close();
  };
  const reopen = (content: Buffer, journalOfCrash: Buffer) => {
    fs.writeFileSync(file, content);
    fs.writeFileSync(`${file}-journal`, journalOfCrash);
    const opened = DatabaseFile.open(file);
    const names = opened.prepare('select name from stream order by id').pluck().all();
    expect(opened.prepare('pragma integrity_check').pluck().get()).toBe('ok');
    opened.close();
    return names;
  };
  add('yesterday');
  const yesterday = fs.readFileSync(file);
  add('today');
  add('tonight');

  // It needs new pages, which changes the first one.
  const connection = new Database(file);
  // The name has 20,000 characters, so it cannot fit into one page of 4096 bytes.
  connection.exec(`begin; insert into stream (name) values ('${'half'.repeat(5000)}')`);
  const pages = fs.readFileSync(`${file}-journal`);
  connection.exec('commit');
  connection.close();
  // Just before the commit reaches the file, the journal gets its beginning.
  journal(0).copy(pages, 0, 0, 8);
  // Each copy is a page between two numbers of four bytes. Three copies after the 512 bytes of the
  // header make 12,824 bytes, and (12,824 - 512) / 4104 gives 3 again.
  pages.writeUInt32BE((pages.length - 512) / (4 + 4096 + 4), 8);

  expect(reopen(fs.readFileSync(file), pages)).toEqual(['yesterday', 'today', 'tonight']);
  // If the first page in the journal counts 7 commits, the gate accepts a file with 7 or 8.
  // Yesterday's lacks two more commits, so it has 5 at most and its journal is renamed.
  expect(reopen(yesterday, pages)).toEqual(['yesterday']);
  expect(fs.readFileSync(`${file}-journal.old`).equals(pages)).toBe(true);
});

test('a journal does not make a small file fill the disk', () => {
  // 1e8 pages of 4096 bytes claim about 410 GB, far beyond the 64 MB that a journal may bring
  // back.
  fs.writeFileSync(`${file}-journal`, journal(1e8));
  expect(() => DatabaseFile.open(file)).toThrow(`${file} is damaged.`);
});

// Each leaves a statement in sqlite_master that the gate does not know. It compares texts, so even
// a harmless extra column is refused.
test.each([
  `alter table stream rename to other; create view stream as
    with recursive n(i) as (select 1 union all select i + 1 from n) select i as id, 'x' as name from n`,
  'create trigger t after insert on stream begin delete from block; end',
  'create virtual table v using fts5(text)',
  'alter table block add column x generated always as (number * 2)',
])('a file in which somebody has done "%s" is refused', sql => {
  const connection = new Database(file);
  connection.exec(sql);
  connection.close();
  expect(() => DatabaseFile.open(file)).toThrow(`${file} was not made by this program or is damaged.`);
});

test.skipIf(process.platform === 'win32').each(['a.vtxrec', 'a.vtxrec-journal'])(
  '%s as a pipe holds up nobody',
  name => {
    fs.rmSync(path.join(folder, name), { force: true });
    execFileSync('mkfifo', [path.join(folder, name)]);
    // The message names whichever path is the pipe, so only its end is compared.
    expect(() => DatabaseFile.open(file)).toThrow('was not made by this program or is damaged.');
  },
);

test('files of former versions are let through', () => {
  const connection = new Database(file);
  // The gate asks whether each table in the file is known, not whether each known table is there.
  connection.exec(`drop table newest; drop table moments; drop table chunk; ${kFormerTables}`);
  connection.close();
  DatabaseFile.open(file).close();
});
