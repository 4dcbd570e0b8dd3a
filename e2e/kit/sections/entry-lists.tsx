/*
 * Shows lists on the kit's page in two ways: rows put together by hand from cells, and list
 * components driven by models. The models come from a hook that keeps the chosen names in state
 * and rebuilds the items on each render, so a click travels through onItemClicked into state and
 * back as a selected flag. Grouped lists keep a map of collapsed groups instead. Names double as
 * ids and React keys throughout, so they have to be unique within a list.
 */
import { FlatList, List, MultiColumnList } from 'libs/components/list/components';
import { ListButton } from 'libs/components/list/components/list-button';
import type { FlatListModel, ListDisplayOptions } from 'libs/components/list/components/list-models';
import {
  ListButtonCell,
  ListContainer,
  ListExpansionCell,
  ListHeaderRow,
  ListIconCell,
  ListRow,
  ListTitleAndSubtitleCell,
} from 'libs/components/list/components/list-row';
import { useState } from 'react';
import { Forced, Row } from '../parts';

export const title = 'Lists';

const names = ['Mean', 'Maximum', 'Minimum', 'Standard deviation of all samples in the region', 'Count'];

/**
 * Being a hook, it must run in the same order on each render. Lists calls it once inside its JSX
 * as well, which is allowed because that call is unconditional.
 */
function useChoice(options?: ListDisplayOptions, entries = names): FlatListModel {
  // The first two entries start out chosen, here Mean and Maximum. The entries are read for this
  // only on the first render.
  const [chosen, setChosen] = useState<readonly string[]>(entries.slice(0, 2));
  // Only lists made from the default names have an active item; the rates and the long list
  // contain no Maximum.
  return {
    options,
    items: entries.map(name => ({ id: name, name, selected: chosen.includes(name), active: name === 'Maximum' })),
    // Toggles the clicked id, so several can be chosen at once. From Mean and Maximum, clicking
    // Mean leaves Maximum, and clicking Count appends it. Both ways build a new array, which React
    // needs to notice the change.
    onItemClicked: ({ id }) => setChosen(chosen.includes(id) ? chosen.filter(other => other !== id) : [...chosen, id]),
  };
}

/**
 * Built once at module level so that a render doesn't make ten thousand strings again. The names
 * run from Annotation 1 to Annotation 10000.
 */
const thousands = Array.from({ length: 10_000 }, (_, index) => `Annotation ${index + 1}`);

const buttons = (
  <>
    <ListButtonCell content={<ListButton icon="vki-edit" title="Edit" />} />
    <ListButtonCell content={<ListButton icon="vki-trash" title="Delete" intent="destructive" />} />
  </>
);

/**
 * The header in Rows states the count of six as plain text, so it has to be changed by hand along
 * with this array.
 */
const rows = [
  { titleText: 'Amara', subtitleText: 'No data' },
  { titleText: 'Bruno: pointer over', subtitleText: '0:00:31.02', isHovered: true },
  { titleText: 'Elif: selected', subtitleText: '0:04:52.40', isSelected: true },
  { titleText: 'Hugo: disabled', disabled: true },
  { titleText: 'A name that does not fit into the width that the list has for it', subtitleText: '' },
  { titleText: 'Untitled', titleIsItalisized: true },
];

