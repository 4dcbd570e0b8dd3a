/** Names without quotation characters, such as those of calculation outputs and signals. */
export const kSanitiseCharacterBlacklistRegex = /['"`]/g;

/** The text without the characters of the set and without white space at its ends. */
export const sanitiseString = (text: string, blacklist: RegExp = kSanitiseCharacterBlacklistRegex): string =>
  text.replace(blacklist.global ? blacklist : new RegExp(blacklist, `${blacklist.flags}g`), '').trim();
