/** A strip of tabs, or the path to a view, above the content of the one selected. */
import { Panel } from 'libs/components/panel';
import styled from 'libs/varn-styled-components';
import { type ReactNode, useRef } from 'react';
import type { PropertiesPanel, PropertiesViewComponent } from '../models/properties-plugins';
import { TabCrumbs } from './tab-crumbs';
import { Tabs } from './tabs';

interface TabbedPanelProps {
  selectedTabIndex: number;
  /** Titles. */
  tabs: readonly string[];
  /** Of the view shown: titles change. */
  selectedId: string | undefined;
  selectTab?: (index: number) => void;
  component: PropertiesViewComponent;
  model?: PropertiesPanel;
  hierarchical?: boolean;
  /** Beside the tabs. */
  extraContent?: ReactNode;
}

export function TabbedPanel({
  selectedTabIndex,
  tabs,
  selectedId,
  selectTab,
  component,
  model,
  hierarchical,
  extraContent,
}: TabbedPanelProps) {
  const hadFocus = useRef(false);
  const Strip = hierarchical ? TabCrumbs : Tabs;
  return (
    <>
      <Line>
        <Strip tabs={tabs} selectedIndex={selectedTabIndex} selectTab={index => selectTab?.(index)} />
        {extraContent}
      </Line>
      {/* Each view slides in, also one of the same kind as the last. */}
      <Panel
        key={`${selectedTabIndex} ${selectedId}`}
        component={component}
        model={model}
        appearFromRight={selectedTabIndex > 0}
        hadFocus={hadFocus}
      />
    </>
  );
}

const Line = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  height: 27px;
`;
