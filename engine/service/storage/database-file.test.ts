import path from 'node:path';
import Database from 'better-sqlite3';
import { getHost } from 'shell/host/current-host';
import { expect, test, vi } from 'vitest';
import { DatabaseFile } from './database-file';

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
