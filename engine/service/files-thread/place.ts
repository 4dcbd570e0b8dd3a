import fs from 'node:fs';
import path from 'node:path';
import { getAppDataPath } from 'libs/varn-config/app-paths';
import { kLockEnding } from '../storage/file-lock';

/** Locked by the one service at a time that may open files. */
export const placeOfEngine = (): string => path.join(getAppDataPath(), 'engine');

/** For a service that gets no further with its drive, and will end only when that answers. */
export function leavePlace(): void {
  try {
    fs.rmSync(placeOfEngine() + kLockEnding, { force: true });
  } catch {
    // Windows keeps an open file; the next service waits for a while, and goes on.
  }
}
