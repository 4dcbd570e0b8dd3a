/*
 * Packs and unpacks real files through the host, each test in a fresh folder that `beforeEach`
 * fills with the same small tree under `root`. Archives and copies go beside `root`, so listing
 * the whole folder afterwards also shows leftovers such as half-written archives or unfinished
 * copies. Archives that `writeZip` would not make are built with yazl or by changing bytes.
 */
import fs from 'node:fs';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { beforeEach, expect, it, vi } from 'vitest';
import { ZipFile } from 'yazl';
import { getHost } from './current-host';

let folder: string;
const at = (...names: string[]) => path.join(folder, ...names);

beforeEach(() => {
  folder = fs.mkdtempSync(path.join(getHost().facts.current, 'zip-'));
  fs.mkdirSync(at('root', 's', 'empty'), { recursive: true });
  // The endings are compared with case, so `a.lock` and `b.tmp` stay out while `e.LOCK` goes in.
  // `s/none` covers a file of length 0, and the folder `s/empty` gets no entry because files alone
  // are packed.
  for (const name of ['a.lock', 'b.tmp', 'c.dat', 'e.LOCK', 's/d.txt', 's/none']) {
    fs.writeFileSync(at('root', name), name === 's/none' ? '' : `<${name}>`);
  }
});

it('packs a folder without locks and temporary files, and unpacks it', async () => {
  const progress = vi.fn();
  await getHost().writeZip(at('all.zip'), [{ path: at('root'), name: '' }], { progress });
  expect(progress).toHaveBeenCalledOnce(); // the first piece always reports, the next not before 250 ms
  expect(await getHost().isZip(at('all.zip'))).toBe(true);
  await getHost().readZip(at('all.zip'), at('new', 'copy'));
  expect(fs.readdirSync(at('new', 'copy'), { recursive: true }).sort()).toEqual([
    'c.dat',
    'e.LOCK',
    's',
    path.join('s', 'd.txt'),
    path.join('s', 'none'),
  ]);
  expect(fs.readFileSync(at('new', 'copy', 's', 'd.txt'), 'utf8')).toBe('<s/d.txt>');
});

it('packs of a file that grows what it had at the start', async () => {
  // Sizes are taken before the first piece is written, and this runs after it. `<s/d.txt>` has 9
  // bytes then, so reading ends at byte 8 and 'more' stays out.
  const progress = () => fs.appendFileSync(at('root', 's', 'd.txt'), 'more');
  await getHost().writeZip(at('all.zip'), [{ path: at('root'), name: '' }], { progress });
  await getHost().readZip(at('all.zip'), at('copy'));
  expect(fs.readFileSync(at('copy', 's', 'd.txt'), 'utf8')).toBe('<s/d.txt>');
});

it('shows an unpacked folder only when it is whole, and takes away what a crash has left of one', async () => {
  await getHost().writeZip(at('all.zip'), [{ path: at('root'), name: '' }]);
  // The name is the one `readZip` unpacks into before it renames the result to `copy`, so it has
  // to clear this away first.
  fs.mkdirSync(at('copy.unfinished.tmp', 'old'), { recursive: true });
  const wasThere: boolean[] = [];
  await getHost().readZip(at('all.zip'), at('copy'), { progress: () => wasThere.push(fs.existsSync(at('copy'))) });
  expect([wasThere, fs.readdirSync(at('copy')).sort()]).toEqual([
    [false, false, false],
    ['c.dat', 'e.LOCK', 's'],
  ]);
  expect(fs.readdirSync(folder).sort()).toEqual(['all.zip', 'copy', 'root']);
});

it('begins nothing that has no room unpacked, however small the archive is', async () => {
  const zip = new ZipFile();
  zip.addBuffer(Buffer.alloc(1_000_000), 'zeros', { compress: true });
  zip.end();
  await pipeline(zip.outputStream, fs.createWriteStream(at('small.zip')));
  // Room for 500 * 1000 = 500,000 bytes against 1,000,000 unpacked. `blocks` is left out and so is
  // not 0, which would skip the comparison.
  vi.spyOn(fs.promises, 'statfs').mockResolvedValueOnce({ bavail: 500, bsize: 1000 } as fs.StatsFs);
  await expect(getHost().readZip(at('small.zip'), at('copy'))).rejects.toMatchObject({ code: 'ENOSPC' });
  expect(fs.readdirSync(folder).sort()).toEqual(['root', 'small.zip']);
});

