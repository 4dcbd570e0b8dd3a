/** Message key to Japanese template. */
export const japaneseTexts: Readonly<Record<string, string>> = {};
