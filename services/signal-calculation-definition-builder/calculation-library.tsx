/** The functions from which a calculation is built: a list to search, and what the chosen one does. */

import { EmptyPrompt } from 'libs/components/empty-prompt';
import {
  ListButtonCell,
  ListContainer,
  ListHeaderRow,
  ListIconCell,
  ListRow,
  ListTitleAndSubtitleCell,
} from 'libs/components/list/components/list-row';
import { kOncePerGesture } from 'libs/components/presses';
import { SearchField } from 'libs/components/search-field';
import { BorderlessButton, StandardButton } from 'libs/components/standard-buttons';
import { CalculationLibraryFunctionParameters } from 'libs/signal-calculation-library/components/calculation-library-descriptions';
import styled from 'libs/varn-styled-components';
import { observable, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useRef, useState } from 'react';
import type { CalculationLibraryFunctionModel } from './calculation-library-function-model';
import type { CalculationLibraryModel } from './calculation-library-model';
import { NodePreview } from './node-preview';

interface LibraryProps {
  model: CalculationLibraryModel;
  onAdd: (functionName: string) => void;
}

const kRowHeight = 60;
const kIconSize = 38;
const kPrimaryButton = 0;

const kIcons: Readonly<Record<string, string>> = {
  Arithmetic: 'vki-math-symbols',
  'Change over time': 'vki-delta',
  'Cycles and events': 'vki-beat-3',
  'Moving statistics': 'vki-dvm-trend-up',
  Timing: 'vki-schedule',
  Custom: 'vki-r-series',
};
const iconIDForFunction = ({ categories }: CalculationLibraryFunctionModel): string =>
  categories.map(category => kIcons[category]).find(Boolean) ?? 'vki-datawave-1';

export const CalculationLibrary = observer(function CalculationLibrary({ model, onAdd }: LibraryProps) {
  return (
    <>
      <CalculationLibraryList model={model} onAdd={onAdd} />
      <CalculationLibraryActiveFunction func={model.currentFunction} />
    </>
  );
});

const CalculationLibraryList = observer(function CalculationLibraryList({ model, onAdd }: LibraryProps) {
  const [expanded] = useState(() => observable.map<string, boolean>());
  const { search, currentFunction, visibleFunctionsGroupedList: groups } = model;
  const isSearching = search.search !== '';
  const setAll = (isExpanded: boolean) =>
    runInAction(() => {
      for (const category of groups.keys()) expanded.set(category, isExpanded);
    });
  return (
    <>
      <Title>Function Library</Title>
      <Controls>
        <SearchField
          value={search.search}
          valueDidChange={text => search.setSearch(text)}
          placeholderText="Search functions"
        />
        <BorderlessButton
          icon="vki-list-collapse"
          title="Collapse all function categories."
          disabled={isSearching}
          onClick={() => setAll(false)}
        />
        <BorderlessButton
          icon="vki-list-expand"
          title="Expand all function categories."
          disabled={isSearching}
          onClick={() => setAll(true)}
        />
      </Controls>
      <Functions aria-label="Functions">
        {groups.size === 0 && (
          <EmptyPrompt>No functions were found. Check your spelling or try using a different search term.</EmptyPrompt>
        )}
        {[...groups].flatMap(([category, entries]) => {
          const isExpanded = isSearching || expanded.get(category) === true;
          return [
            <ListHeaderRow
              key={category}
              headerTitle={category}
              title={`${category} functions`}
              showExpansionIcon={!isSearching}
              isExpanded={isExpanded}
              pointer="pointer"
              onClick={() => {
                if (!isSearching) runInAction(() => expanded.set(category, !isExpanded));
              }}
            />,
            ...(isExpanded ? entries : []).map(entry => (
              <CalculationLibraryListItem
                key={`function ${entry.name}`}
                entry={entry}
                model={model}
                onAdd={onAdd}
                isSelected={currentFunction?.name === entry.name}
              />
            )),
          ];
        })}
      </Functions>
    </>
  );
});

interface ItemProps extends LibraryProps {
  entry: CalculationLibraryFunctionModel;
  isSelected: boolean;
}

const CalculationLibraryListItem = observer(function CalculationLibraryListItem({
  entry,
  model,
  onAdd,
  isSelected,
}: ItemProps) {
  const isHeld = useRef(false);
  const { name, description } = entry;
  const add = `Add the ${name} function to the calculation canvas.`;
  return (
    <ListRow
      aria-label={name}
      title={description}
      isSelected={isSelected}
      onlyShowButtonsOnHover
      style={{ height: kRowHeight }}
      onClick={() => model.setActiveFunction(name)}
      onMouseDown={({ button, target }) => {
        // A press on the button neither chooses the row nor drags it.
        if (button !== kPrimaryButton || (target as Element).closest('button')) return;
        isHeld.current = true;
        model.setActiveFunction(name);
        const release = () => {
          isHeld.current = false;
        };
        window.addEventListener('mouseup', release, { once: true });
      }}
      onMouseMove={() => {
        if (!isHeld.current) return;
        isHeld.current = false;
        const { currentFunction } = model;
        if (!currentFunction) return;
        const { node, diagramView } = currentFunction.nodeView;
        const { traits } = diagramView;
        currentFunction.onStartDrag({ x: traits.nodeWidth(node) / 2, y: traits.nodeHeight(node) / 4 });
      }}
    >
      <ListIconCell iconID={iconIDForFunction(entry)} fontSizeInPixels={kIconSize} />
      <ListTitleAndSubtitleCell titleText={name} subtitleText={description} />
      <ListButtonCell
        content={
          <StandardButton
            {...kOncePerGesture}
            icon="vki-add"
            title={add}
            aria-label={add}
            onClick={() => onAdd(name)}
          />
        }
      />
    </ListRow>
  );
});

const CalculationLibraryActiveFunction = observer(function CalculationLibraryActiveFunction({
  func,
}: {
  func: CalculationLibraryFunctionModel | undefined;
}) {
  if (!func) {
    return (
      <Details>
        <EmptyPrompt>No information to show. First, select a function from the list above.</EmptyPrompt>
      </Details>
    );
  }
  const { name, description, aliases = [], nodeView, displayNode } = func;
  return (
    <Details key={name}>
      {displayNode && (
        <Node>
          <NodePreview model={nodeView} onStartDrag={offset => func.onStartDrag(offset)} />
        </Node>
      )}
      <p>
        <b>{name}</b>: {description || '(no description)'}
      </p>
      <p>Aliases: {aliases.length > 0 ? aliases.join(', ') : 'none'}</p>
      <CalculationLibraryFunctionParameters model={func} />
    </Details>
  );
});

export const Title = styled.h2`
  flex: none;
  margin: 0;
  color: ${({ theme }) => theme.textColor(2)};
  font-size: 13px;
  font-weight: 500;
  line-height: 20px;
`;

const Controls = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  gap: 4px;

  & > :first-child {
    flex: 1;
  }
`;

const Functions = styled(ListContainer)`
  flex: 3;
  min-height: 0;
  user-select: none;
`;

const Details = styled.section`
  flex: 2;
  box-sizing: border-box;
  min-height: 0;
  padding: 8px 12px;
  overflow-y: auto;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 4px;
  color: ${({ theme }) => theme.textColor(3)};
  line-height: 1.45;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}

  p {
    margin: 0 0 6px;
  }
`;

const Node = styled.div`
  display: flex;
  justify-content: center;
  padding: 6px 0 14px;
`;
