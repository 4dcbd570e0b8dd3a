import fs from 'node:fs';
import path from 'node:path';
import type { Path } from 'shell/host/host';
import { z } from 'zod';

const dark = 'rgb(15, 18, 22)';
const light = 'rgb(255, 255, 255)';
const preferences = z.object({ theme: z.string().optional(), themeSetByUser: z.boolean().optional() });

/** The style of a window that shows nothing yet, so that the theme's first picture does not flash up in another colour. */
export function readWindowBackground(dataFolder: Path): string {
  try {
    const file = path.join(dataFolder, 'user-preferences.json');
    const { theme, themeSetByUser } = preferences.parse(JSON.parse(fs.readFileSync(file, 'utf8')));
    if (themeSetByUser) return theme === 'LIGHT' ? light : dark;
  } catch {
    // No preferences yet: as the system's own windows.
  }
  return `light-dark(${light}, ${dark}); color-scheme: light dark`;
}
