/** Builds the page with traces alone and opens it in a browser of its own. */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import puppeteer, { type Page } from 'puppeteer-core';
import { build, preview } from 'vite';
import { aliases } from '../../aliases';

export interface TracesBrowser {
  open(ratio?: number, withoutWebGl?: boolean): Promise<Page>;
  dispose(): Promise<void>;
}

export async function startTracesBrowser(): Promise<TracesBrowser> {
  // Taken from the working directory, as are the aliases below, so the process has to be started
  // at the root of the repository.
  const root = path.join(process.cwd(), 'e2e', 'traces');
  // A new folder for each start, so that runs side by side do not overwrite each other's build;
  // `dispose` removes it.
  const outDir = fs.mkdtempSync(path.join(os.tmpdir(), 'varnel-traces-'));
  // Benchmarks run as compiled programs, which lie elsewhere.
  const alias = aliases.map(({ find }) => ({ find, replacement: `${process.cwd()}/$1/` }));
  const common = { configFile: false as const, root, logLevel: 'error' as const, resolve: { alias } };
  // Has to be finished before the preview starts, which serves what lies in `outDir`.
  await build({
    ...common,
    oxc: { target: 'es2022' },
    build: {
      outDir,
      emptyOutDir: true,
      target: 'es2022',
      minify: false,
      rolldownOptions: { input: path.join(root, 'traces.html') },
    },
  });
  // Port 0 lets the system choose a free one; `open` reads the resulting address from
  // `resolvedUrls`.
  const server = await preview({ ...common, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } });
  const browser = await puppeteer.launch({
    executablePath: process.env.VARNEL_BROWSER ?? '/usr/bin/chromium',
    args: ['--no-sandbox', '--force-color-profile=srgb', '--enable-unsafe-swiftshader'],
  });
  return {
    async open(ratio = 1, withoutWebGl = false) {
      const page = await browser.newPage();
      await page.setViewport({ width: 1600, height: 900, deviceScaleFactor: ratio });
      if (withoutWebGl) {
        // Must be registered before the page is opened, so that it runs ahead of the page's own
        // scripts.
        await page.evaluateOnNewDocument(() => {
          const { getContext } = HTMLCanvasElement.prototype;
          HTMLCanvasElement.prototype.getContext = function (
            this: HTMLCanvasElement,
            kind: string,
            ...rest: unknown[]
          ) {
            // The prefix covers "webgl2" as well. Null is what a browser returns for a kind of
            // context it does not support.
            return kind.startsWith('webgl') ? null : getContext.call(this, kind as '2d', ...(rest as []));
          } as typeof getContext;
        });
      }
      await page.goto(`${server.resolvedUrls?.local[0]}traces.html`, { waitUntil: 'load' });
      // The page sets this global when its module has run, and callers use it at once.
      await page.waitForFunction('window.traces');
      return page;
    },
    async dispose() {
      await browser.close();
      await server.close();
      fs.rmSync(outDir, { recursive: true, force: true });
    },
  };
}
