import { getColorSelectorColorFromIndex } from 'libs/color/colors';
import { rgbToCss } from 'libs/color/utility';
import type { LaneAnnotation } from 'libs/varn-channels/annotations/annotation-store';

/** An annotation as the chart draws it. */
export interface ShownAnnotation extends LaneAnnotation {
  readonly name: string;
  readonly displayName: string;
  readonly colorIndex: number;
  /** Who made it. */
  readonly source: 'user' | 'stimulator';
}

/** The lanes know less of their annotations than there is. */
export const shown = (annotation: LaneAnnotation): ShownAnnotation => annotation as ShownAnnotation;

export const getAnnotationColor = ({ colorIndex }: ShownAnnotation, opacity = 1): string =>
  rgbToCss(getColorSelectorColorFromIndex(colorIndex), opacity);

export const kAnnotationIcon = 'vki vki-annotation-fill';
/** The active one is told by its ring. */
export const kAnnotationIcons = {
  user: { active: kAnnotationIcon, inactive: kAnnotationIcon },
  stimulator: { active: 'vki vki-annotation-stimulator', inactive: 'vki vki-annotation-stimulator' },
} as const;
