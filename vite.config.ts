import path from 'node:path';
import { defineConfig } from 'vite';
import { aliases } from './aliases.ts';
import { nodeEntries, pageEntries } from './entries.ts';
import { mainPageChunks } from './tools/main-page-chunks.ts';
import { pagesWithoutScripts } from './tools/pages-without-scripts.ts';
import { preloadEntry } from './tools/preload-entry.ts';

/** What the main page imports one after the other while it starts. */
const mainPageParts = [
  'shell/page/main-page-parts.ts',
  'shell/page/engine-connection.ts',
  'engine/objects/connection.ts',
  'engine/objects/current-connection.ts',
  'app/main/main.ts',
  'app/main/services.ts',
];

const at = (file: string) => path.join(import.meta.dirname, file);
const stages = ['app/main/start.ts', 'libs/varn-log/log.ts', ...mainPageParts].map(at);
const otherPages = ['child-window', 'readout', 'time-readout', 'notice'].map(page => at(`app/${page}.html`));

/**
 * Two builds share this file: `vite build` makes the pages, `vite build --mode node` the programs that run in Node.js.
 * Class names are kept, since stored documents contain them.
 */
export default defineConfig(({ mode }) =>
  mode === 'node'
    ? {
        resolve: { alias: aliases },
        oxc: { target: 'es2022' },
        // One file instead of a hundred: the program starts a tenth of a second sooner.
        ssr: { noExternal: ['path-unified', 'puppeteer-core', 'ws', 'zod'] },
        build: {
          ssr: true,
          outDir: 'dist/node',
          target: 'es2022',
          minify: false,
          sourcemap: true,
          emptyOutDir: true,
          reportCompressedSize: false,
          rolldownOptions: {
            input: nodeEntries,
            output: { keepNames: true, entryFileNames: '[name].js', chunkFileNames: 'chunks/[name]-[hash].js' },
          },
        },
      }
    : {
        root: 'app',
        base: '/',
        plugins: [preloadEntry('/main.html', mainPageParts), pagesWithoutScripts('/notice.html', '/failed-start.html')],
        publicDir: 'public-files',
        resolve: { alias: aliases },
        oxc: { target: 'es2022' },
        build: {
          outDir: '../dist/pages',
          target: 'es2022',
          minify: 'oxc',
          sourcemap: true,
          emptyOutDir: true,
          reportCompressedSize: false,
          modulePreload: { polyfill: false },
          assetsInlineLimit: 0,
          chunkSizeWarningLimit: 10_000,
          rolldownOptions: {
            input: pageEntries,
            output: { keepNames: true, codeSplitting: { groups: [mainPageChunks(stages, otherPages)] } },
          },
        },
      },
);
