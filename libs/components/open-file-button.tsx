/** A card with a file's icon, name and size. It shows nothing while the file cannot be read. */
import { getPath } from 'libs/file-utility/path';
import { niceFileSize } from 'libs/utility/nice-file-size';
import styled from 'libs/varn-styled-components';
import { getHost } from 'shell/host/current-host';

/**
 * Counted without the dots: a name of 45 characters shows its first 40 and "...", 43 in all.
 */
const kMaxFilenameSize = 40;

interface OpenFileButtonProps {
  filePath: string;
  /** Address of an image. */
  icon: string;
  onClick: () => void;
  ariaLabel?: string;
  title?: string;
}

/**
 * A status call that throws and one that gives nothing both end as undefined, so the caller has a
 * single case to check.
 */
function sizeOf(file: string): number | undefined {
  try {
    return getHost().status(file)?.size;
  } catch {
    return undefined;
  }
}

export function OpenFileButton({ filePath, icon, onClick, ariaLabel, title }: OpenFileButtonProps) {
  // Asked anew at each drawing and not watched in between: a file that appears or grows later
  // shows only when the card is drawn again.
  const size = sizeOf(filePath);
  // Compared with undefined because an empty file has size 0 and still gets its card.
  if (size === undefined) return null;
  const name = getPath().basename(filePath);
  const isCut = name.length > kMaxFilenameSize;
  // Non-breaking blanks keep runs of blanks from collapsing. They replace one for one, so the
  // length checked above still holds.
  const shown = name.replaceAll(' ', '\u00a0').slice(0, kMaxFilenameSize) + (isCut ? '...' : '');
  // Either text stands in for the other. With neither, the button is named by its content.
  const label = ariaLabel ?? title;
  return (
    <Card
      type="button"
      title={title ?? ariaLabel}
      aria-label={label && `${label}: ${shown} ${niceFileSize(size)}`}
      onClick={() => onClick()}
    >
      <Picture style={{ backgroundImage: `url(${JSON.stringify(icon)})` }} />
      <Texts>
        <Name title={name}>{shown}</Name> <Size>{niceFileSize(size)}</Size>
      </Texts>
    </Card>
  );
}

const Card = styled.button`
  display: flex;
  box-sizing: border-box;
  max-width: 100%;
  height: 50px;
  margin: 0;
  padding: 0 12px 0 0;
  border: none;
  border-radius: 4px;
  background: ${({ theme }) => theme.backgroundColor(5)};
  text-align: left;

  &:hover {
    background: ${({ theme }) => theme.backgroundColor(7)};
    cursor: pointer;
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('button')}
  }
`;

const Picture = styled.span`
  flex: none;
  width: 50px;
  background: center / 34px 34px no-repeat;
`;

/**
 * Without the zero minimum this box could not get narrower than the name, and the ellipsis would
 * not appear.
 */
const Texts = styled.span`
  display: flex;
  flex-direction: column;
  justify-content: center;
  gap: 4px;
  min-width: 0;
  color: ${({ theme }) => theme.textColor(3)};
`;

const Name = styled.span`
  overflow: hidden;
  font: ${({ theme }) => `${theme.popupTitleFontWeight} ${theme.fontSize}`} / 1.3 UIFont, sans-serif;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

const Size = styled.span`
  font: 10px / 1 UIFont, sans-serif;
`;
