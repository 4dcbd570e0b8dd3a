import type { Rolldown } from 'vite';

type ModuleOf = (id: string) => Rolldown.ModuleInfo | null;

/**
 * What the main page loads as it starts comes in few files: modules go together when the same stage of the start is the first
 * to need them and the same parts of the other pages do. Otherwise each part that is loaded later, such as a dialog, splits
 * off the modules that it shares with the window, and the start has a hundred files to fetch.
 */
export function mainPageChunks(stages: readonly string[], otherPages: readonly string[]) {
  let chunks: Map<string, string> | undefined;
  return {
    debugName: 'start',
    // What a module imports is needed wherever the module is, so no two files need each other.
    includeDependenciesRecursively: false,
    name: (id: string, context: { getModuleInfo: ModuleOf }) => {
      chunks ??= divide(stages, otherPages, module => context.getModuleInfo(module));
      return chunks.get(id) ?? null;
    },
  };
}

function divide(stages: readonly string[], otherPages: readonly string[], moduleOf: ModuleOf): Map<string, string> {
  const users = new Map<string, string>();
  for (const [number, stage] of stages.entries()) {
    for (const id of importsOf(stage, moduleOf)) if (!users.has(id)) users.set(id, `${number}`);
  }
  // Also whatever these pages load later: it must not bring the whole main window with it.
  const parts = new Set(otherPages);
  const shared = new Set<string>();
  for (const part of parts) {
    for (const id of importsOf(part, moduleOf)) {
      shared.add(id);
      for (const later of moduleOf(id)?.dynamicallyImportedIds ?? []) parts.add(later);
    }
  }
  for (const [id, user] of users) if (shared.has(id)) users.set(id, `${user}-shared`);
  for (const stage of stages) users.delete(stage);
  const names = [...new Set(users.values())];
  return new Map([...users].map(([id, user]) => [id, `start-${names.indexOf(user)}`]));
}

/** The module and all that comes with it. */
function importsOf(entry: string, moduleOf: ModuleOf): Set<string> {
  const found = new Set([entry]);
  for (const id of found) for (const imported of moduleOf(id)?.importedIds ?? []) found.add(imported);
  return found;
}
