/** Where `localise` finds the language of the window and its texts: the window's translation store, once there is one. */
export type LanguageCode = 'en' | 'ja';

/** Message key to the templates in other languages than English. */
export type TranslationTable = Map<string, Partial<Record<LanguageCode, string>>>;

export interface TranslationSource {
  getLanguageForTranslations(): LanguageCode;
  getTranslationStore(): TranslationTable;
}

const english: TranslationSource = {
  getLanguageForTranslations: () => 'en',
  getTranslationStore: () => new Map(),
};

let source = english;

export const getTranslationSource = (): TranslationSource => source;

/** Called by the translation store as it loads; nothing brings the English texts alone back. */
export function setTranslationSource(newSource: TranslationSource | undefined): void {
  source = newSource ?? english;
}
