import type { Plugin } from 'vite';

/**
 * The main page imports the program only when its roads to the main process stand. Its scripts are fetched and compiled
 * meanwhile: from when its first script runs, which they would hold up. That one gives these links their meaning.
 */
export function preloadEntry(page: string, modules: readonly string[]): Plugin {
  return {
    name: 'preload-entry',
    transformIndexHtml: {
      order: 'post',
      handler: (_html, { path, bundle = {} }) => {
        if (path !== page) return;
        const wanted = new Set<string>();
        const add = (fileName: string) => {
          const chunk = bundle[fileName];
          if (wanted.has(fileName) || chunk?.type !== 'chunk') return;
          wanted.add(fileName);
          chunk.imports.forEach(add);
        };
        for (const chunk of Object.values(bundle)) {
          if (chunk.type === 'chunk' && modules.some(module => chunk.facadeModuleId?.endsWith(module)))
            add(chunk.fileName);
        }
        return [...wanted].map(fileName => ({
          tag: 'link',
          attrs: { rel: 'later', crossorigin: true, href: `/${fileName}` },
          injectTo: 'head' as const,
        }));
      },
    },
  };
}
