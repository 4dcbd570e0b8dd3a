/**
 * Looks at every control in every state. VARNEL_SCREENSHOTS names a folder for the pictures; VARNEL_KIT chooses sections
 * by a part of their file's name.
 */
import fs from 'node:fs';
import { createRequire } from 'node:module';
import path from 'node:path';
import type { AxeResults } from 'axe-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { KitPage, type Look, photograph } from './kit-page';

/**
 * Read as text because it has to run in the page, where it defines the global `axe` that is called
 * below.
 */
const axe = fs.readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
const pictures = process.env.VARNEL_SCREENSHOTS;
const only = process.env.VARNEL_KIT;

/**
 * Each entry becomes one test and one picture, such as `kit-dark.png`. A zoom of 2 means a window
 * of 700 by 450 with twice the pixel density.
 */
const looks: Record<string, Look> = {
  dark: { theme: 'dark', only },
  light: { theme: 'light', only },
  'dark-colorblind': { theme: 'dark', colorblind: true, only },
  'light-colorblind': { theme: 'light', colorblind: true, only },
  'dark-200': { theme: 'dark', zoom: 2, only },
  'light-200': { theme: 'light', zoom: 2, only },
};

let kit: KitPage;
beforeAll(async () => {
  kit = await KitPage.start();
});
// If the start failed, there is no kit to dispose of.
afterAll(() => kit?.dispose());

test.each(Object.entries(looks))(
  'the kit, %s: no errors, and nothing for the accessibility checker',
  async (name, look) => {
    const errors: string[] = [];
    const page = await kit.open(look, errors);
    await page.evaluate(axe);
    const { violations } = (await page.evaluate('axe.run()')) as AxeResults;
    // Comes after the check, because `photograph` forces hover, active and focus states and
    // resizes the page.
    if (pictures) await photograph(page, path.join(pictures, `kit-${name}.png`));
    await page.close();

    // One line for each element rather than each rule, so that a failure shows where to look.
    const found = violations.flatMap(({ id, nodes }) =>
      nodes.map(node => `${id}: ${node.html.slice(0, 200)} ${node.any[0]?.message ?? node.all[0]?.message ?? ''}`),
    );
    expect(found).toEqual([]);
    expect(errors).toEqual([]);
  },
);
