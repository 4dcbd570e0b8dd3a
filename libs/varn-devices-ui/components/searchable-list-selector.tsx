/** A button that drops down a list of numbers in columns, which a search text narrows. */
import { withPopup } from 'libs/components/hoc/with-popup';
import { FlatList } from 'libs/components/list/components/flat-list';
import type { MultiColumnListModel } from 'libs/components/list/components/list-models';
import { StyledPopupContent } from 'libs/components/popup-content';
import { SearchField } from 'libs/components/search-field';
import { DropdownButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import styled from 'libs/varn-styled-components';
import { type ReactNode, useState } from 'react';
import { findOptionByValue } from '../settings-hierarchy';

/**
 * Also the default column count of the model, so the button's popup gets a width of 4 × 84 = 336
 * pixels for the columns it really has.
 */
const kColumns = 4;
const kColumnWidth = 84;

interface Item {
  value: number;
  display: string;
}

/** The items read across the columns. */
export function makeSearchableListModel(
  items: readonly Item[],
  currentValue: number | undefined,
  searchText: string,
  onItemSelected: (value: number, display: string) => void,
  numberOfColumns = kColumns,
): MultiColumnListModel {
  // Both sides are put in lower case, so the search ignores case and finds the text anywhere in an
  // item. An empty search keeps all items.
  const wanted = searchText.toLowerCase();
  // Filtering comes before the items are dealt out to columns, so the matches close up without
  // gaps. An undefined `currentValue` selects nothing.
  const found = items
    .filter(({ display }) => display.toLowerCase().includes(wanted))
    .map(({ value, display }) => ({ id: String(value), name: display, selected: value === currentValue }));
  // Items are dealt out in turn by their index. With five matches and four columns, indexes 0 and
  // 4 go to the first column and 1, 2 and 3 to the others. The number of columns stays the same
  // when there are few matches; some are then empty.
  return {
    columns: Array.from({ length: numberOfColumns }, (_, column) => ({
      title: '',
      list: {
        options: { type: 'basic-with-select' },
        items: found.filter((_item, index) => index % numberOfColumns === column),
        // The id is the value as text, so it is turned back into a number before it is reported.
        onItemClicked: ({ id, name }) => onItemSelected(Number(id), name),
      },
    })),
  };
}

interface SearchableListSelectorProps {
  options: readonly Item[];
  currentValue: number | undefined;
  heading?: string;
  disabled?: boolean;
  ariaLabel?: string;
  onItemSelected(value: number, display: string): void;
}

/**
 * Holds whether the list is open and what is searched for, while the selected value stays with the
 * caller. The model is built again at each render, so typing narrows the list through
 * `setSearchText` alone.
 */
export function SearchableListSelector(props: SearchableListSelectorProps) {
  const { options, currentValue, heading, disabled, ariaLabel, onItemSelected } = props;
  const [isOpen, setIsOpen] = useState(false);
  const [searchText, setSearchText] = useState('');
  // The choice is reported first and the popup closed after it; if the callback throws, the list
  // stays open.
  const select = (value: number, display: string) => {
    onItemSelected(value, display);
    setIsOpen(false);
  };
  return (
    <DropdownButton
      text={findOptionByValue(options, currentValue)?.display ?? ''}
      disabled={disabled}
      title={heading}
      hideDisabledText
      aria-label={ariaLabel}
      aria-haspopup="dialog"
      aria-expanded={isOpen}
      onClick={() => {
        // The text is cleared on opening, which covers each way the list may have been closed
        // before. Otherwise it would reopen still narrowed by the last search.
        setSearchText('');
        setIsOpen(true);
      }}
      extraContent={
        <SearchableDropdownList
          shown={isOpen}
          width={kColumns * kColumnWidth}
          itemWidth={kColumnWidth}
          model={makeSearchableListModel(options, currentValue, searchText, select)}
          searchText={searchText}
          onSearchChanged={setSearchText}
          onClose={() => setIsOpen(false)}
          heading={heading}
        />
      }
    />
  );
}

interface ListProps {
  /** Pixels. */
  width: number;
  itemWidth: number;
  /**
   * Already narrowed by the caller. The popup shows `searchText` and reports edits but does not
   * filter, so both must be passed on from the same state.
   */
  model: MultiColumnListModel;
  searchText: string;
  onSearchChanged(text: string): void;
  heading?: string;
  footer?: ReactNode;
  itemAriaLabel?: string;
}

interface SearchableDropdownListProps extends ListProps {
  shown: boolean;
  onClose(): void;
}

/**
 * `shown` and `onClose` are translated into the popup's own props; the rest goes through to the
 * content unchanged.
 */
export const SearchableDropdownList = ({ shown, onClose, ...list }: SearchableDropdownListProps) => (
  <ListPopup
    {...list}
    show={shown}
    appearFrom="top left"
    popupStyle="dropdown"
    expectedWidth={list.width}
    expectedHeight={240}
    close={{ onClose: () => onClose() }}
  />
);

/**
 * Wrapped once at module level. Wrapping during a render would make a new component type each
 * time, and React would remount the popup and lose the focus of the search field.
 */
const ListPopup = withPopup()((props: ListProps) => {
  const { width, itemWidth, model, searchText, onSearchChanged, heading, footer } = props;
  return (
    <Content style={{ width }}>
      <Top>
        {heading && <StyledText styleName="PopoverTitle">{heading}</StyledText>}
        <SearchField value={searchText} valueDidChange={onSearchChanged} autoFocus />
      </Top>
      <Columns>
        {model.columns.map(({ list }, column) => (
          <FlatList
            // biome-ignore lint/suspicious/noArrayIndexKey: columns have nothing else of their own
            key={column}
            model={list}
            itemWidth={itemWidth}
            itemAriaLabel={props.itemAriaLabel ?? 'searchable list'}
          />
        ))}
      </Columns>
      {footer}
    </Content>
  );
});

const Content = styled(StyledPopupContent)`
  display: flex;
  flex-direction: column;
  gap: 8px;
  padding: 8px;
`;

const Top = styled.div`
  display: flex;
  align-items: center;
  gap: 12px;
`;

/**
 * The columns scroll together as one box, so that items in the same row stay side by side. The
 * heading and the search field lie outside it and remain in view.
 */
const Columns = styled.div`
  display: flex;
  max-height: 240px;
  overflow: hidden auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;
