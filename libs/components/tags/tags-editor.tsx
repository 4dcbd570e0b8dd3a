/**
 * The tags as chips, followed by a field whose text becomes a tag: with the adding keys, by choosing one that is offered, or
 * by leaving the field.
 */
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { type ComponentType, type KeyboardEvent, useId, useRef, useState } from 'react';
import { escapeForRegExp } from '../emphasised-text';
import { withPopup } from '../hoc/with-popup';
import { useTypedText } from '../typed-text';
import { Suggestions, type TagSuggestionsProps } from './suggestions';
import { TagComponent } from './tag-component';
import type { AddedTag, UITag } from './ui-tag';

export interface TagsEditorProps {
  tags: readonly (UITag & { icon?: string })[];
  getSuggestions: () => readonly UITag[] | undefined;
  handleAddition: (tag: AddedTag) => void;
  handleDelete: (index: number) => void;
  /** Whether text that was not offered may become a tag. */
  allowNew: boolean;
  unknownText?: string;
  placeholder: string;
  title?: string;
  autofocus?: boolean;
  minQueryLength: number;
  /** The keys that add. */
  delimiters: readonly string[];
  maxSuggestionsLength: number;
  allowBackspace: boolean;
  createTagOnFocusLost: boolean;
  commitOnUnmount?: boolean;
  /** Widths of a character. */
  maxWidth?: number;
  suggestionsComponent?: ComponentType<TagSuggestionsProps>;
}

/** Those with a word that begins with the query. A query that may become a tag of its own comes first. */
export function filterSuggestions(
  query: string,
  suggestions: readonly UITag[] | undefined,
  limit: number,
  allowNew: boolean,
): UITag[] {
  if (!suggestions) return [];
  const isKnown = suggestions.some(({ name }) => name === query);
  const candidates = allowNew && !isKnown ? [{ id: '', name: query, type: '' } as const, ...suggestions] : suggestions;
  const atWordStart = new RegExp(`(?:^|\\s)${escapeForRegExp(query)}`, 'i');
  return candidates.filter(({ name }) => atWordStart.test(name)).slice(0, limit);
}

