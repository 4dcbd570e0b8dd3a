import Hyperlink from 'libs/components/hyperlink';
import type { MouseEvent, ReactNode } from 'react';

/** A link in a text that comes with the program: to a page outside, or to another place in the text. */
export const LinkRenderer = ({ href = '', children }: { href?: string; children?: ReactNode }) =>
  href.startsWith('http') ? (
    <Hyperlink href={href}>{children}</Hyperlink>
  ) : (
    <a href={href} onClick={showPlace}>
      {children}
    </a>
  );

/** Without a new address: a window with a history cannot close itself, and the program would not end. */
function showPlace(event: MouseEvent<HTMLAnchorElement>): void {
  event.preventDefault();
  document.getElementById(event.currentTarget.hash.slice(1))?.scrollIntoView();
}
