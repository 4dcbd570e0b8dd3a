/** A box to search with. The owner holds the text. */
import { kUIAnimationDuration } from 'app/theme/theme-interfaces';
import styled from 'libs/varn-styled-components';
import { type KeyboardEvent, useRef } from 'react';
import { CloseButton } from './close-button';
import { Icon } from './icon';
import { Input } from './input';
import { getTextSizeFromRelativeSize } from './text/text';

const kHeight = 26;
export const kSearchFieldRadius = 10;
const kRoomAtTheSides = 25;
const kIconSize = getTextSizeFromRelativeSize(0) + 4;

interface SearchFieldProps {
  value: string;
  valueDidChange?: (text: string) => void;
  /** Instead of a change to the empty text, when the field is cleared. */
  valueWasReset?: () => void;
  placeholderText?: string;
  searchIconID?: string;
  width?: string;
  autoFocus?: boolean;
  className?: string;
}

export function SearchField({
  value,
  valueDidChange,
  valueWasReset,
  placeholderText,
  searchIconID = 'vki-search',
  width = '100%',
  autoFocus,
  className,
}: SearchFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  const reset = () => {
    if (valueWasReset) valueWasReset();
    else valueDidChange?.('');
    field.current?.focus();
  };
  /** Then it is not meant for the popup or dialog around the field, nor does it leave that. */
  const takeEscape = (event: KeyboardEvent): boolean => {
    if (event.key !== 'Escape' || !value) return false;
    event.preventDefault();
    return true;
  };
  return (
    <Box className={className} style={{ width }}>
      <Field
        ref={field}
        role="searchbox"
        value={value}
        autoFocus={autoFocus}
        placeholder={placeholderText}
        aria-label={placeholderText ?? 'Search'}
        onChange={event => valueDidChange?.(event.target.value)}
        onKeyDown={takeEscape}
        onKeyUp={event => takeEscape(event) && reset()}
      />
      <SearchIcon iconId={searchIconID} size={kIconSize} />
      <ClearButton
        size="small"
        iconStyle="circle"
        title="Clear the search field"
        aria-label="Clear the search field"
        tabIndex={value ? 0 : -1}
        aria-hidden={!value}
        $isVisible={value !== ''}
        onClick={reset}
      />
    </Box>
  );
}

const Box = styled.div`
  position: relative;
  flex: none;
  height: ${kHeight}px;
`;

const Field = styled(Input)`
  height: ${kHeight}px;
  padding: 0 ${kRoomAtTheSides}px 0 ${kRoomAtTheSides + 4}px;
  border-radius: ${kSearchFieldRadius}px;
`;

const SearchIcon = styled(Icon)`
  position: absolute;
  top: ${(kHeight - kIconSize) / 2}px;
  left: 8px;
  color: ${({ theme }) => theme.textColor(0)};
  pointer-events: none;
`;

const ClearButton = styled(CloseButton)<{ $isVisible: boolean }>`
  position: absolute;
  top: 2px;
  right: 4px;
  color: ${({ theme }) => theme.textColor(0)};
  opacity: ${({ $isVisible }) => ($isVisible ? 1 : 0)};
  pointer-events: ${({ $isVisible }) => ($isVisible ? 'auto' : 'none')};
  transition: opacity ${kUIAnimationDuration}s;
`;
