import Hyperlink from 'libs/components/hyperlink';
import type { ReactNode } from 'react';

/** A link in the release notes: to a page outside, or to another place in the notes. */
export const LinkRenderer = ({ href = '', children }: { href?: string; children?: ReactNode }) =>
  href.startsWith('http') ? <Hyperlink href={href}>{children}</Hyperlink> : <a href={href}>{children}</a>;
