/*
 * Shows the project's generators as rows with a switch, a colour, a name and an edit button, or an
 * invitation when there are none. The tab reads the list and hands it to the rows, which are
 * sorted by name but keep their index in the list. Switching goes through the list's user action
 * by name, while editing opens the tab area by index. The components are MobX observers, so
 * changes to observable state they read draw them again.
 */
import { getDefaultColorSelectorColor } from 'libs/color/colors';
import { rgbToCss } from 'libs/color/utility';
import { EmptyPrompt, PromptSpan } from 'libs/components/empty-prompt';
import { ListButton } from 'libs/components/list/components/list-button';
import { getListGenericCellStyle } from 'libs/components/list/components/list-metrics';
import {
  ListButtonCell,
  ListCell,
  ListContainer,
  ListIconCell,
  ListRow,
} from 'libs/components/list/components/list-row';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { UISwitch } from 'libs/components/ui-switch';
import { localise } from 'libs/localisation/localise';
import { compareNames } from 'libs/utility/compare-names';
import { getProject } from 'libs/varn-project/project-access';
import { getRegionTypes } from 'libs/varn-regions/region-types-access';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useContext } from 'react';
import type { RegionGenerator } from './region-generator';
import { RegionGeneratorList } from './region-generator-list';
import { kEditGeneratorTitle, kNotSet, kRegionType, kToggleGeneratorTitle } from './region-generator-texts';
import { TabAreaContext } from './tab-area-context';

/** All generators, and the way to a new one. */
export const RegionGeneratorListTab = observer(function RegionGeneratorListTab() {
  const tabArea = useContext(TabAreaContext);
  // A missing list looks like an empty one, so the invitation is shown then too.
  const generators = RegionGeneratorList.instance?.generators ?? [];
  const add = localise('region-generator.new', 'New generator');
  // One element for both layouts below. Opening without an index asks for a new generator, whereas
  // the rows pass theirs.
  const button = (
    <StandardButton text={add} title={add} aria-label={add} icon="vki-add" onClick={() => tabArea?.open()} />
  );
  if (generators.length === 0) {
    return (
      <EmptyPrompt>
        <Invitation>
          {localise(
            'region-generator.none',
            'A generator makes regions at regular times or around annotations, in all recordings',
          )}
          {button}
        </Invitation>
      </EmptyPrompt>
    );
  }
  return (
    <Column>
      <Rows>
        <AllGenerators generators={generators} />
      </Rows>
      <Buttons>{button}</Buttons>
    </Column>
  );
});

/**
 * Takes the generators as a prop and needs no tab area itself, but its rows draw nothing without
 * one.
 */
export const AllGenerators = observer(function AllGenerators({
  generators,
}: {
  generators: readonly RegionGenerator[];
}) {
  // Goes by name, so it does not depend on the position in the list. The result of the action is
  // dropped.
  const setEnabled = (name: string, enabled: boolean) =>
    void RegionGeneratorList.instance?.uaEnableGenerator(name, enabled);
  // The index is attached before sorting, because the edit button needs the position in the list.
  // With B at 0 and A at 1, A is shown first but still opens 1. The first map also makes a new
  // array, so that sort, which works in place, leaves the list's own order alone. Rows are keyed
  // by name, which therefore has to be unique.
  return generators
    .map((generator, index) => ({ generator, index }))
    .sort((a, b) => compareNames(a.generator.name, b.generator.name))
    .map(({ generator, index }) => (
      <ListContent key={generator.name} generator={generator} index={index} setEnabled={setEnabled} />
    ));
});

interface ListContentProps {
  generator: RegionGenerator;
  /** In the project's list, not on the screen. */
  index: number;
  /**
   * Receives the wanted state, not a request to toggle: the row passes the opposite of what it
   * shows.
   */
  setEnabled: (name: string, enabled: boolean) => void;
}

export const ListContent = observer(function ListContent({ generator, index, setEnabled }: ListContentProps) {
  const tabArea = useContext(TabAreaContext);
  const project = getProject();
  // A row needs the project for its region types and the tab area for editing. These hooks and
  // reads come before the return, as React wants hooks called in the same order on each render.
  if (!project || !tabArea) return null;
  const { name, enabled, type } = generator;
  // Undefined when no type is set and also when the project has no type of that id. Both cases
  // show the default colour and the text for a type that is not set.
  const regionType = type === undefined ? undefined : getRegionTypes(project)?.get(type);
  // Contains the name, so that the edit buttons of different rows differ in id and label.
  const editTitle = `${kEditGeneratorTitle} ${name}`;
  return (
    <ListRow rowHeight="short" onlyShowButtonsOnHover title={name} aria-label={name}>
      <ListCell
        cellStyle={getListGenericCellStyle({ flex: '0 0 32px', hAlign: 'center' })}
        onlyShowButtonsOnHover={false}
      >
        <UISwitch
          size="small"
          isOn={enabled}
          title={kToggleGeneratorTitle}
          ariaIdentifier={kToggleGeneratorTitle}
          onClick={() => setEnabled(name, !enabled)}
        />
      </ListCell>
      <ListIconCell
        iconID="vki-media-stop"
        fontSizeInPixels={26}
        color={rgbToCss(regionType?.displayColor ?? getDefaultColorSelectorColor())}
        title={`${kRegionType} ${regionType?.type ?? kNotSet}`}
      />
      <ListCell cellStyle={getListGenericCellStyle({ flex: '1' })}>
        <Text intent={enabled ? 'standard' : 'dim'} forceSingleLine>
          {name}
        </Text>
      </ListCell>
      <ListButtonCell
        content={
          <ListButton
            icon="vki-edit"
            fontSizeInPixels={18}
            id={editTitle}
            title={editTitle}
            aria-label={editTitle}
            onClick={() => tabArea.open(index)}
          />
        }
      />
    </ListRow>
  );
});

/**
 * A flex item does not shrink below its content by default. The zero min-height lifts that, so a
 * long list cannot push the column beyond its parent.
 */
const Column = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 12px;
  min-height: 0;
`;

const Invitation = styled(PromptSpan)`
  display: flex;
  flex-direction: column;
  align-items: center;
  gap: 16px;
`;

/**
 * Keeps some height for the rows when space is short.
 */
const Rows = styled(ListContainer)`
  min-height: 60px;
`;

/**
 * Neither grows nor shrinks, so the rows take up the change in height.
 */
const Buttons = styled.div`
  display: flex;
  flex: none;
  justify-content: flex-end;
`;
