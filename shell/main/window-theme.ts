import fs from 'node:fs';
import path from 'node:path';
import type { Path } from 'shell/host/host';
import type { ColourScheme } from 'shell/host/page-start';
import { z } from 'zod';

const preferences = z.object({ theme: z.string().optional(), themeSetByUser: z.boolean().optional() });

export interface WindowTheme {
  /** For a page that has no theme yet */
  scheme: ColourScheme;
  /** What the main window showed last */
  shown: 'light' | 'dark';
}

/** For pages that show something before they have read the preferences, or never read them. */
export function readWindowTheme(dataFolder: Path): WindowTheme {
  try {
    const file = path.join(dataFolder, 'user-preferences.json');
    const { theme, themeSetByUser } = preferences.parse(JSON.parse(fs.readFileSync(file, 'utf8')));
    const shown = theme === 'LIGHT' ? 'light' : 'dark';
    return { scheme: themeSetByUser ? shown : 'light dark', shown };
  } catch {
    return { scheme: 'light dark', shown: 'dark' }; // no preferences yet
  }
}
