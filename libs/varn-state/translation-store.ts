/** The language of the window's texts, and the texts in other languages than English. */
import { getTranslations } from 'app/translations/translations';
import { type LanguageCode, setTranslationSource, type TranslationTable } from 'libs/localisation/translations';

/** That of pages: the main process and the engine's service speak English. Nothing but tests sets another one yet. */
let language: LanguageCode = 'en';
let translations: TranslationTable | undefined;

export function setTranslationStore(table: TranslationTable): void {
  translations = table;
}

export function getTranslationStore(): TranslationTable {
  translations ??= getTranslations();
  return translations;
}

/** Takes a locale such as "ja-JP"; English for every other language. */
export function setLanguageForTranslations(localeId: string): void {
  language = localeId.startsWith('ja') ? 'ja' : 'en';
}

export const getLanguageForTranslations = (): LanguageCode => language;

setTranslationSource({ getLanguageForTranslations, getTranslationStore });
