// @vitest-environment jsdom
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { embedPageStart, readPageStart } from 'shell/host/page-start';
import { afterEach, expect, it, vi } from 'vitest';
import { createCopyText } from './clipboard';
import { installFrames } from './frames';
import { installManners } from './manners';

// Puts the real timers back, also when the test that faked them has failed.
afterEach(() => vi.useRealTimers());

it('runs callbacks from a timer when the window gets no frames, but none that was cancelled', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // A window that accepts requests for frames but never makes one, so that only the timer can run
  // the callbacks.
  const view = partialImpl<Window>({ requestAnimationFrame: () => 1, cancelAnimationFrame: () => {} });
  installFrames(view);
  const run = vi.fn();
  const cancelled = vi.fn();
  // The first callback reads the id when it runs, and by then it holds the second one's number.
  // The cancel thus comes in the middle of the frame and must still keep the second from running.
  let id = 0;
  view.requestAnimationFrame(() => view.cancelAnimationFrame(id));
  id = view.requestAnimationFrame(cancelled);
  view.requestAnimationFrame(() => void view.requestAnimationFrame(run));
  vi.advanceTimersByTime(100);
  // This callback was requested while the first batch ran. It belongs to the next batch and needs
  // another 100 ms.
  expect(run).not.toHaveBeenCalled();
  vi.advanceTimersByTime(100);
  expect(run).toHaveBeenCalledOnce();
  expect(cancelled).not.toHaveBeenCalled();
});

it('opens web and mail links outside, leaves places in the page alone and follows nothing else', () => {
  const openOutside = vi.fn(async () => {});
  installManners(window, openOutside);
  const click = (href: string, handle?: (event: Event) => void, attribute = 'href') => {
    // The click lands on an element inside the link, as it often does in a page, so the link has
    // to be found from there.
    document.body.innerHTML = `<a ${attribute}="${href}"><b>link</b></a>`;
    if (handle) document.body.firstElementChild?.addEventListener('click', handle);
    const event = new MouseEvent('click', { bubbles: true, cancelable: true });
    document.querySelector('b')?.dispatchEvent(event);
    // Tells whether the browser was kept from following the link itself.
    return event.defaultPrevented;
  };
  expect(click('https://example.org/')).toBe(true);
  expect(click('mailto:a@example.org')).toBe(true);
  expect(openOutside.mock.calls).toEqual([['https://example.org/'], ['mailto:a@example.org']]);
  // Addresses of other kinds and other pages are stopped but not passed on: the count of calls is
  // still two further down.
  expect(click('file:///etc/passwd')).toBe(true);
  expect(click('/other.html')).toBe(true);
  expect(click('#here')).toBe(false);
  click('https://example.org/', event => event.preventDefault()); // the page has its own way with it
  expect(openOutside).toHaveBeenCalledTimes(2);
  // Links in SVG drawings may carry their address in this older attribute.
  expect(click('/drawing', undefined, 'xlink:href')).toBe(true);
  expect(window.open('https://example.org/')).toBeNull();
  const sentForm = new Event('submit', { bubbles: true, cancelable: true });
  document.body.dispatchEvent(sentForm);
  expect(sentForm.defaultPrevented).toBe(true);
});

it('puts text on the clipboard before the page can copy anything itself', async () => {
  const clipboard = new Map<string, string>();
  // Plays the browser's part: the command leads to a copy event, with a clipboard made up for it
  // that stores into the map.
  const copyCommand = vi.fn(async () => {
    const event = new Event('copy', { bubbles: true, cancelable: true });
    Object.assign(event, { clipboardData: { setData: (type: string, text: string) => clipboard.set(type, text) } });
    document.body.dispatchEvent(event);
  });
  const copyText = createCopyText(window, copyCommand);
  const pageCopies = vi.fn();
  document.addEventListener('copy', pageCopies);
  // Both are asked for at once, but the second command waits until the first is done, so "two" is
  // what remains.
  await Promise.all([copyText('one'), copyText('two')]);
  expect(clipboard.get('text/plain')).toBe('two');
  // The page listens on the document, while the text is put in by a capturing listener on the
  // window, which comes earlier and stops the event.
  expect(pageCopies).not.toHaveBeenCalled();
  // A command that succeeds without any copy event leaves the text waiting, and that is reported
  // as a failure.
  copyCommand.mockResolvedValueOnce(undefined);
  await expect(copyText('three')).rejects.toThrow('did not copy');
});

it('gives the page its start record, whatever its paths hold', () => {
  // The path holds what could break the embedding: a closing script tag would end the record
  // early, and "$&" has a special meaning in the replacement text of String.replace.
  const start = { facts: { documents: '/a</script><script>$&' }, load: '1' } as never;
  const page = new DOMParser().parseFromString(
    embedPageStart('<html><head></head></html>', start, 'dark'),
    'text/html',
  );
  expect(readPageStart(page)).toEqual(start);
  // The script tag within the path has stayed text and has not become a second element.
  expect(page.querySelectorAll('script')).toHaveLength(1);
});
