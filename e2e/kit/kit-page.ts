/** Builds the page with all controls and shows it in a browser of its own. */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import { build, preview } from 'vite';
import { aliases } from '../../aliases';

const here = path.join(process.cwd(), 'e2e', 'kit');

export interface Look {
  theme: 'dark' | 'light';
  colorblind?: boolean;
  /** As of the browser's zoom: 2 leaves half the room. */
  zoom?: number;
  /** Part of the name of a section's file. */
  only?: string;
}

export class KitPage {
  private constructor(
    private readonly browser: Browser,
    private readonly address: string,
    private readonly close: () => Promise<void>,
  ) {}

  static async start(): Promise<KitPage> {
    const outDir = fs.mkdtempSync(path.join(os.tmpdir(), 'varnel-kit-'));
    const common = { configFile: false as const, root: here, logLevel: 'error' as const, resolve: { alias: aliases } };
    await build({
      ...common,
      oxc: { target: 'es2022' },
      build: {
        outDir,
        emptyOutDir: true,
        target: 'es2022',
        minify: false,
        assetsInlineLimit: 0,
        rolldownOptions: { input: path.join(here, 'kit.html') },
      },
    });
    const server = await preview({ ...common, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } });
    const browser = await puppeteer.launch({
      executablePath: process.env.VARNEL_BROWSER ?? '/usr/bin/chromium',
      // The scroll bars are ours to look at.
      ignoreDefaultArgs: ['--hide-scrollbars'],
      args: ['--no-sandbox', '--force-color-profile=srgb'],
    });
    return new KitPage(browser, `${server.resolvedUrls?.local[0]}kit.html`, async () => {
      await browser.close();
      await server.close();
      fs.rmSync(outDir, { recursive: true, force: true });
    });
  }

  async dispose(): Promise<void> {
    await this.close();
  }

  /** A new tab with the page in this look. What goes wrong on it is added to `errors`. */
  async open({ theme, colorblind, zoom = 1, only }: Look, errors: string[] = []): Promise<Page> {
    const page = await this.browser.newPage();
    page.on('console', message => message.type() === 'error' && errors.push(message.text()));
    page.on('pageerror', error => errors.push(String(error)));
    await page.setViewport({ width: 1400 / zoom, height: 900 / zoom, deviceScaleFactor: zoom });
    const words = new URLSearchParams({ theme, ...(colorblind && { colorblind: '1' }), ...(only && { only }) });
    await page.goto(`${this.address}?${words}`, { waitUntil: 'load' });
    await page.waitForSelector('section');
    await page.evaluate(() => document.fonts.ready);
    return page;
  }
}

const pseudoClasses = {
  hover: ['hover'],
  active: ['hover', 'active'],
  focus: ['focus', 'focus-visible', 'focus-within'],
};

/** Puts the marked controls into their states, as if the pointer or the keyboard were on each. */
async function forceStates(page: Page): Promise<void> {
  const client = await page.createCDPSession();
  await client.send('DOM.enable');
  await client.send('CSS.enable');
  const { root } = await client.send('DOM.getDocument');
  for (const [state, forcedPseudoClasses] of Object.entries(pseudoClasses)) {
    const selector = `[data-forced=${state}] :is(button, input, select, textarea, a, [tabindex])`;
    const { nodeIds } = await client.send('DOM.querySelectorAll', { nodeId: root.nodeId, selector });
    for (const nodeId of nodeIds) await client.send('CSS.forcePseudoState', { nodeId, forcedPseudoClasses });
  }
}

export async function photograph(page: Page, file: string): Promise<void> {
  await forceStates(page);
  fs.mkdirSync(path.dirname(file), { recursive: true });
  // A picture larger than the window would lack its scroll bars.
  const height = await page.evaluate(() => document.documentElement.scrollHeight);
  await page.setViewport({ ...(page.viewport() ?? { width: 1400 }), height });
  await page.screenshot({ path: file as `${string}.png` });
}
