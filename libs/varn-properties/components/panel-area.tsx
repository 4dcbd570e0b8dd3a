import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { PanelAreaModel } from '../models/panel-area-model';
import { TabbedPanel } from './tabbed-panel';

interface PanelAreaProps {
  model: PanelAreaModel;
  /** At the place that the model's layout gives; otherwise it fills its parent. */
  sizedExplicitly?: boolean;
  extraContent?: ReactNode;
  className?: string;
}

/** Empty while the area has no tabs. */
export const PanelArea = observer(function PanelArea({
  model,
  sizedExplicitly = true,
  extraContent,
  className,
}: PanelAreaProps) {
  const { x, y, w, h } = model.layout?.bounds ?? { x: 0, y: 0, w: 0, h: 0 };
  const { selectedTabComponent, selectedTabIndex, tabTitles, selectedTabModel, hierarchical } = model;
  return (
    <Column
      className={className}
      style={sizedExplicitly ? { position: 'absolute', left: x, top: y, width: w, height: h } : undefined}
    >
      {selectedTabComponent && (
        <TabbedPanel
          selectedTabIndex={selectedTabIndex}
          tabs={tabTitles}
          selectedId={model.selectedTab?.tabId}
          selectTab={index => model.selectTab(index)}
          component={selectedTabComponent}
          model={selectedTabModel}
          hierarchical={hierarchical}
          extraContent={extraContent}
        />
      )}
    </Column>
  );
});

const Column = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  box-sizing: border-box;
  min-width: 0;
  min-height: 0;
`;
