/** Runs scripts that were offered to this window as modules that can load each other. */

export type ModuleFunction = (
  module: { exports: unknown },
  exports: unknown,
  require: (name: string) => unknown,
) => unknown;

/** By their names relative to the plug-in's folder, with "/". */
export type ModuleFiles = ReadonlyMap<string, ModuleFile>;
export type ModuleFile =
  | { readonly type: 'script'; readonly run: ModuleFunction }
  | { readonly type: 'data'; readonly json: string }
  /** Only concerns those who load it. */
  | { readonly type: 'broken'; readonly error: Error };

/** Every call runs the scripts afresh. `libraries` answers nothing for a name that it does not know. */
export function evaluateModule(entry: string, files: ModuleFiles, libraries: (name: string) => unknown): unknown {
  const loaded = new Map<string, { exports: unknown }>();

  const load = (name: string, file: ModuleFile): unknown => {
    const known = loaded.get(name);
    if (known) return known.exports; // perhaps half-way, in a ring
    if (file.type === 'broken') throw file.error;
    if (file.type === 'data') return JSON.parse(file.json);
    const module: { exports: unknown } = { exports: {} };
    loaded.set(name, module);
    file.run(module, module.exports, wanted => {
      const library = wanted.startsWith('.') ? undefined : libraries(wanted);
      if (library !== undefined) return library;
      const path = wanted.startsWith('.') ? resolve(name, wanted) : undefined;
      const found = path !== undefined && candidates(path).find(candidate => files.has(candidate));
      const next = found ? files.get(found) : undefined;
      if (found && next) return load(found, next);
      throw new Error(`Cannot find module '${wanted}': plug-ins can load their own files and the program's libraries.`);
    });
    return module.exports;
  };

  const first = files.get(entry);
  if (!first) throw new Error(`The plug-in's file '${entry}' has not been prepared.`);
  return load(entry, first);
}

const candidates = (path: string): string[] =>
  path ? [path, `${path}.js`, `${path}.json`, `${path}/index.js`] : ['index.js'];

/** Nothing for what lies outside the plug-in's folder. */
function resolve(from: string, wanted: string): string | undefined {
  const parts = from.split('/').slice(0, -1);
  for (const part of wanted.split('/')) {
    if (part === '..') {
      if (parts.pop() === undefined) return undefined;
    } else if (part && part !== '.') parts.push(part);
  }
  return parts.join('/');
}