it('leaves nothing behind when it is cancelled, and takes that for no failure', async () => {
  await getHost().writeZip(at('all.zip'), [{ path: at('root'), name: '' }]);
  await getHost().writeZip(at('b.zip'), [{ path: at('root'), name: '' }], { cancelled: () => true });
  await getHost().readZip(at('all.zip'), at('copy'), { cancelled: () => true });
  // A target that holds files is refused before the run asks whether it is cancelled, so this one
  // fails all the same.
  const others = getHost().readZip(at('all.zip'), at('root'), { cancelled: () => true });
  await expect(others).rejects.toMatchObject({ code: 'ENOTEMPTY' });
  expect(fs.readdirSync(folder).sort()).toEqual(['all.zip', 'root']);
});

it.each(['../outside', '/outside'])('refuses an entry named %s and removes what it had unpacked', async name => {
  const zip = new ZipFile();
  zip.addBuffer(Buffer.from('x'), 'inside', { compress: true });
  zip.addBuffer(Buffer.from('y'), 'x'.repeat(name.length));
  zip.end();
  const pieces: Buffer[] = [];
  for await (const piece of zip.outputStream) pieces.push(piece as Buffer);
  // yazl takes no such names, so a run of x of equal length holds the place, in the entry's header
  // and in the directory at the end. Equal length keeps all offsets right, and latin1 turns each
  // byte into one character and back.
  const bytes = Buffer.concat(pieces).toString('latin1').replaceAll('x'.repeat(name.length), name);
  fs.writeFileSync(at('bad.zip'), bytes, 'latin1');
  await expect(getHost().readZip(at('bad.zip'), at('copy'))).rejects.toMatchObject({ name: 'HostError' });
  expect(fs.readdirSync(folder).sort()).toEqual(['bad.zip', 'root']);
});

it('overwrites no entry with another one that the disk takes for the same file', async () => {
  const zip = new ZipFile();
  // Two equal names clash on any disk, also where capitals count. The second file is opened with
  // the flag `wx`, which fails when the file exists.
  for (const data of ['first', 'second']) zip.addBuffer(Buffer.from(data), 'a', { compress: false });
  zip.end();
  await pipeline(zip.outputStream, fs.createWriteStream(at('twice.zip')));
  await expect(getHost().readZip(at('twice.zip'), at('copy'))).rejects.toMatchObject({ code: 'EEXIST' });
  expect(fs.readdirSync(folder).sort()).toEqual(['root', 'twice.zip']);
});

it('fails for a file that is gone', async () => {
  const missing = [{ path: at('gone'), name: 'gone' }];
  await expect(getHost().writeZip(at('b.zip'), missing)).rejects.toMatchObject({ code: 'ENOENT' });
});

it('refuses an archive in which a byte has changed', async () => {
  await getHost().writeZip(at('all.zip'), [{ path: at('root'), name: '' }]);
  const bytes = fs.readFileSync(at('all.zip'));
  // An entry's header has 30 fixed bytes, with the lengths of name and extra field at 26 and 28. A
  // name of five letters without extra field puts the content at 35.
  const firstContent = 30 + bytes.readUInt16LE(26) + bytes.readUInt16LE(28);
  // Flipping the lowest bit makes '<' (60) into '=' (61). The content is stored uncompressed and
  // keeps its length, so the checksum is what gives it away.
  bytes[firstContent] = (bytes[firstContent] ?? 0) ^ 1;
  fs.writeFileSync(at('bad.zip'), bytes);
  await expect(getHost().readZip(at('bad.zip'), at('copy'))).rejects.toThrow('Damaged');
  expect(fs.existsSync(at('copy'))).toBe(false);
});
