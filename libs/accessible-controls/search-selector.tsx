/**
 * Picks several of many options by searching and clicking. Options are known by identity. What is chosen is the owner's; it
 * is never told of an empty choice.
 */
import './search-selector.css';
import { ListContainer, ListHeaderRow } from 'libs/components/list/components/list-row';
import { VirtualRows } from 'libs/components/list/components/virtual-rows';
import { SearchField } from 'libs/components/search-field';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';

export { SelectorOptions } from './selector-options';

/**
 * Resolved once when the module loads and shared by all selectors. A caller's own
 * `searchPlaceholder` or `noResultsText` takes its place.
 */
const kSearchPlaceholder = localise('search-selector.search-placeholer', 'Search...');
const kNoResults = localise('search-selector.no-results', 'No results found');

/** For options that are texts. Others search in a text of the option with it. */
export const caseInsensitive = (query: string, candidate: string): boolean =>
  candidate.toLowerCase().includes(query.toLowerCase());

export interface OptionDescriptor<T> {
  value: T;
  /**
   * True for every option while `selected` is absent.
   */
  isSelected: boolean;
  /**
   * Works from the `selected` of the render that made it, so the owner has to pass each new choice
   * back in before the next click can build on it.
   */
  toggle: () => void;
  /** The last one chosen cannot be taken away. */
  disabled: boolean;
}

export interface SearchSelectorProps<T> {
  /** A list, or lists by the names of their groups. */
  options: readonly T[] | Readonly<Record<string, readonly T[]>>;
  /** Everything is chosen when absent. */
  selected?: readonly T[];
  searchPlaceholder?: string;
  noResultsText?: string;
  /** A click on the header of a group chooses or drops all of it that the search shows. */
  toggleGroups?: boolean;
  /**
   * Runs for every option on each render, also with an empty query, so it must accept '' for the
   * full list to show at first. `caseInsensitive` does, because every string includes ''.
   */
  filter: (query: string, option: T) => boolean;
  /**
   * Gets a new array each time; `selected` itself is not changed. Added options come at the end,
   * so the order is that of choosing and not that of `options`.
   */
  onChange?: (selected: T[]) => void;
  children: (option: OptionDescriptor<T>) => ReactNode;
}

/**
 * A row is either an option or the header of a group. `draw` tells them apart by the presence of
 * the `option` key.
 */
type Line<T> = { key: string } & ({ option: T } | { group: string; options: readonly T[] });

/**
 * Only the query and the scrolling element are state here. Each render turns options and query
 * into one flat list of lines, which the virtual rows ask for by index; clicks go out through
 * `onChange` and return as a new `selected`.
 */
export const SearchSelector = observer(function SearchSelector<T>(props: SearchSelectorProps<T>) {
  const { options, selected, searchPlaceholder = kSearchPlaceholder, noResultsText = kNoResults } = props;
  const [query, setQuery] = useState('');
  // Kept in state and not in a ref, so that attaching the element renders again and `VirtualRows`
  // receives it.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);

  // Drops an empty choice. With `selected` [a], a click on a gives [], the owner hears nothing and
  // a stays chosen.
  const report = (choice: T[]) => choice.length > 0 && props.onChange?.(choice);
  const lines = linesOf(options, option => props.filter(query, option));
  const draw = (line: Line<T>) => {
    if ('option' in line) {
      const { option } = line;
      return props.children({
        value: option,
        isSelected: selected?.includes(option) ?? true,
        toggle: () => report(toggled(option, selected)),
        disabled: selected?.length === 1 && selected[0] === option,
      });
    }
    const { group, options: shown } = line;
    if (!props.toggleGroups) return <Header headerTitle={group} title={group} role="heading" aria-level={3} />;
    // `shown` has at least one option, since `linesOf` leaves out empty groups; `every` would be
    // true for an empty one. While `selected` is absent this is false, and a click narrows the
    // choice from everything to this group.
    const isAllSelected = shown.every(option => selected?.includes(option));
    return (
      <Header
        headerTitle={group}
        title={
          isAllSelected
            ? localise('search-selector.group-title.deselect', 'Deselect all items in ${0}', group)
            : localise('search-selector.group-title.select', 'Select all items in ${0}', group)
        }
        role="button"
        aria-pressed={isAllSelected}
        pointer="pointer"
        onClick={() => report(groupToggled(shown, selected))}
      />
    );
  };

  return (
    <div className="search-selector">
      <SearchField value={query} valueDidChange={setQuery} placeholderText={searchPlaceholder} />
      {lines.length > 0 ? (
        <Options ref={setScroller} role="group">
          <VirtualRows
            count={lines.length}
            estimatedHeight={30}
            keyOf={index => lines[index].key}
            renderRow={index => draw(lines[index])}
            scroller={scroller}
          />
        </Options>
      ) : (
        <Text weight="light" intent="muted" relativeSize={5} alignment="center" elementWidth="100%" spaceBefore={12}>
          {noResultsText}
        </Text>
      )}
    </div>
  );
}) as <T>(props: SearchSelectorProps<T>) => ReactNode;

function linesOf<T>(options: SearchSelectorProps<T>['options'], isShown: (option: T) => boolean): Line<T>[] {
  // The key takes the index before filtering, so an option keeps its key while the query changes.
  // For ['a', 'b', 'ab'] and the query 'b', the keys are '/1' and '/2'.
  const found = (group: string, all: readonly T[]) =>
    all.map((option, index) => ({ option, key: `${group}/${index}` })).filter(({ option }) => isShown(option));
  if (Array.isArray(options)) return found('', options);
  return Object.entries(options as Record<string, readonly T[]>).flatMap(([group, all]) => {
    const shown = found(group, all);
    // A group without a match loses its header too, so a search that finds nothing gives no lines
    // at all and the text for no results appears.
    if (shown.length === 0) return [];
    return [{ group, options: shown.map(({ option }) => option), key: group }, ...shown];
  });
}

/**
 * With [a, b] chosen, a click on b gives [a] and one on c gives [a, b, c]. When everything is
 * chosen by absence, the click leaves just the clicked option.
 */
function toggled<T>(option: T, selected: readonly T[] | undefined): T[] {
  if (!selected) return [option];
  return selected.includes(option) ? selected.filter(other => other !== option) : [...selected, option];
}

/**
 * `group` holds only what the search shows, so chosen options of the group that are hidden stay as
 * they are. A partly chosen group is completed first: [x, a] with the group [a, b] becomes [x, a,
 * b], and the next click gives [x].
 */
function groupToggled<T>(group: readonly T[], selected: readonly T[] | undefined): T[] {
  if (!selected) return [...group];
  const missing = group.filter(option => !selected.includes(option));
  if (missing.length > 0) return [...selected, ...missing];
  const others = selected.filter(option => !group.includes(option));
  // If nothing outside the group is chosen, its first option stays. An empty result would be
  // dropped by `report`, and the click would do nothing.
  return others.length > 0 ? others : group.slice(0, 1);
}

const Options = styled(ListContainer)`
  flex: 0 1 auto;
  min-height: 60px;
  max-height: 340px;
`;

/** Long names are cut short. */
const Header = styled(ListHeaderRow)`
  width: 100%;
`;
