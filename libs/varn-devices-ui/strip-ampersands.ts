/** Names from the hardware mark the letter that chooses them in a menu. */
export const stripAmpersands = (name: string): string => name.replaceAll('&', '');
