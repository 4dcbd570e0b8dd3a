/** The view in which the region generators of the project are listed and edited, and the ways through its tabs. */
import type { LayoutRules } from 'libs/varn-layout/layout-rules';
import type { ViewDefinition } from 'libs/varn-project/views';
import { PanelArea } from 'libs/varn-properties/components/panel-area';
import { HierarchicalPanelAreaModel } from 'libs/varn-properties/models/panel-area-model';
import { TabPanelModel } from 'libs/varn-properties/models/tab-panel-model';
import styled from 'libs/varn-styled-components';
import { runInAction } from 'mobx';
import { RegionGeneratorListTab } from './generator-list-tab';
import type { RegionGenerator } from './region-generator';
import { RegionGeneratorList } from './region-generator-list';
import { RegionGeneratorTab } from './region-generator-tab';
import {
  kGeneratorTabTitle,
  kListTabTitle,
  kRegionGeneratorKey,
  kRegionGeneratorTitle,
} from './region-generator-texts';
import { TabAreaContext } from './tab-area-context';

/** While its tab is shown, a generator of the list is being edited. */
export class RegionGeneratorTabModel {
  constructor(
    readonly index: number,
    readonly generator: RegionGenerator,
  ) {}
  onDidHide(): void {
    RegionGeneratorList.instance?.setPartial(undefined);
  }
}

/** With an index it opens on that generator's editor. */
export class RegionGeneratorView implements ViewDefinition {
  readonly name = kRegionGeneratorKey;
  readonly layoutRules: Partial<LayoutRules> = { w: 'stretch', h: 'stretch', order: 1, id: kRegionGeneratorKey };
  readonly rootComponent: () => React.ReactNode;

  constructor(generatorIndex?: number) {
    RegionGeneratorList.instance?.setPartial(undefined);
    const tabs = new HierarchicalPanelAreaModel([
      new TabPanelModel('region-generator-list-tab', kListTabTitle, RegionGeneratorListTab, {}),
    ]);
    RegionGeneratorList.tabs = tabs;
    this.rootComponent = () => (
      <TabAreaContext value={{ tabs, open: index => openRegionGenerator(tabs, index) }}>
        <Area role="region" aria-label={kRegionGeneratorTitle}>
          <PanelArea model={tabs} sizedExplicitly={false} />
        </Area>
      </TabAreaContext>
    );
    if (generatorIndex !== undefined) openRegionGenerator(tabs, generatorIndex);
  }
}

/** Without an index, on a new generator. */
export function openRegionGenerator(tabs: HierarchicalPanelAreaModel, index?: number): void {
  const list = RegionGeneratorList.instance;
  const generator = index === undefined ? undefined : list?.generators[index];
  const model = index !== undefined && generator ? new RegionGeneratorTabModel(index, generator) : undefined;
  runInAction(() => {
    tabs.add(new TabPanelModel('region-generator-tab', kGeneratorTabTitle, RegionGeneratorTab, model));
    list?.setPartial(generator, index);
  });
  // An editor that takes the place of another has the same title: shown in the same turn, it would not be drawn anew.
  setTimeout(() => tabs.tabs.length > 1 && tabs.selectTabWithTitle(kGeneratorTabTitle), 1);
}

/** In the view that is shown. What was edited there and not applied is given up. */
export function switchRegionGenerator(index: number): void {
  const { tabs } = RegionGeneratorList;
  if (!tabs) return;
  RegionGeneratorList.instance?.setPartial(undefined);
  tabs.selectTab(0);
  openRegionGenerator(tabs, index);
}

const Area = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
  background: ${({ theme }) => theme.backgroundColor(3)};
`;
