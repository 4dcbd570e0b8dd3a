/*
 * Runs the Node.js host against real files in a folder made anew for each test, with the user's
 * data in a subfolder of it. One table of cases runs twice, over the file calls that answer at
 * once and over their counterpart for pages, so both must agree on results and error codes. Later
 * groups cover the calls that answer with a promise, the notes taken in place of desktop effects,
 * and the compiling, finding and offering of plug-in scripts. Table rows hold functions, and
 * `outcome` reduces what each one returns or throws to a single value to compare.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { getHost } from './current-host';
import { filesNow } from './files-now';
import { filesNowForPages } from './files-now-for-pages';
import type { Host } from './host';
import { createNodeHost, type NodeHost } from './node-host';
import { protectedFolders } from './refusals';

let host: NodeHost;
let folder: string;
/**
 * Reads `folder` when it is called. The tables below are built before `beforeEach` has run, so
 * their rows may call this only inside functions.
 */
const at = (...names: string[]) => path.join(folder, ...names);

// Each test may rename, remove or replace what it finds here, because the next one gets its own
// folder and its own host.
beforeEach(() => {
  folder = fs.mkdtempSync(path.join(getHost().facts.current, 'case-'));
  host = createNodeHost({ folder: at('user') });
  fs.mkdirSync(at('sub'));
  // One character but two bytes in UTF-8, so the sizes of 2 expected below show that bytes are
  // counted, not characters.
  fs.writeFileSync(at('a.txt'), 'é');
  fs.symlinkSync(at('a.txt'), at('link'));
});

/** What a call answers, or the code of its error. */
async function outcome(call: () => unknown): Promise<unknown> {
  try {
    // Without `await` a rejected promise would leave this function past the `catch`, and the
    // caller would get the rejection instead of the code.
    return await call();
  } catch (error) {
    const { name, code, message } = error as { name: string; code: string; message: string };
    // Fails the test when a plain Node.js error comes through, even if its code is the expected
    // one.
    expect({ name, message }).toEqual({ name: 'HostError', message: expect.stringMatching(/^([A-Z]+: |Refused: )/) });
    return code;
  }
}

type NowHost = Pick<Host, keyof ReturnType<typeof filesNow>>;

