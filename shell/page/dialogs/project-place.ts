import type { Path } from 'shell/host/host';

let folder: Path | undefined;

/** The folder of the open project, which file dialogs offer as a place. */
export const getProjectPlace = (): Path | undefined => folder;

/** To be called when a project was opened, moved or closed. */
export function setProjectPlace(openProjectFolder: Path | undefined): void {
  folder = openProjectFolder;
}
