/** The completions under a text field while the user types. */
import styled from 'libs/varn-styled-components';
import { useEffect, useRef } from 'react';
import { EmphasisedText } from './emphasised-text';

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
  const selected = useRef<HTMLDivElement>(null);
  useEffect(() => {
    selected.current?.scrollIntoView?.({ block: 'nearest' });
  }, [selectedIndex]);
  return (
    <List role="listbox" id={id} aria-label="Suggestions">
      {shown.map((suggestion, index) => (
        <Entry
          key={suggestion}
          ref={index === selectedIndex ? selected : undefined}
          role="option"
          id={id && `${id}-${index}`}
          aria-selected={index === selectedIndex}
          onMouseDown={event => {
            event.preventDefault(); // the field keeps the focus
            onSuggestionClicked(suggestion);
          }}
        >
          <EmphasisedText text={suggestion} query={query} />
        </Entry>
      ))}
    </List>
  );
}

const List = styled.div`
  box-sizing: border-box;
  width: 100%;
  padding: 4px;
  background: ${({ theme }) => theme.popupBackground};
  color: ${({ theme }) => theme.foreground};
  font-size: 12px;
  cursor: pointer;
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
