/** What the shell itself remembers from run to run: the main window's place, the file dialog's folders, the last version. */
import fs from 'node:fs';
import path from 'node:path';
import type { Path } from 'shell/host/host';
import { z } from 'zod';

const bounds = z.object({ x: z.number(), y: z.number(), width: z.number().min(100), height: z.number().min(100) });
const windowState = z.object({
  version: z.literal(1),
  main: bounds.extend({ maximised: z.boolean() }).optional().catch(undefined),
  lastFolders: z.object({ open: z.string().optional(), save: z.string().optional() }).catch({}),
  lastProgramVersion: z.string().optional().catch(undefined),
});

export type Bounds = z.infer<typeof bounds>;
export type WindowState = z.infer<typeof windowState>;

const fileName = 'window-state.json';

/** An unreadable file counts as none; a broken part of it is left out. */
export function readWindowState(dataFolder: Path): WindowState {
  try {
    return windowState.parse(JSON.parse(fs.readFileSync(path.join(dataFolder, fileName), 'utf8')));
  } catch {
    return { version: 1, lastFolders: {} };
  }
}

/** Whole or not at all, also when the computer stops meanwhile. */
export function writeWindowState(dataFolder: Path, state: WindowState): void {
  const file = path.join(dataFolder, fileName);
  fs.writeFileSync(`${file}.tmp`, `${JSON.stringify(state, undefined, 2)}\n`);
  fs.renameSync(`${file}.tmp`, file);
}

const firstSize = { width: 1400, height: 900 };

/** Where the main window opens: as it was left, as long as one can still reach it there; else in the middle of the first screen. */
export function boundsOnScreen(wanted: Bounds | undefined, screens: readonly Bounds[]): Bounds {
  if (wanted && screens.some(screen => showsTitleBar(wanted, screen))) return noLargerThanAll(wanted, screens);
  const screen = screens[0] ?? { x: 0, y: 0, ...firstSize };
  const width = Math.min(firstSize.width, screen.width);
  const height = Math.min(firstSize.height, screen.height);
  return {
    x: screen.x + Math.round((screen.width - width) / 2),
    y: screen.y + Math.round((screen.height - height) / 2),
    width,
    height,
  };
}

/** A larger screen may be gone, as that on a desk is when its laptop is used elsewhere. */
function noLargerThanAll(window: Bounds, screens: readonly Bounds[]): Bounds {
  const x = Math.min(...screens.map(screen => screen.x));
  const y = Math.min(...screens.map(screen => screen.y));
  const width = Math.max(...screens.map(screen => screen.x + screen.width)) - x;
  const height = Math.max(...screens.map(screen => screen.y + screen.height)) - y;
  return {
    ...window,
    ...(window.width > width && { x, width }),
    ...(window.height > height && { y, height }),
  };
}

/** Enough of the title bar to take hold of. */
function showsTitleBar(window: Bounds, screen: Bounds): boolean {
  const visible = Math.min(window.x + window.width, screen.x + screen.width) - Math.max(window.x, screen.x);
  return visible >= 100 && window.y >= screen.y - 10 && window.y <= screen.y + screen.height - 30;
}
