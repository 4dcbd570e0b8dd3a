/** The completions under a text field while the user types. */
import styled from 'libs/varn-styled-components';
import { useState } from 'react';
import { EmphasisedText } from './emphasised-text';
import { VirtualRows } from './list/components/virtual-rows';

/** Those that hold the query, in any case, and are not the query itself. */
export function filterSuggestions(query: string, suggestions: readonly string[]): string[] {
  const wanted = query.toLowerCase();
  return suggestions.filter(suggestion => {
    const text = suggestion.toLowerCase();
    return text.includes(wanted) && text !== wanted;
  });
}

interface SuggestionsProps {
  query: string;
  suggestions: readonly string[];
  /** Among the entries shown. */
  selectedIndex: number;
  onSuggestionClicked: (suggestion: string) => void;
  /** The entries' ids are this, a hyphen and their index. */
  id?: string;
}

export function Suggestions({ query, suggestions, selectedIndex, onSuggestionClicked, id }: SuggestionsProps) {
  const shown = query ? filterSuggestions(query, suggestions) : [];
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  return (
    <List ref={setScroller} role="listbox" id={id} aria-label="Suggestions">
      <VirtualRows
        count={shown.length}
        estimatedHeight={26}
        keyOf={index => `${shown[index]}${index}`}
        renderRow={index => (
          <Entry
            role="option"
            id={id && `${id}-${index}`}
            aria-selected={index === selectedIndex}
            onMouseDown={event => {
              event.preventDefault(); // the field keeps the focus
              onSuggestionClicked(shown[index]);
            }}
          >
            <EmphasisedText text={shown[index]} query={query} />
          </Entry>
        )}
        rowInSight={selectedIndex}
        scroller={scroller}
      />
    </List>
  );
}

const List = styled.div`
  box-sizing: border-box;
  width: 100%;
  max-height: 264px;
  padding: 4px;
  overflow: hidden auto;
  background: ${({ theme }) => theme.popupBackground};
  color: ${({ theme }) => theme.foreground};
  font-size: 12px;
  cursor: pointer;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

const Entry = styled.div`
  overflow: hidden;
  padding: 5px 8px;
  border-radius: 3px;
  line-height: 1.3;
  text-overflow: ellipsis;
  white-space: nowrap;

  &:hover {
    background: ${({ theme }) => theme.searchSuggestionHover};
  }
  &[aria-selected='true'] {
    background: ${({ theme }) => theme.subtleItemHighlightColor};
  }
`;
