import { getTranslationSource } from './translations';

/** The texts as one readable list, such as "A, B, and C". */
export const makeListText = (texts: readonly string[]): string =>
  new Intl.ListFormat(getTranslationSource().getLanguageForTranslations()).format(texts);