export function TagsEditor(props: TagsEditorProps) {
  const { tags, allowNew, minQueryLength, maxWidth = Number.POSITIVE_INFINITY } = props;
  const [focused, setFocused] = useState(false);
  const [selectedIndex, setSelectedIndex] = useState(0);
  const field = useRef<HTMLInputElement>(null);
  const listId = useId();
  /** Of those that are offered. */
  const chosen = useRef<AddedTag>(undefined);
  const typed = useTypedText({
    ownersText: '',
    refusalOf: () => (allowNew || chosen.current || findOffered().length > 0 ? undefined : ''),
    handOver: name => props.handleAddition(chosen.current ?? { name }),
    commitOnUnmount: props.commitOnUnmount,
  });
  const query = typed.text;

  const findOffered = () => filterSuggestions(query, props.getSuggestions(), props.maxSuggestionsLength, allowNew);
  const isQuery = query.length >= minQueryLength;
  const expandable = focused && isQuery;
  const offered = isQuery ? findOffered() : [];
  const isExpanded = expandable && offered.length > 0;
  const isChosen = tags.some(({ name }) => name.toLowerCase() === query.trim().toLowerCase());
  const isUnknown = !allowNew && isQuery && offered.length === 0 && !isChosen;

  const clear = () => {
    typed.drop();
    setSelectedIndex(0);
  };
  const addTag = (tag: AddedTag) => {
    if (tag.disabled) return;
    chosen.current = tag;
    typed.handOver();
    chosen.current = undefined;
    clear();
  };

  /** False when no tag fits. */
  const addCurrentQuery = (): boolean => {
    if (query.length < minQueryLength) return false;
    const offered = findOffered();
    const sameName = offered.findIndex(({ name }) => name.toLowerCase() === query.toLowerCase());
    const chosen = offered[selectedIndex === -1 ? sameName : selectedIndex];
    const tag = chosen ?? (allowNew ? { name: query } : undefined);
    if (tag) addTag(tag);
    else typed.handOver(); // which refuses it
    return tag !== undefined;
  };

  const press = (event: KeyboardEvent) => {
    // The next tag may follow. In the empty field the key says that there is none.
    if (event.key === 'Enter' && query) event.stopPropagation();
    if (props.delimiters.includes(event.key)) {
      const isAdded = addCurrentQuery();
      // Tab leaves the field with what fits none.
      if (isAdded || (query && event.key !== 'Tab')) event.preventDefault();
    } else if (event.key === 'Backspace' && !query && props.allowBackspace && tags.length > 0) {
      // A key that is held clears the text, and then goes on by itself.
      if (!event.repeat) props.handleDelete(tags.length - 1);
    } else if (event.key === 'ArrowUp') {
      event.preventDefault();
      setSelectedIndex(selectedIndex <= 0 ? findOffered().length - 1 : selectedIndex - 1);
    } else if (event.key === 'ArrowDown') {
      event.preventDefault();
      const { length } = findOffered();
      setSelectedIndex(length ? (selectedIndex + 1) % length : -1);
    }
  };

  const leave = () => {
    // A command by key settles what was typed and leaves the focus.
    setFocused(field.current?.ownerDocument.activeElement === field.current);
    if (props.createTagOnFocusLost) addCurrentQuery();
    setSelectedIndex(0);
  };

  const forSuggestions = {
    expandable,
    suggestions: offered,
    query,
    selectedIndex,
    id: listId,
    addTag,
    suggestionsComponent: props.suggestionsComponent,
  };
  return (
    <Editor
      data-focused={focused || undefined}
      // Who removes a tag does not mean to type one.
      onClick={({ target }) => !(target as Element).closest('button') && field.current?.focus()}
    >
      {tags.map(({ name, icon }, index) => (
        <TagComponent
          // biome-ignore lint/suspicious/noArrayIndexKey: a name may stand there twice
          key={`${name}${index}`}
          name={name}
          icon={icon}
          addMargins
          onDelete={() => {
            props.handleDelete(index);
            typed.drop();
          }}
        />
      ))}
      <QueryArea title={props.title} style={{ flexBasis: `${Math.min(query.length, maxWidth)}ch` }} onKeyDown={press}>
        <Field
          ref={field}
          role="combobox"
          value={query}
          placeholder={props.placeholder}
          aria-label={props.placeholder.trim() || props.title || 'Tags'}
          aria-autocomplete="list"
          aria-expanded={isExpanded}
          aria-controls={isExpanded ? listId : undefined}
          aria-activedescendant={isExpanded && selectedIndex > -1 ? `${listId}-${selectedIndex}` : undefined}
          autoComplete="off"
          autoFocus={props.autofocus}
          onChange={event => {
            typed.type(event.target.value);
            if (selectedIndex >= findOffered().length) setSelectedIndex(0);
          }}
          onFocus={() => setFocused(true)}
          onBlur={leave}
        />
        <SuggestionsPopup
          show={isExpanded}
          appearFrom="top left"
          popupStyle="dropdown"
          expectedWidth={220}
          expectedHeight={150}
          offsetX={-12}
          zIndex={100100}
          headingId={listId}
          passthroughMouseEvents
          close={{ onClose: isEscape => isEscape && clear() }}
          {...forSuggestions}
        />
      </QueryArea>
      {isUnknown && (
        <Unknown role="status">{props.unknownText ?? localise('tags.unknown', 'No tag has this name.')}</Unknown>
      )}
    </Editor>
  );
}

const SuggestionsPopup = withPopup()(
  ({
    suggestionsComponent: List = Suggestions,
    ...rest
  }: TagSuggestionsProps & Pick<TagsEditorProps, 'suggestionsComponent'>) => <List {...rest} />,
);

/** Its look comes from the box around it. */
const Editor = styled.div`
  cursor: text;
`;

const QueryArea = styled.div`
  position: relative;
  flex: 1 1 0;
  min-width: 24px;
`;

const Unknown = styled.div`
  flex: 1 0 100%;
  margin: 0 4px 3px;
  overflow: hidden;
  color: ${({ theme }) => theme.textColor(1)};
  text-overflow: ellipsis;
`;

const Field = styled.input`
  width: 100%;
`;
