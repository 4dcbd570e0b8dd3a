import type { Path } from 'shell/host/host';
import { getPath } from './path';

/** The absolute path of a file, taken apart. */
export class FilePathInfo {
  constructor(readonly filePath: Path) {}

  get fileName(): string {
    return getPath().basename(this.filePath);
  }
}