// The calls for a page are cast to the types of the direct ones. That works here because `outcome`
// awaits whatever comes back, be it a value or a promise.
describe.each([
  ['answered at once', (kept: string[]) => filesNow(kept)],
  ['answered to a page', (kept: string[]) => filesNowForPages(kept) as unknown as NowHost],
])('files, %s', (_, create) => {
  // A function, since `host` is not set until `beforeEach` has run. The protected folders are thus
  // those of the current test's host.
  const files = () => create(protectedFolders(host.facts));

  // The third entry of a row is the result, or the error code where the call is to fail.
  it.each<[string, (host: NowHost) => unknown, unknown]>([
    ['finds a file', now => now.exists(at('a.txt')), true],
    ['follows links when it looks', now => now.exists(at('link')), true],
    ['finds nothing', now => now.exists(at('b.txt')), false],
    ['tells nothing of what is not there', now => now.status(at('b.txt')), undefined],
    ['tells nothing of what lies below a file', now => now.status(at('a.txt', 'b')), undefined],
    [
      'describes what a link leads to',
      now => now.status(at('link')),
      expect.objectContaining({ kind: 'file', size: 2 }),
    ],
    ['describes a link', now => now.status(at('link'), 'keep'), expect.objectContaining({ kind: 'link' })],
    ['does not list what is missing', now => now.list(at('none')), 'ENOENT'],
    ['reads UTF-8', now => now.readText(at('a.txt')), 'é'],
    ['reads no folder', now => now.readText(at('sub')), 'EISDIR'],
    ['adds to a log in a folder of its own', now => now.addToLog(at('logs', 'a.txt'), 'x'), undefined],
    ['writes no second new file', now => now.writeText(at('a.txt'), '', 'new'), 'EEXIST'],
    ['flushes', now => now.flush(at('a.txt')), undefined],
    ['makes no folder twice', now => now.makeFolder(at('sub')), 'EEXIST'],
    ['makes no parents unasked', now => now.makeFolder(at('x', 'y')), 'ENOENT'],
    ['does not mind a folder that is there', now => now.makeFolder(at('sub'), 'make'), undefined],
    ['renames nothing that is missing', now => now.rename(at('none'), at('b')), 'ENOENT'],
    ['removes nothing that is missing', now => now.remove(at('none')), 'ENOENT'],
    ['copies nothing that is missing', now => now.copyFolder(at('none'), at('b')), 'ENOENT'],
    ['refuses a relative path', now => now.exists('a.txt'), 'EREFUSED'],
    ['refuses a path with a NUL', now => now.readText(`${at('a.txt')}\0.png`), 'EREFUSED'],
    ['refuses to rename to a relative path', now => now.rename(at('a.txt'), 'b'), 'EREFUSED'],
    ['refuses to remove the home folder', now => now.remove(at('user', 'home')), 'EREFUSED'],
    ['refuses to rename what holds the documents', now => now.rename(at('user'), at('b')), 'EREFUSED'],
    [
      'refuses to remove the home folder by a link',
      now => {
        // `way/home` is the home folder by another name. A check that compared only the text of
        // the paths would let it through, so the link has to be resolved first.
        fs.symlinkSync(at('user'), at('way'));
        return now.remove(at('way', 'home'));
      },
      'EREFUSED',
    ],
    ['refuses to remove the root', now => now.remove(path.parse(folder).root), 'EREFUSED'],
    [
      'knows the drive of a path',
      now => now.driveType(at('a.txt')),
      expect.stringMatching(/internal|external|network|unknown/),
    ],
  ])('%s', async (_name, call, expected) => {
    expect(await outcome(() => call(files()))).toEqual(expected);
  });

  // The steps build on each other, so their order matters: each one uses the files that the
  // earlier ones left.
  it('writes, appends, renames over a file, copies over files and removes', async () => {
    const now = files();
    await now.writeText(at('b.txt'), 'one', 'new');
    await now.writeText(at('b.txt'), ' two', 'append');
    // `a.txt` held "é" until now. Reading "one two" from it proves both the append and the
    // replacement.
    await now.rename(at('b.txt'), at('a.txt'));
    expect(fs.readFileSync(at('a.txt'), 'utf8')).toBe('one two');
    await now.makeFolder(at('x', 'y'), 'make');
    // Here "new" is the content; no mode is given. It has to win over the "old" in `sub/c` when
    // the folder is copied.
    await now.writeText(at('x', 'y', 'c'), 'new');
    await now.writeText(at('sub', 'c'), 'old');
    await now.copyFolder(at('x', 'y'), at('sub'));
    expect(fs.readFileSync(at('sub', 'c'), 'utf8')).toBe('new');
    // `remove` takes a folder only when it is empty, so `sub/c` has to go before `sub` can.
    expect(await outcome(() => now.remove(at('sub')))).toBe('ENOTEMPTY');
    await now.remove(at('sub', 'c'));
    await now.remove(at('sub'));
    // Takes away the link alone: `a.txt`, to which it leads, is still in the final listing.
    await now.remove(at('link'));
    expect(await now.list(folder)).toEqual(
      expect.arrayContaining([
        { name: 'a.txt', kind: 'file' },
        { name: 'x', kind: 'folder' },
      ]),
    );
    expect(fs.readdirSync(folder).sort()).toEqual(['a.txt', 'user', 'x']);
  });
});

