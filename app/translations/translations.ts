import type { TranslationTable } from 'libs/localisation/translations';
import { japaneseTexts } from './japanese';

/** All texts in other languages than English, which comes with each call of `localise`. */
export const getTranslations = (texts = japaneseTexts): TranslationTable =>
  new Map(Object.entries(texts).map(([key, template]) => [key, { ja: template }]));
