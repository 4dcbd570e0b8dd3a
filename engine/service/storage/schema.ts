/**
 * The tables of a project or recording file. Files live long: a new version must read every earlier one. A file with any
 * other table is refused, so a new table needs a new `kFileVersion`, and a former text of one goes to `kFormerTables`.
 * Samples in another form need one as well: former programs would read them wrongly.
 */

/** "VTxf": tells our files from other databases. */
export const kApplicationId = 0x56547866;
export const kFileVersion = 1;
/** A second of samples changes some pages only by a few numbers, and each of them is written twice. */
export const kPageSize = 4096;
/** Items in a row of "chunk": with its numbers such a row just fits on four pages, so a few samples cost no more. */
export const kItemsPerRow = 4000;

/**
 * Samples that do not fill a chunk yet: a row for each second and rate, with the samples of all series one behind the other.
 * It only grows at its end, so that a second changes few pages. "parts" has series, first sample and number for each. Files
 * of former versions get the table with their next block.
 */
export const kNewestTable = `
  create table if not exists newest (id integer primary key, block integer not null, parts blob not null, samples blob not null);
`;

export const kSchema = `
  create table stream (id integer primary key, name text not null unique);
  -- One after another the parts are the stream; "start" is a part's first byte.
  create table stream_part (stream integer, start integer, bytes blob not null, primary key (stream, start)) without rowid;

  -- What the page knows of the recording, as it stood when the snapshot stream was written.
  create table structure (id integer primary key check (id = 1), text text not null);

  -- Blocks as they were recorded; what was deleted of them since stands in the structure.
  create table block (number integer primary key autoincrement, setup text not null, ticks integer not null, finished integer not null);
  create table series (id integer primary key, block integer not null, place integer not null, samples integer not null);
  create index series_of_block on series (block, place);
  -- Row by row the items of each level. The table grows at its end, whatever channel comes next.
  create table chunk (series integer, level integer, position integer, items blob not null, primary key (series, level, position));
  -- Number, mean and squares of every 4000 samples, for as many as a chunk has.
  create table moments (series integer, position integer, bins blob not null, primary key (series, position));
  -- Samples that do not fill a chunk yet, as former versions kept them: a row for each second and series.
  create table tail (series integer, sample integer, samples blob not null, primary key (series, sample)) without rowid;
  -- Coarse levels counted from another sample than the first, for blocks that a deletion cut.
  create table shifted_chunk (series integer, sample integer, level integer, position integer, items blob not null,
    primary key (series, sample, level, position)) without rowid;

  -- Comments made by devices while recording.
  create table comment (id integer primary key, record text not null);
  ${kNewestTable}
`;

/** As the first version made them. */
export const kFormerTables = `
  create table chunk (series integer, level integer, position integer, items blob not null, primary key (series, level, position)) without rowid;
`;
