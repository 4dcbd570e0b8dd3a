/**
 * A window hears of each command before a key that was pressed in it carries it out, and may cancel that: the main window, which
 * has the commands, may show something else.
 */
export const kCommandByKey = 'command-by-key';

/** Answers whether the window lets it happen. */
export const announceCommand = (page: Window): boolean =>
  page.dispatchEvent(new Event(kCommandByKey, { cancelable: true }));
