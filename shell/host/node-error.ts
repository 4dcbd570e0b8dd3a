import { HostError } from './host-error';

/** What the file system threw, as a `HostError` with the same words and code. */
export function toHostError(error: unknown, path?: string): HostError {
  if (error instanceof HostError) return error;
  const { message, code, path: itsPath } = error as NodeJS.ErrnoException;
  return new HostError(message ?? String(error), typeof code === 'string' ? code : 'EIO', itsPath ?? path);
}

/** Nothing there; the second code tells of a path that leads through a file. */
export function isAbsence(error: unknown): boolean {
  const { code } = error as NodeJS.ErrnoException;
  return code === 'ENOENT' || code === 'ENOTDIR';
}
