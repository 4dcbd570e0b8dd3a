import { getPath } from 'libs/file-utility/path';
import type { Path } from 'shell/host/host';
import type { DroppedFile } from 'shell/page/drops/install-drops';

/** By their extensions as they are written. Some file must be there. */
export function filePathsAreAllSameType(filePaths: readonly Path[]): boolean {
  const { extname } = getPath();
  return filePaths.every(path => extname(path) === extname(filePaths[0] ?? ''));
}

/** Where the dropped files lie. */
export const pathsOfDrop = (event: DragEvent): Path[] =>
  [...(event.dataTransfer?.files ?? [])].map(file => (file as DroppedFile).path);
