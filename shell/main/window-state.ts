/** What the shell itself remembers from run to run: the main window's place, the file dialog's folders, the last version. */
import fs from 'node:fs';
import path from 'node:path';
import type { Path } from 'shell/host/host';
import { z } from 'zod';

const bounds = z.object({ x: z.number(), y: z.number(), width: z.number().min(100), height: z.number().min(100) });
const windowPlace = bounds.extend({ maximised: z.boolean() });
const windowState = z.object({
  version: z.literal(1),
  main: windowPlace.optional().catch(undefined),
  lastFolders: z.object({ open: z.string().optional(), save: z.string().optional() }).catch({}),
  lastProgramVersion: z.string().optional().catch(undefined),
});

export type Bounds = z.infer<typeof bounds>;
/** A maximised one has the bounds to which it returns. */
export type WindowPlace = z.infer<typeof windowPlace>;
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
/** Many systems place what is in the window, and put the title bar above it. */
const titleBarHeight = 30;

/**
 * Where the main window opens: as it was left, moved in where it would reach beyond the screens. Else in the middle of the
 * first screen, which it fills when that is small.
 */
export function placeOnScreen(wanted: WindowPlace | undefined, screens: readonly Bounds[]): WindowPlace {
  const itsScreens = wanted ? screens.filter(screen => overlap(wanted, screen)) : [];
  if (wanted && itsScreens.length > 0) return { ...movedInto(roomOf(itsScreens), wanted), maximised: wanted.maximised };
  const screen = screens[0] ?? { x: 0, y: 0, ...firstSize };
  const { width, height } = firstSize;
  const inTheMiddle = {
    x: screen.x + Math.round((screen.width - width) / 2),
    y: screen.y + Math.round((screen.height - height) / 2),
    width,
    height,
  };
  const room = roomOf([screen]);
  return { ...movedInto(room, inTheMiddle), maximised: room.width <= width || room.height <= height };
}

const overlap = (a: Bounds, b: Bounds): boolean =>
  a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;

/** Below the title bar. */
function roomOf(screens: readonly Bounds[]): Bounds {
  const x = Math.min(...screens.map(screen => screen.x));
  const y = Math.min(...screens.map(screen => screen.y)) + titleBarHeight;
  const width = Math.max(...screens.map(screen => screen.x + screen.width)) - x;
  const height = Math.max(...screens.map(screen => screen.y + screen.height)) - y;
  return { x, y, width, height };
}

/** Smaller only when it has to be. */
function movedInto(room: Bounds, window: Bounds): Bounds {
  const width = Math.min(window.width, room.width);
  const height = Math.min(window.height, room.height);
  return {
    x: Math.min(Math.max(window.x, room.x), room.x + room.width - width),
    y: Math.min(Math.max(window.y, room.y), room.y + room.height - height),
    width,
    height,
  };
}
