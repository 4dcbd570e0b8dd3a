/**
 * Where plug-ins lie. Each is a folder in one of the three sub-folders of a root, and begins in the file that bears the
 * folder's name. What is made from a TypeScript plug-in lies in the program's data, apart for each plug-in.
 */
import { deleteFolderRecursive } from 'libs/file-utility/file-utility';
import { getPath } from 'libs/file-utility/path';
import { getAppDataPath, getCompiledPluginsFolderPath } from 'libs/varn-config/app-paths';
import { kPluginSubfolders, pluginRoots } from 'libs/varn-config/plugin-folders';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { PluginsIO } from './plugins-io';
import { getPluginPreference } from './plugins-preferences';
import type { PluginDescriptor } from './plugins-util';

/** Marks plug-ins for tests, wherever it stands in their path. */
export const kTestPluginsFolder = '__test__';

/** Those that come with the program first. */
export const getPluginPaths = (): [builtIn: Path, ofUser: Path] => pluginRoots(getHost().facts);

let foldersAreIn: Path | undefined;

/** With a folder for each kind of plug-in, for whoever is sent there. They are made once: views ask while they draw. */
export function getUserPluginsPath(): Path {
  const [, root] = getPluginPaths();
  if (foldersAreIn === root) return root;
  foldersAreIn = root;
  try {
    for (const name of kPluginSubfolders) getHost().makeFolder(getPath().join(root, name), 'make');
  } catch (error) {
    console.warn('The folders for plug-ins could not be made', error);
  }
  return root;
}

/** Of all files that there are. At most one for each plug-in folder. */
export function getPluginEntryPointsInSubfolder(folder: Path, files: readonly Path[]): Path[] {
  const { basename, dirname, extname } = getPath();
  const found = new Map<Path, Path>();
  for (const file of files) {
    const pluginFolder = dirname(file);
    const extension = extname(file);
    const isNamedAsFolder = basename(file, extension).toLowerCase() === basename(pluginFolder).toLowerCase();
    const isEntry = dirname(pluginFolder) === folder && isNamedAsFolder && ['.ts', '.js'].includes(extension);
    if (isEntry && !found.has(pluginFolder)) found.set(pluginFolder, file);
  }
  return [...found.values()];
}

/** Without those that only developers want, unless they have said so. */
export function getAllPluginFiles(
  findEntryPoints: (folder: Path) => Path[],
  roots: readonly Path[],
  includeTestPlugins: boolean,
): Path[] {
  const { basename, join } = getPath();
  const heldBack = new Set([
    ...(includeTestPlugins ? [] : ['TestDevice.ts']),
    ...(getPluginPreference('loaddunmeredevice') ? [] : ['Dunmere.js']),
    ...(getPluginPreference('loadStimulatorTestWaveforms') ? [] : ['TestStimulatorWaveforms.js']),
  ]);
  return roots
    .flatMap(root => kPluginSubfolders.flatMap(name => findEntryPoints(join(root, name))))
    .filter(file => includeTestPlugins || !file.includes(kTestPluginsFolder))
    .filter(file => !heldBack.has(basename(file)));
}

const isInside = (folder: Path, file: Path): boolean => {
  const { isAbsolute, relative, sep } = getPath();
  const inside = relative(folder, file);
  return inside !== '' && inside !== '..' && !inside.startsWith(`..${sep}`) && !isAbsolute(inside);
};

/** Files of the program itself, which need nobody's trust. */
export const isBuiltIn = ({ absolutePath }: PluginDescriptor): boolean => isInside(getPluginPaths()[0], absolutePath);

/** No two plug-ins share one, whatever their names, and none leads out of the folder that it is joined to. */
function placeOf({ absolutePath }: PluginDescriptor): Path {
  const { dirname, join, relative } = getPath();
  const roots = getPluginPaths();
  const root = roots.find(one => isInside(one, absolutePath));
  if (!root) throw new Error(`could not detect plugin root folder for plugin ${absolutePath}`);
  return join(root === roots[0] ? 'Built-in' : 'User', relative(root, dirname(absolutePath)));
}

// Compiled plug-ins

export const getCompiledPluginPath = (descriptor: PluginDescriptor): Path =>
  getPath().join(getCompiledPluginsFolderPath(), placeOf(descriptor));

/** Nothing when the plug-in was not compiled. The nearest to the top, should helpers bear the same name. */
export function findCompiledPluginEntryPoint(descriptor: PluginDescriptor): Path | undefined {
  const { basename, join, sep } = getPath();
  const folder = getCompiledPluginPath(descriptor);
  const [nearest] = new PluginsIO()
    .readFolderRecursive(folder)
    .filter(file => basename(file) === `${descriptor.name}.js`)
    .toSorted((a, b) => a.split(sep).length - b.split(sep).length);
  return nearest && join(folder, nearest);
}

// Staging: what the compiler gets to see

/** In the user's own data: a folder that other users of the computer can write to would let them change what is compiled. */
const getPluginStagingPath = (descriptor: PluginDescriptor): Path =>
  getPath().join(getAppDataPath(), 'plugins-staging', placeOf(descriptor));

/** Writes the plug-in's sources as they were read, and answers the path of the copied entry file. */
export function copyTypescriptPluginToStaging(descriptor: PluginDescriptor, io = new PluginsIO()): Path {
  const { basename, dirname, join } = getPath();
  const staging = getPluginStagingPath(descriptor);
  const folder = dirname(descriptor.absolutePath);
  for (const file of pluginFiles(descriptor, ['.ts', '.js', '.json'], io)) {
    const copy = join(staging, file);
    getHost().makeFolder(dirname(copy), 'make');
    getHost().writeText(copy, io.readFileSync(join(folder, file)));
  }
  return join(staging, basename(descriptor.absolutePath));
}

export const deleteTypescriptPluginToStaging = (descriptor: PluginDescriptor): void =>
  deleteFolderRecursive(getPluginStagingPath(descriptor));

/** The plug-in's own files with these endings, relative to its folder. Installed packages and hidden folders are none. */
export function pluginFiles({ absolutePath }: PluginDescriptor, endings: readonly string[], io: PluginsIO): string[] {
  const { dirname, sep } = getPath();
  return io
    .readFolderRecursive(dirname(absolutePath))
    .filter(file => endings.some(ending => file.endsWith(ending)))
    .filter(file => !file.split(sep).some(part => part === 'node_modules' || part.startsWith('.')));
}
