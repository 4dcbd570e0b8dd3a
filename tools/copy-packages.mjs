import fs from 'node:fs';
import path from 'node:path';

/** Serve only to make or try a package. */
const unneeded = [
  'prebuild-install',
  'better-sqlite3/deps',
  'better-sqlite3/src',
  'better-sqlite3/build/Release/obj',
  'better-sqlite3/build/Release/obj.target',
  'better-sqlite3/build/Release/.deps',
  'better-sqlite3/build/Release/sqlite3.a',
  'better-sqlite3/build/Release/test_extension.node',
  'h5wasm/test',
  'h5wasm/dist/iife',
];

/**
 * Gives `program` all packages that its scripts import, with what these need in turn: updates of those in `root` do not
 * reach it. Files are not copied but linked, so they take no place.
 */
export function copyPackages(root, program) {
  const { dependencies } = JSON.parse(fs.readFileSync(path.join(root, 'package.json'), 'utf8'));
  const scripts = ['node', 'workers'].flatMap(folder =>
    fs
      .readdirSync(path.join(program, folder), { recursive: true })
      .filter(file => file.endsWith('.js'))
      .map(file => fs.readFileSync(path.join(program, folder, file), 'utf8')),
  );
  const isImported = name =>
    scripts.some(text => new RegExp(`(from |import\\(|resolve\\()["']${name}["'/]`).test(text));
  const found = new Set();
  for (const name of Object.keys(dependencies)) if (isImported(name)) add(name, root);

  function add(name, user) {
    const folder = findPackage(name, user, root);
    // Many packages come in a variant for each system, of which one is installed.
    if (!folder || found.has(folder) || unneeded.includes(name)) return;
    found.add(folder);
    const needs = JSON.parse(fs.readFileSync(path.join(folder, 'package.json'), 'utf8'));
    for (const needed of Object.keys({ ...needs.dependencies, ...needs.optionalDependencies })) add(needed, folder);
  }

  const packages = path.join(root, 'node_modules');
  for (const folder of found)
    link(folder, path.join(program, 'node_modules', path.relative(packages, folder)), packages);
}

/** As Node.js looks for it: beside the package that uses it, then further up. */
function findPackage(name, user, root) {
  for (let folder = user; folder.startsWith(root); folder = path.dirname(folder)) {
    const found = path.join(folder, 'node_modules', name);
    if (fs.existsSync(path.join(found, 'package.json'))) return found;
  }
  return undefined;
}

function link(from, to, packages) {
  fs.mkdirSync(to, { recursive: true });
  for (const entry of fs.readdirSync(from, { withFileTypes: true })) {
    const [source, target] = [path.join(from, entry.name), path.join(to, entry.name)];
    if (entry.name === 'node_modules' || unneeded.includes(path.relative(packages, source).replaceAll(path.sep, '/')))
      continue;
    if (entry.isDirectory()) link(source, target, packages);
    else {
      try {
        fs.linkSync(source, target);
      } catch {
        fs.copyFileSync(source, target); // from another drive
      }
    }
  }
}
