/** The field in which a list of tags is edited, and its read-only form. */
import { getTagIconClassName } from 'libs/chart-dataset/tags';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ComponentType } from 'react';
import { getTextFamilyFromWeight } from '../text/text';
import type { TagSuggestionsProps } from './suggestions';
import { TagComponent } from './tag-component';
import { TagsEditor } from './tags-editor';
import type { AddedTag, UITag } from './ui-tag';

export interface TagsProps {
  tags: readonly UITag[];
  /**
   * Without it nothing is ever offered. As a function it is asked when somebody types: a recording may have thousands, which
   * change with much that is done.
   */
  suggestedTags?: readonly UITag[] | (() => readonly UITag[]);
  onAdd?: (tag: AddedTag) => void;
  onDelete?: (index: number) => void;
  /** Whether text that was not offered may become a tag. */
  allowNew?: boolean;
  /** Said of text that may not, where more than tags is offered. */
  unknownText?: string;
  /** Seen while there are no tags. */
  placeholder?: string;
  title?: string;
  autofocus?: boolean;
  readonly?: boolean;
  /** The ground of the chips in the read-only form. */
  tagColor?: string;
  suggestionsComponent?: ComponentType<TagSuggestionsProps>;
  /** Of the text, in widths of a character. */
  maxWidth?: number;
  /** A new tag is handed over as a general one; otherwise it has a name only. */
  createTags?: boolean;
}

export const Tags = observer(function Tags(props: TagsProps) {
  const { tags, suggestedTags, allowNew = true, createTags } = props;
  const getSuggestions = () => (typeof suggestedTags === 'function' ? suggestedTags() : suggestedTags);
  if (props.readonly) return <ReadOnlyTagsList tags={tags} tagColor={props.tagColor} />;

  // The editor also hands over what stands in it when it goes away: the rule is the same as for the Enter key.
  const add = (tag: AddedTag) => {
    const name = tag.name.trim();
    // Among those offered may be one without a name, as of an annotation without text. An empty field does not mean it.
    const offered = tag.type
      ? tag
      : name
        ? getSuggestions()?.find(suggestion => suggestion.name === tag.name)
        : undefined;
    if (offered?.disabled) return;
    if (offered) props.onAdd?.(offered);
    else if (name && allowNew) props.onAdd?.(createTags ? { id: '', name, type: 'GENERAL' } : { name });
  };
  // A blank keeps the field narrow, so that it does not take a row of its own.
  const placeholder = tags.length > 0 ? ' ' : (props.placeholder ?? localise('tags.placeholder', 'Add new tag'));
  return (
    <Container>
      <TagsEditor
        tags={tags.map(tag => ({ ...tag, icon: iconOf(tag) }))}
        getSuggestions={getSuggestions}
        handleAddition={add}
        handleDelete={index => props.onDelete?.(index)}
        allowNew={allowNew}
        unknownText={props.unknownText}
        placeholder={placeholder}
        title={props.title}
        autofocus={props.autofocus}
        minQueryLength={1}
        delimiters={['Tab', 'Enter']}
        maxSuggestionsLength={6}
        allowBackspace
        createTagOnFocusLost
        maxWidth={props.maxWidth}
        suggestionsComponent={props.suggestionsComponent}
      />
    </Container>
  );
});

const iconOf = ({ type }: UITag): string | undefined => (type ? getTagIconClassName({ type }) : undefined);

export const TagsInput = Tags;

export const ReadOnlyTagsList = ({ tags, tagColor }: Pick<TagsProps, 'tags' | 'tagColor'>) => (
  <Chips>
    {tags.map((tag, index) => (
      <TagComponent
        // biome-ignore lint/suspicious/noArrayIndexKey: a name may stand there twice
        key={`${tag.name}${index}`}
        name={tag.name}
        icon={iconOf(tag)}
        backgroundColor={tagColor}
        readonly
        addMargins
      />
    ))}
  </Chips>
);

const Chips = styled.div`
  display: flex;
  flex-wrap: wrap;
`;

/** Gives the editor inside its look. */
export const Container = styled.div`
  flex: 1;
  min-width: 0;

  & > * {
    display: flex;
    flex-wrap: wrap;
    align-items: center;
    box-sizing: border-box;
    min-height: 28px;
    padding: 3px 4px 1px;
    border: 1px solid ${({ theme }) => theme.backgroundColor(9)};
    border-radius: 3px;
    background: ${({ theme }) => theme.backgroundColor(0)};
    box-shadow: inset 0 -1px 0 ${({ theme }) => theme.fieldBaseline};
    color: ${({ theme }) => theme.inputTextColor};
    font-size: 12px;
    transition: box-shadow 0.1s;
  }
  & > [data-focused] {
    ${({ theme }) => theme.focusCSSStyle('tags')}
  }
  input {
    box-sizing: border-box;
    height: 18px;
    margin: 0 2px 2px 4px;
    padding: 0;
    border: none;
    outline: none;
    background: transparent;
    color: ${({ theme }) => theme.lightTextColor};
    font: inherit;
    line-height: inherit;
  }
  input::placeholder {
    color: ${({ theme }) => theme.inputPlaceholderColor};
    font-family: ${getTextFamilyFromWeight('light', true)};
    opacity: 1;
  }
`;
