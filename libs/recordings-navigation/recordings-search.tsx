/** The box in which tags are typed that recordings are searched for. */
import { convertToUITag, getTagIconClassName, offerTags } from 'libs/chart-dataset/tags';
import { Glyph } from 'libs/components/glyph';
import { Icon } from 'libs/components/icon';
import { kSearchFieldRadius } from 'libs/components/search-field';
import { Tags } from 'libs/components/tags';
import { Suggestions, type TagSuggestionsProps } from 'libs/components/tags/suggestions';
import type { AddedTag } from 'libs/components/tags/ui-tag';
import { localise } from 'libs/localisation/localise';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { RecordingsSearchModel } from './recordings-search-model';

export const RecordingsSearch = observer(function RecordingsSearch({ model }: { model: RecordingsSearchModel }) {
  const { searchTags } = model;
  const add = ({ id, name, type }: AddedTag) => {
    // An entry without a type is dropped. The id is carried over as channelId for a CHANNEL; for
    // other types channelId stays undefined.
    if (type) model.addTag({ name, type, channelId: type === 'CHANNEL' ? id : undefined });
  };
  // Tags are passed in the order of searchTags, and the index from onDelete goes to deleteTag
  // unchanged, so sorting or filtering them here would delete the wrong one. Suggestions are
  // passed as a function, so they are gathered when it is called, without the tags already
  // searched for.
  return (
    <HeaderRow>
      <SearchIcon iconId="vki-search" size={14} />
      <Tags
        tags={searchTags.map((tag, index) => convertToUITag(tag, String(index)))}
        suggestedTags={() => offerTags(model.getAllTagSuggestions(searchTags))}
        onAdd={add}
        onDelete={index => model.deleteTag(index)}
        allowNew={false}
        unknownText={localise('recordings-search.unknown', 'No tag, subject, signal or group has this name.')}
        // A dialog keeps the focus while the page comes up behind it, and keys that mark what happens must not end up here.
        autofocus={!getAppModalAccess().active && !model.anyAreSampling}
        placeholder={localise('recordings-search.placeholder', 'Search recordings...')}
        title={localise('recordings-search.hint', 'Search for tags, subjects, signals and groups')}
        suggestionsComponent={SuggestionsComponent}
      />
    </HeaderRow>
  );
});

/**
 * Declared at module level so that its identity stays the same between renders; a component
 * created inside RecordingsSearch would be remounted by React on each render.
 */
export function SuggestionsComponent(props: TagSuggestionsProps) {
  return (
    <Suggestions
      {...props}
      label={localise('recordings-search.suggestions', 'Suggested tags')}
      iconOf={({ type }) => <TypeIcon iconId={type ? getTagIconClassName({ type }) : undefined} />}
    />
  );
}

/**
 * The relative position anchors the absolutely placed search icon. That icon starts at 8px and is
 * 14px wide, so it ends at 22px, and the padding of 24px keeps the text clear of it.
 */
const HeaderRow = styled.div`
  position: relative;
  display: flex;
  flex: none;
  width: 100%;
  margin-bottom: 10px;

  & > div > * {
    padding-left: 24px;
    border-radius: ${kSearchFieldRadius}px;
  }
`;

/**
 * Lies above the field, so it must let pointer events through; otherwise a click on the icon would
 * not reach the field beneath.
 */
const SearchIcon = styled(Icon)`
  position: absolute;
  z-index: 1;
  top: 7px;
  left: 8px;
  color: ${({ theme }) => theme.textColor(1)};
  pointer-events: none;
`;

const TypeIcon = styled(Glyph)`
  display: inline-block;
  width: 24px;
  margin-right: 6px;
  font-size: 1.25em;
  vertical-align: -0.25em;
  opacity: 0.75;
`;