function Rows() {
  // Width 0 lets this column shrink below the width of its longest title, so the long name is cut
  // to fit and doesn't push Groups aside.
  return (
    <ListContainer style={{ flex: 1, width: 0 }}>
      <ListHeaderRow
        headerTitle="Endurance (6)"
        showExpansionIcon
        isExpanded
        onClick={() => undefined}
        pointer="pointer"
      />
      {rows.map(({ isHovered, isSelected, disabled, ...texts }) => {
        // What remains in texts goes to the title cell unchanged, so any new flag for the row
        // itself has to be taken out in the parameter list above.
        const row = (
          <ListRow
            key={texts.titleText}
            onClick={() => undefined}
            isSelected={isSelected}
            disabled={disabled}
            onlyShowButtonsOnHover
          >
            <ListExpansionCell isExpanded={false} showTriangle={isSelected} />
            <ListIconCell iconID="vki-annotation-fill" color="var(--colorSelectorColors-0)" />
            <ListTitleAndSubtitleCell {...texts} />
            {buttons}
          </ListRow>
        );
        // The key is repeated on the wrapper because React looks for it on the outermost element
        // of the array.
        return isHovered ? (
          <Forced key={texts.titleText} state="hover">
            {row}
          </Forced>
        ) : (
          row
        );
      })}
      <ListHeaderRow headerTitle="Strength (0)" showExpansionIcon isExpanded={false} />
    </ListContainer>
  );
}

function Groups() {
  // Keyed by the group's position, so Strength starts collapsed. A position that isn't in the map
  // counts as open.
  const [collapsed, setCollapsed] = useState<ReadonlyMap<number, boolean>>(new Map([[1, true]]));
  const item = (name: string, selected = false) => ({ id: name, name, selected });
  return (
    <div style={{ flex: 1 }}>
      <List
        model={{
          collapsed,
          groups: [
            {
              name: 'Endurance',
              subtitle: '(3)',
              items: [item('Amara', true), item('Bruno'), item('Elif')],
              active: true,
            },
            { name: 'Strength', items: [item('Hugo')] },
            { name: 'Empty', items: [] },
            { name: 'Last', items: [item('Ines')] },
          ],
          onItemClicked: () => undefined,
          // Copies the map first, since setting the entry in place would hand React the same
          // object and skip the render. The first click on group 0 finds undefined, so it stores
          // true and collapses the group.
          onGroupClicked: index => setCollapsed(new Map(collapsed).set(index, !collapsed.get(index))),
        }}
        renderItemChildren={({ name }) =>
          name === 'Bruno' && <ListButton icon="vki-properties" title={`Settings of ${name}`} />
        }
      />
    </div>
  );
}

export default function Lists() {
  // This list and the one drawn as buttons have separate state, but basic is used twice below, so
  // a choice in its own list also shows in the Recorded column.
  const checklist = useChoice();
  const basic = useChoice({ type: 'basic' });
  const filled = useChoice({ type: 'basic-with-select', showTooltip: true }, ['20 kHz', '10 kHz', '1 kHz']);
  const long = useChoice({ type: 'checklist', maxHeight: 130 }, thousands);
  return (
    <>
      <Row style={{ alignItems: 'flex-start' }}>
        <Rows />
        <Groups />
      </Row>
      <Row style={{ alignItems: 'flex-start', flexWrap: 'nowrap' }}>
        <FlatList model={checklist} />
        <FlatList model={basic} />
        <FlatList model={long} />
      </Row>
      <Row style={{ alignItems: 'flex-start', flexWrap: 'nowrap' }}>
        <FlatList model={useChoice()} itemAsButton />
        <div style={{ width: '100%' }}>
          <MultiColumnList
            centerAligned
            model={{
              columns: [
                { title: 'Medium:', list: filled },
                { title: 'Recorded:', list: basic },
              ],
            }}
          />
        </div>
      </Row>
      <Row>
        <ListButton icon="vki-trash" title="Rest" />
        <Forced state="hover">
          <ListButton icon="vki-trash" title="Pointer over" />
        </Forced>
        <Forced state="active">
          <ListButton icon="vki-trash" title="Pressed" />
        </Forced>
        <Forced state="focus">
          <ListButton icon="vki-trash" title="Focused" />
        </Forced>
        <Forced state="hover">
          <ListButton icon="vki-trash" intent="destructive" title="Destructive" />
        </Forced>
        <ListButton icon="vki-trash" title="On" isToggledOn />
        <ListButton icon="vki-trash" title="Disabled" disabled />
        <ListButton title="Busy" showSpinner />
      </Row>
    </>
  );
}
