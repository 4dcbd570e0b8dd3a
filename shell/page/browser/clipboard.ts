/**
 * Puts text on the system's clipboard, whichever window has the focus: the browser's own interface refuses a window
 * without it, but carries out its editing command "Copy" at any time. The listener is the window's first and stops the
 * event, or the page's own copying would follow, and call this again.
 */
export function createCopyText(
  view: Window,
  request: (name: 'edit-command', windowId: '1', command: 'Copy') => unknown,
): (text: string) => Promise<void> {
  let waiting: string | undefined;
  view.addEventListener(
    'copy',
    event => {
      if (waiting === undefined) return;
      event.clipboardData?.setData('text/plain', waiting);
      event.preventDefault();
      event.stopImmediatePropagation();
      waiting = undefined;
    },
    true,
  );
  let last: Promise<unknown> = Promise.resolve();
  const copy = async (text: string) => {
    waiting = text;
    await request('edit-command', '1', 'Copy');
    if (waiting === undefined) return;
    waiting = undefined;
    throw new Error('The browser did not copy the text.');
  };
  return text => {
    const copied = last.then(() => copy(text));
    last = copied.catch(() => {});
    return copied;
  };
}