describe('files, answered later', () => {
  // In the measure with endings, `a.txt` drops out by ".txt" and `link` by its whole name, which
  // leaves 0 bytes.
  it.each<[string, () => unknown, unknown]>([
    ['copies over nothing', () => host.copyFile(at('a.txt'), at('link')), 'EEXIST'],
    ['removes no missing folder', () => host.removeFolder(at('none')), 'ENOENT'],
    ['removes no file as a folder', () => host.removeFolder(at('a.txt')), 'ENOTDIR'],
    ['measures without following links', () => host.measure(at('a.txt')), 2],
    ['leaves endings out of the measure', () => host.measure(folder, ['.txt', 'link']), 0],
    ['measures nothing that is missing', () => host.measure(at('none')), 'ENOENT'],
    ['needs a folder for the free space', () => host.freeSpace(at('none')), 'ENOENT'],
    ['knows the free space', () => host.freeSpace(folder), { free: expect.any(Number), size: expect.any(Number) }],
    ['takes no text for an archive', () => host.isZip(at('a.txt')), false],
    ['trashes nothing that is missing', () => host.trash(at('none')), 'ENOENT'],
    ['refuses to trash the documents', () => host.trash(host.facts.documents), 'EREFUSED'],
    [
      'refuses to remove the documents where they truly lie',
      () => {
        // The documents now lie in `papers`, and their old path is a link to it. A new host is
        // needed because `createNodeHost` works out the protected folders once, when it is called.
        fs.renameSync(host.facts.documents, at('papers'));
        fs.symlinkSync(at('papers'), host.facts.documents);
        return createNodeHost({ folder: at('user') }).removeFolder(at('papers'));
      },
      'EREFUSED',
    ],
    [
      'refuses to empty a folder by a link to it',
      () => {
        // A separator at the end can make the system look through a link to its target. ENOTDIR
        // shows that the link itself is judged, and `sub` is not emptied.
        fs.symlinkSync(at('sub'), at('way'));
        return host.removeFolder(at('way') + path.sep);
      },
      'ENOTDIR',
    ],
    ['refuses to remove the program', () => host.removeFolder(host.facts.program), 'EREFUSED'],
    ['refuses to move what holds the home folder', () => host.moveFolder(at('user'), at('b')), 'EREFUSED'],
    ['refuses to open a file', () => host.openOutside('file:///etc/passwd'), 'EREFUSED'],
    ['refuses to open a script', () => host.openOutside('javascript:alert(1)'), 'EREFUSED'],
  ])('%s', async (_name, call, expected) => {
    expect(await outcome(call)).toEqual(expected);
  });

  it('saves, loads, copies, moves, browses and removes', async () => {
    await host.saveText(at('sub', 'b'), 'text');
    expect(await host.loadText(at('sub', 'b'))).toBe('text');
    await host.copyFile(at('sub', 'b'), at('sub', 'c'));
    await host.moveFolder(at('sub'), at('moved'));
    // This link leads back to the folder that holds it, so a removal that followed links would go
    // round in it. The next one leads nowhere.
    fs.symlinkSync(at('moved'), at('moved', 'loop'));
    fs.symlinkSync(at('gone'), at('moved', 'dead'));
    const entries = await host.browse(at('moved'));
    // A link is listed as the kind of its target, and as "link" only when there is no target.
    // Keyed by name, the comparison does not depend on the order of the entries.
    expect(Object.fromEntries(entries.map(entry => [entry.name, entry.kind]))).toEqual({
      b: 'file',
      c: 'file',
      loop: 'folder',
      dead: 'link',
    });
    await host.removeFolder(at('moved'));
    expect(host.exists(at('moved'))).toBe(false);
    expect(await host.places()).toContainEqual({ name: 'Documents', path: host.facts.documents, kind: 'folder' });
  });

  it('moves no folder to another drive where two of its files would become one', async () => {
    fs.writeFileSync(at('sub', 'b'), 'mine');
    // EXDEV is what a rename between two drives gives. Only the first rename fails, which sends
    // the move down its copying path; later ones reach the real function.
    vi.spyOn(fs.promises, 'rename').mockRejectedValueOnce(Object.assign(new Error(), { code: 'EXDEV' }));
    // As one that was copied a moment ago is found on a drive that ignores capitals.
    fs.mkdirSync(at(`moved.${process.pid}.moving`));
    // The copy of `sub/b` meets this file under the same name and must stop instead of writing
    // over it.
    fs.writeFileSync(at(`moved.${process.pid}.moving`, 'b'), 'other');
    await expect(host.moveFolder(at('sub'), at('moved'))).rejects.toThrow('already exists');
    // After the failure the source is whole and the destination has not appeared, not even half
    // filled.
    expect([fs.readFileSync(at('sub', 'b'), 'utf8'), fs.existsSync(at('moved'))]).toEqual(['mine', false]);
  });

  it('notes what would reach the desktop', async () => {
    await host.openOutside('https://example.org/a b');
    // The file does leave its place: it is moved into a numbered folder under `user/Trash`. The
    // note keeps the path that was asked for.
    await host.trash(at('a.txt'));
    expect(host.exists(at('a.txt'))).toBe(false);
    expect(host.noted).toEqual([
      { call: 'openOutside', arguments: ['https://example.org/a%20b'] },
      { call: 'trash', arguments: [at('a.txt')] },
    ]);
  });
});

