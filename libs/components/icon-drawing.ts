import { kIconDrawings } from './icon-table';

/** The text of an icon's image in one colour, for where only an image can stand. */
export const getIconDrawing = (name: string, color: string): string =>
  kIconDrawings[name].replaceAll('currentColor', color);
