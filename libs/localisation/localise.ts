import { getTranslationSource } from './translations';

/**
 * The text that a user sees, in the language of the window: the template found under the key, or the English one given
 * here, with `${0}`, `${1}`, … replaced by the arguments. Never fails.
 */
export function localise(key: string, english: string, ...args: unknown[]): string {
  const source = getTranslationSource();
  const language = source.getLanguageForTranslations();
  if (language === 'en') return insertArgs(english, args);
  const template = source.getTranslationStore().get(key)?.[language];
  if (!template) console.error(`Failed to get string for Id: ${key}. Using English string`);
  return insertArgs(template || english, args);
}

/** A placeholder without an argument stays as written. */
export function insertArgs(template: string, args: readonly unknown[]): string {
  return template.replace(/\$\{(\d+)\}/g, (placeholder, digits: string) => {
    const argument = args[Number(digits)];
    return argument === undefined ? placeholder : String(argument);
  });
}
