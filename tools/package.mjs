// Makes a package for Debian, Ubuntu and their kin of the newest build: npm run package. It holds all that the program needs
// but a browser, which it has the system install.
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { fileTypes, mimeInfo, mimeTypeOf } from './package/file-types.mjs';
import { writeIcons } from './package/icons.mjs';

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));
const templates = path.join(root, 'tools', 'package');
const architectures = { x64: 'amd64', arm64: 'arm64' };
/**
 * These serve both as commands to look for on the PATH and as package names in the Depends line,
 * where one of them is enough.
 */
const browsers = ['chromium', 'chromium-browser', 'google-chrome-stable', 'microsoft-edge-stable'];

/**
 * Laid out like the root of the target system: a path below it is the path after installation.
 */
const stage = fs.mkdtempSync(path.join(os.tmpdir(), 'varnel-package-'));
// Exit handlers can only do synchronous work. This one also runs after process.exit(1), so a
// failed run clears up too.
process.on('exit', () => fs.rmSync(stage, { recursive: true, force: true }));
const at = (...names) => path.join(stage, ...names);

/**
 * The mode needs its own chmod, since one given to writeFileSync would be cut down by the umask.
 */
function write(file, content, mode = 0o644) {
  fs.mkdirSync(path.dirname(file), { recursive: true });
  fs.writeFileSync(file, content);
  fs.chmodSync(file, mode);
}
const copyTemplate = (name, file, mode) => write(file, fs.readFileSync(path.join(templates, name)), mode);

/** Its name tells the program that it is an installed copy. */
function copyNode(file) {
  if (process.config.variables.node_shared) {
    throw new Error(
      'This Node.js needs libraries of its own system. Please make the package with one from nodejs.org.',
    );
  }
  // Copies the Node.js that runs this script, so the package fits the processor in process.arch,
  // which describe reads.
  fs.copyFileSync(process.execPath, file);
  fs.chmodSync(file, 0o755);
  const licences = [path.join(path.dirname(process.execPath), '..', 'LICENSE'), '/usr/share/doc/nodejs/LICENSE'];
  const licence = licences.find(one => fs.existsSync(one));
  if (licence) fs.copyFileSync(licence, path.join(path.dirname(file), 'LICENSE.nodejs'));
}

function copyProgram(folder) {
  // If dist/current is a link, cpSync would copy the link itself and not the folder behind it.
  fs.cpSync(fs.realpathSync(path.join(root, 'dist', 'current')), folder, {
    recursive: true,
    filter: file => !file.endsWith('.map'),
  });
  copyNode(path.join(folder, 'Varnel Tarvix'));
  copyTemplate('varnel-tarvix', path.join(folder, 'varnel-tarvix'), 0o755);
}

/** The newest version of the C library that anything in the package was linked with. */
function neededLibc(folder) {
  // Names come relative to the folder, so the pattern finds Node.js only at the top, under the
  // name that copyProgram gives it. Latin-1 makes one character of each byte, which keeps the
  // version names in a binary searchable.
  const versions = fs.readdirSync(folder, { recursive: true }).flatMap(name => {
    if (!/\.node$|^Varnel Tarvix$/.test(name)) return [];
    const text = fs.readFileSync(path.join(folder, name)).toString('latin1');
    return [...text.matchAll(/GLIBC_2\.(\d+)/g)].map(([, minor]) => Number(minor));
  });
  // Compared as numbers: GLIBC_2.4 and GLIBC_2.28 give 4 and 28, hence 2.28. As text, 2.4 would
  // win.
  return `2.${Math.max(...versions)}`;
}

function findBrowser() {
  const folders = (process.env.PATH ?? '').split(path.delimiter);
  // The order of names outweighs that of folders: chromium is sought in the whole PATH before
  // chromium-browser is sought at all.
  const files = browsers.flatMap(name => folders.map(folder => path.join(folder, name)));
  const found = process.env.VARNEL_BROWSER || files.find(file => fs.existsSync(file));
  if (!found) throw new Error('The icons are drawn by Chromium, Chrome or Edge: please install one of them.');
  return found;
}

function describe(program) {
  const { version, description } = JSON.parse(fs.readFileSync(path.join(root, 'package.json'), 'utf8'));
  // Counts what is in the stage by now, so the files of the program must come first. The link in
  // usr/bin leads to a folder that the stage lacks: stat would throw there, lstat does not.
  const size = fs.readdirSync(stage, { recursive: true }).reduce((sum, name) => sum + fs.lstatSync(at(name)).size, 0);
  const architecture = architectures[process.arch];
  if (!architecture) throw new Error(`There is no package for processors of the kind ${process.arch}.`);
  const control = `Package: varnel-tarvix
Version: ${version}
Architecture: ${architecture}
Maintainer: The Varnel Tarvix authors
Installed-Size: ${Math.ceil(size / 1024)}
Depends: ${browsers.join(' | ')}, libc6 (>= ${neededLibc(program)}), libstdc++6, procps
Recommends: shared-mime-info, desktop-file-utils, hicolor-icon-theme
Section: science
Priority: optional
Description: ${description.replace(/\.$/, '')}
`;
  return { control, fileName: `varnel-tarvix_${version}_${architecture}.deb` };
}

async function makePackage() {
  const program = at('usr', 'lib', 'varnel-tarvix', 'package');
  copyProgram(program);
  // Not recursive: it relies on copyProgram having made usr.
  fs.mkdirSync(at('usr', 'bin'));
  fs.symlinkSync('../lib/varnel-tarvix/current/varnel-tarvix', at('usr', 'bin', 'varnel-tarvix'));
  const entry = fs.readFileSync(path.join(templates, 'varnel-tarvix.desktop'), 'utf8');
  const types = fileTypes.map(type => `${mimeTypeOf(type)};`).join('');
  // The types are added as a last line, so the template must end with a line break and within its
  // main group.
  write(at('usr', 'share', 'applications', 'varnel-tarvix.desktop'), `${entry}MimeType=${types}\n`);
  write(at('usr', 'share', 'mime', 'packages', 'varnel-tarvix.xml'), mimeInfo);
  await writeIcons(root, at('usr', 'share', 'icons', 'hicolor'), findBrowser());
  const documents = { copyright: 'LICENSE', 'plug-ins.md': 'docs/plug-ins.md' };
  for (const [name, file] of Object.entries(documents)) {
    write(at('usr', 'share', 'doc', 'varnel-tarvix', name), fs.readFileSync(path.join(root, file)));
  }

  const { control, fileName } = describe(program);
  write(at('DEBIAN', 'control'), control);
  for (const name of ['postinst', 'prerm']) copyTemplate(name, at('DEBIAN', name), 0o755);
  // Capital X gives the right to execute only to folders and to files that have it already: 755
  // and 644 stay as they are, and the private temporary folder becomes readable.
  execFileSync('chmod', ['-R', 'u=rwX,go=rX', stage]);
  const file = path.join(root, 'dist', fileName);
  // Small enough, and made in seconds.
  execFileSync('dpkg-deb', ['--root-owner-group', '-Zzstd', '--build', stage, file], {
    stdio: ['ignore', 'ignore', 'inherit'],
  });
  return file;
}

console.log(
  await makePackage().catch(error => {
    // A failed start of a command names that command in error.path, which tells a missing dpkg-deb
    // from a missing file.
    console.error(
      error.code === 'ENOENT' && error.path === 'dpkg-deb'
        ? 'The tool dpkg-deb is needed: it comes with Debian and Ubuntu.'
        : error.message,
    );
    process.exit(1);
  }),
);
