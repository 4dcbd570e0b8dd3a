/** Keeps the browser from acting as one: no context menu, no page that a link or a script opens in a window of ours. */
export function installManners(view: Window, openOutside: (address: string) => Promise<void>): void {
  view.addEventListener('contextmenu', event => {
    if (!isTextField(event.target)) event.preventDefault();
  });
  const follow = (event: MouseEvent) => {
    const link = (event.target as Element | null)?.closest?.('a, area');
    const address = link?.getAttribute('href') ?? link?.getAttribute('xlink:href') ?? '#'; // drawings have the second
    if (event.defaultPrevented || address.startsWith('#')) return;
    event.preventDefault();
    if (!/^(https?|mailto):/i.test(address)) return;
    openOutside(address).catch(error => console.warn(`Could not open ${address}:`, error));
  };
  view.addEventListener('click', follow);
  view.addEventListener('auxclick', follow); // the middle button opens links too
  // A sent form would load the page anew, and so close the program.
  view.addEventListener('submit', event => event.preventDefault());
  view.open = () => null;
}

function isTextField(target: EventTarget | null): boolean {
  const element = target as HTMLElement | null;
  return !!element?.closest?.('input, textarea') || !!element?.isContentEditable;
}
