/** The tags offered under the tag field. Other lists of suggestions are made of the same pieces. */
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';
import { EmphasisedText, escapeForRegExp } from '../emphasised-text';
import type { UITag } from './ui-tag';

export { escapeForRegExp };

/** The name with every occurrence of the query emphasised. */
export const markIt = (name: string, query: string) => <EmphasisedText text={name} query={query} />;

export interface TagSuggestionsProps {
  expandable: boolean;
  suggestions: readonly UITag[];
  query: string;
  selectedIndex: number;
  id: string;
  addTag: (tag: UITag) => void;
}

interface SuggestionsProps extends TagSuggestionsProps {
  label?: string;
  /** Stands before each name */
  iconOf?: (tag: UITag) => ReactNode;
}

export function Suggestions({
  expandable,
  suggestions,
  query,
  selectedIndex,
  id,
  addTag,
  label = localise('tags.suggestions', 'Suggested tags'),
  iconOf,
}: SuggestionsProps) {
  if (!expandable || suggestions.length === 0) return null;
  return (
    <Container>
      <List role="listbox" id={id} aria-label={label}>
        {suggestions.map((tag, index) => (
          <ListItem
            key={`${tag.id} ${tag.type} ${tag.name}`}
            role="option"
            id={`${id}-${index}`}
            aria-selected={index === selectedIndex}
            aria-disabled={tag.disabled || undefined}
            selected={index === selectedIndex}
            onMouseDown={event => {
              event.preventDefault(); // the field keeps the focus
              addTag(tag);
            }}
          >
            {iconOf?.(tag)}
            {markIt(tag.name, query)}
          </ListItem>
        ))}
      </List>
    </Container>
  );
}

export const Container = styled.div`
  min-width: 180px;
`;

export const List = styled.div`
  overflow: hidden;
  font-size: 12px;
`;

export const ListItem = styled.div.withConfig({ shouldForwardProp: name => name !== 'selected' })<{
  selected?: boolean;
}>`
  padding: 6px 10px;
  overflow: hidden;
  border-bottom: 1px solid ${({ theme }) => theme.chromeBorderColor};
  background: ${({ theme, selected }) => selected && theme.itemHighlightColor};
  color: ${({ theme }) => theme.lightTextColor};
  line-height: 1.3;
  text-overflow: ellipsis;
  white-space: nowrap;
  cursor: pointer;

  &:last-child {
    border-bottom: none;
  }
  &:hover {
    background: ${({ theme, selected }) => (selected ? theme.itemHighlightColor : theme.subtleItemHighlightColor)};
  }
  &[aria-disabled] {
    cursor: default;
    opacity: 0.6;
  }
`;
