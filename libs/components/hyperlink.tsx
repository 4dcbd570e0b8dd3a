/** A link that opens outside the program. The window itself never leaves its page. */
import styled from 'libs/varn-styled-components';
import type { MouseEvent, ReactNode } from 'react';
import { getHost } from 'shell/host/current-host';
import { getTextFamilyFromWeight } from './text/text';

interface HyperlinkProps {
  href: string;
  title?: string;
  className?: string;
  children?: ReactNode;
}

export default function Hyperlink({ href, children, ...rest }: HyperlinkProps) {
  const open = (event: MouseEvent) => {
    // Keeps the browser from following `href` in this window; the host gets the address instead.
    event.preventDefault();
    // Nobody waits for this promise, so a rejection is caught here and ends as a warning in the
    // console.
    getHost()
      .openOutside(href)
      .catch(error => console.warn(`${href} could not be opened.`, error));
  };
  // `onClick` covers the left button and the Enter key. The right button raises `auxclick` as
  // well, hence the test for button 1.
  return (
    // The middle button would open a window of the browser.
    <Link {...rest} href={href} onClick={open} onAuxClick={event => event.button === 1 && open(event)}>
      {children}
    </Link>
  );
}

/**
 * Without `no-drag`, a press on a link within a draggable part of the window would drag the
 * window. Keyboard focus shows as a ring in place of the outline.
 */
const Link = styled.a`
  border-radius: 2px;
  color: ${({ theme }) => theme.buttonTextColor};
  font-family: ${getTextFamilyFromWeight('regular')};
  text-decoration: underline dotted;
  text-underline-offset: 3px;
  -webkit-app-region: no-drag;

  &:hover {
    filter: brightness(${({ theme }) => (theme.isLight() ? 0.8 : 1.2)});
  }
  &:active {
    filter: brightness(${({ theme }) => (theme.isLight() ? 0.6 : 1.3)});
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    box-shadow: 0 0 0 1px ${({ theme }) => theme.otherColor('focus')};
  }
`;
