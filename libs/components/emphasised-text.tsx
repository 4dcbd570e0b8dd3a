/** Shows where a text holds what the user typed. The text is only ever text, whatever characters are in it. */
import styled from 'libs/varn-styled-components';
import { getTextFamilyFromWeight } from './text/text';

/** For a pattern that matches the text literally. */
export const escapeForRegExp = (text: string): string => text.replace(/[-\\^$*+?.()|[\]{}]/g, '\\$&');

interface EmphasisedTextProps {
  text: string;
  /** Matched anywhere, in any case. */
  query: string;
}

export function EmphasisedText({ text, query }: EmphasisedTextProps) {
  if (!query) return text;
  const pieces = text.split(new RegExp(`(${escapeForRegExp(query)})`, 'gi'));
  return pieces.map((piece, index) =>
    // Between the pieces that were split off stand the matches.
    // biome-ignore lint/suspicious/noArrayIndexKey: a piece is known by its place in the text
    index % 2 === 1 ? <Mark key={index}>{piece}</Mark> : piece,
  );
}

const Mark = styled.mark`
  background: none;
  color: ${({ theme }) => theme.foreground};
  font-family: ${getTextFamilyFromWeight('semibold')};
  text-decoration: underline;
  text-underline-offset: 2px;
`;
