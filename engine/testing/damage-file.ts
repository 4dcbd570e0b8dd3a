import fs from 'node:fs';
import Database from 'better-sqlite3';
import type { makeRandom } from 'libs/varn-testing/make-random';

type Random = ReturnType<typeof makeRandom>;

/** What drives, other programs and people who mean no good leave where a sensible number was. */
const kValues = [0, -1, 1, 0.5, 7, 1e9, 1e15, -1e15, 2 ** 53, 1e300, 1e-300, 'x', '', null, true];
const kColumns = [...kValues.map(value => (typeof value === 'boolean' ? 1 : value)), Buffer.from([1, 2, 3])];

/** Does one damage to a file of the program, and says which. */
export function damageFile(file: string, random: Random): string {
  const kinds = [damageBytes, damageBytes, cutShort, damageRow, damageRow, damageRecord, damageRecord, damageRecord];
  return random.pick(kinds)(file, random);
}

function damageBytes(file: string, random: Random): string {
  const bytes = fs.readFileSync(file);
  // The numbers by which everything else is found stand at the start of a page.
  const at = random.below(2)
    ? random.below(bytes.length)
    : Math.min(bytes.length - 1, 4096 * random.below(bytes.length / 4096) + random.below(120));
  const length = random.below(2) ? 1 : random.below(100);
  for (let i = at; i < Math.min(bytes.length, at + length); i++) bytes[i] = random.below(256);
  fs.writeFileSync(file, bytes);
  return `${length} bytes from ${at} on`;
}

function cutShort(file: string, random: Random): string {
  const size = random.below(fs.statSync(file).size);
  fs.truncateSync(file, size);
  return `cut to ${size} bytes`;
}

function damageRow(file: string, random: Random): string {
  return inTable(file, random, (database, table, row) => {
    const what = random.below(5);
    if (what === 0) {
      database.prepare(`delete from ${table} where ${keyOf(row)}`).run(...Object.values(row));
      return 'removed';
    }
    const names = Object.keys(row);
    const name = random.pick(names);
    const value = random.pick(kColumns);
    if (what === 1) {
      const copy = { ...row, [name]: value };
      const places = names.map(() => '?');
      database.prepare(`insert or replace into ${table} values (${places})`).run(...Object.values(copy));
    } else {
      database
        .prepare(`update or replace ${table} set ${name} = ? where ${keyOf(row)}`)
        .run(value, ...Object.values(row));
    }
    return `${name} = ${value}${what === 1 ? ' in a copy' : ''}`;
  });
}

/** A value somewhere in a text of the kind that the program stores. */
function damageRecord(file: string, random: Random): string {
  return inTable(file, random, (database, table, row) => {
    const texts = Object.entries(row).filter(([, value]) => /^[[{]/.test(String(value)));
    const [name, text] = random.pick(texts) ?? [];
    if (!name) return 'nothing';
    const lines = String(text).split('\n').filter(Boolean);
    const line = random.below(lines.length);
    const record = JSON.parse(lines[line] as string);
    const value = random.pick(kValues);
    const where = setSomewhere(record, value, random);
    lines[line] = JSON.stringify(record);
    const whole = lines.join('\n') + (String(text).endsWith('\n') ? '\n' : '');
    const stored = typeof text === 'string' ? whole : Buffer.from(whole);
    database.prepare(`update ${table} set ${name} = ? where ${keyOf(row)}`).run(stored, ...Object.values(row));
    return `${where} = ${JSON.stringify(value)}`;
  });
}

type Row = Record<string, string | number | Buffer | null>;

const keyOf = (row: Row): string =>
  Object.keys(row)
    .map(name => `${name} is ?`)
    .join(' and ');

function inTable(
  file: string,
  random: Random,
  work: (database: Database.Database, table: string, row: Row) => string,
): string {
  const database = new Database(file);
  try {
    const tables = database.prepare(`select name from sqlite_master where type = 'table'`).pluck().all() as string[];
    const used = tables.filter(name => database.prepare(`select 1 from ${name}`).get() !== undefined);
    const table = random.pick(used);
    const rows = database.prepare(`select * from ${table}`).all() as Row[];
    const row = random.pick(rows);
    try {
      return `${table}: ${work(database, table, row)}`;
    } catch (error) {
      return `${table}: not possible (${(error as Error).message})`;
    }
  } finally {
    database.close();
  }
}

function setSomewhere(record: object, value: unknown, random: Random): string {
  const places: { holder: Record<string, unknown>; key: string; path: string }[] = [];
  const collect = (holder: object, path: string) => {
    for (const [key, inside] of Object.entries(holder)) {
      places.push({ holder: holder as Record<string, unknown>, key, path: `${path}.${key}` });
      if (typeof inside === 'object' && inside !== null) collect(inside, `${path}.${key}`);
    }
  };
  collect(record, '');
  const place = random.pick(places);
  if (!place) return 'nothing';
  place.holder[place.key] = value;
  return place.path;
}
