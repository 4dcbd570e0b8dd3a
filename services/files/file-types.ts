import { getPath } from 'libs/file-utility/path';
import type { Path } from 'shell/host/host';
import type { DroppedFile } from 'shell/page/drops/install-drops';

/** By their extensions, which some write in capitals. False when there are none. */
export function filePathsAreAllSameType(filePaths: readonly Path[]): boolean {
  const { extname } = getPath();
  return new Set(filePaths.map(path => extname(path).toLowerCase())).size === 1;
}

/** Where the dropped files lie. */
export const pathsOfDrop = (event: DragEvent): Path[] =>
  [...(event.dataTransfer?.files ?? [])].map(file => (file as DroppedFile).path);