describe('plug-in scripts', () => {
  it('compiles in a process of its own, which sees no environment', async () => {
    const program = at('program');
    const without = createNodeHost({ folder: at('user'), facts: { program } });
    // The program folder does not exist yet, so there is no compiler to start.
    await expect(without.compilePlugin(at('a.ts'), at('out'))).rejects.toThrow('has no compiler for plug-ins');
    fs.mkdirSync(path.join(program, 'workers'), { recursive: true });
    // Stands in for the compiler and prints what it was given: its arguments one per line, the
    // number of its environment variables and its working folder.
    const compiler = 'console.log(process.argv.slice(2).join("\\n"), Object.keys(process.env).length, process.cwd())';
    fs.writeFileSync(path.join(program, 'workers', 'compile-typescript.js'), compiler);
    const other = createNodeHost({ folder: at('user'), facts: { program } });
    // The path with a space arrives as one argument, with quotes around it, and the 0 is the count
    // of environment variables.
    expect(await other.compilePlugin(at('a b.ts'), at('out'))).toBe(`'${at('a b.ts')}'\n'${at('out')}' 0 ${program}\n`);
    // Any exit code but zero has to reach the caller as a `HostError`.
    fs.writeFileSync(path.join(program, 'workers', 'compile-typescript.js'), 'process.exit(3)');
    await expect(other.compilePlugin(at('a.ts'), at('out'))).rejects.toMatchObject({ name: 'HostError' });
  });

  it.skipIf(process.platform === 'win32')(
    'reads all plug-ins, also through links, but none in a ring and no pipe',
    async () => {
      const device = path.join(host.facts.documents, 'Varnel Tarvix', 'Plugins', 'Devices', 'one');
      for (const folder of [path.join(device, 'lib'), at('elsewhere')]) host.makeFolder(folder, 'make');
      for (const file of [path.join(device, 'one.js'), at('elsewhere/two.js')]) host.writeText(file, '1');
      fs.symlinkSync(at('elsewhere'), path.join(device, 'linked'));
      // Three links back to the top multiply at each level: ten levels down there would be 3^10 =
      // 59049 ways to the same files, so a limit on depth alone would not do.
      for (const name of ['a', 'b', 'c']) fs.symlinkSync(device, path.join(device, 'lib', name));
      // Opening a pipe to read it waits for a writer, and none comes here. The name ends in `.js`
      // so that the ending alone does not rule it out.
      execFileSync('mkfifo', [path.join(device, 'pipe.js')]);
      const files = (await host.readPlugins()).map(({ file }) => path.relative(device, file));
      // Plug-ins outside `device` have relative paths that begin with ".." and are left out.
      // `two.js` is listed under the link's name, not where it lies.
      expect(files.filter(file => !file.startsWith('..'))).toEqual(['linked/two.js', 'one.js']);
    },
  );

  it('offers a file of a plug-in folder as it was when it was checked', async () => {
    const file = path.join(host.facts.documents, 'Varnel Tarvix', 'Plugins', 'Devices', 'one', 'one.js');
    host.makeFolder(path.dirname(file), 'make');
    // Both ends are awkward to wrap in a function: a `#!` line is valid only at the very start of
    // a script, and the comment at the end would swallow a closing brace on the same line.
    host.writeText(file, '#!/usr/bin/env node\nmodule.exports = 7; // end');
    // Has the length of a SHA-1 in hex but is not that of this file, so the offer is refused.
    const digest = '0'.repeat(40);
    expect(await outcome(() => host.offerScript(file, digest))).toBe('EREFUSED');
    const address = await host.offerScript(file, createHash('sha1').update(host.readText(file)).digest('hex'));
    // Running the script only registers a function in `__offered` under the address. The plug-in's
    // own code runs when that function is called with a module, whose `exports` it sets.
    new Function(host.offered.get(address)?.script ?? '')();
    const module = { exports: {} };
    (globalThis as unknown as { __offered: Record<string, (m: object) => void> }).__offered[address](module);
    expect(module.exports).toBe(7);
    expect(await outcome(() => host.offerScript(at('a.txt'), digest))).toBe('EREFUSED');
  });
});
