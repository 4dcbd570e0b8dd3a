import styled from 'libs/varn-styled-components';
import type { ComponentProps } from 'react';

interface ClippedNameProps extends ComponentProps<'span'> {
  name: string;
  /** The names beside it. */
  others: readonly string[];
}

/** A name on one line. Where there is no room for all of it, what tells it from those beside it is still seen. */
export function ClippedName({ name, others, ...props }: ClippedNameProps) {
  const ownEnd = findOwnEnd(name, others);
  const ownWords = ownEnd + 1; // the space before them goes with what is clipped
  return (
    <Line {...props}>
      <Clipped>{name.slice(0, ownWords)}</Clipped>
      {ownEnd < name.length && <OwnEnd>{name.slice(ownWords)}</OwnEnd>}
    </Line>
  );
}

/** So many letters are seen of a name that is clipped at its end. */
const kSeenLetters = 8;

/**
 * Where the last words of a name begin that tell it from names beside it which start alike: those of "ECG lead II rate" beside
 * "ECG lead II" begin behind "II". Its length when there are none, or when they are seen without more ado.
 */
export function findOwnEnd(name: string, others: readonly string[]): number {
  let shared = 0;
  for (const other of others) {
    const length = countSharedLetters(name, other);
    if (length < name.length) shared = Math.max(shared, length);
  }
  let start = shared === 0 ? -1 : name.lastIndexOf(' ', shared);
  // "Output 1 voltage" beside "Output 1 current" and "Output 2 voltage": the last word alone does not do.
  const looksAlike = (other: string) =>
    other !== name && other.startsWith(name.slice(0, 2)) && other.endsWith(name.slice(start));
  while (start > 0 && others.some(looksAlike)) start = name.lastIndexOf(' ', start - 1);
  return start >= kSeenLetters ? start : name.length;
}

function countSharedLetters(a: string, b: string): number {
  let length = 0;
  while (length < a.length && a[length] === b[length]) length++;
  return length;
}

const Line = styled.span`
  display: flex;
  min-width: 0;
`;

const Clipped = styled.span`
  overflow: hidden;
  line-height: 1.4; /* room for the lower parts of letters */
  text-overflow: ellipsis;
  white-space: pre;
  unicode-bidi: plaintext; /* of a name from right to left the beginning is seen, too */
`;

/** What comes before it is clipped first, down to a letter: a whole word tells more than two halves. */
const OwnEnd = styled(Clipped)`
  flex: none;
  max-width: calc(100% - 15px);
`;
