import { kIconDrawings } from './icon-table';

/** The address of an icon's image in one colour, for where only an image can stand. */
export const getIconAddress = (name: string, color: string): string =>
  `data:image/svg+xml,${encodeURIComponent(kIconDrawings[name].replaceAll('currentColor', color))}`;
