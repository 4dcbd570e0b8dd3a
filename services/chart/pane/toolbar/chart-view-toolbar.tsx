import { ControlRowBetweenItemSpacer } from 'libs/components/control-row';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ChartViewImpl } from '../../chart-view-impl';
import { getComponentsForLocation } from './components-for-location';
import { ControlRowCollapsibleContent } from './control-row-collapsible-content';
import { ProjectStorageWarningButton } from './project-storage-warning-button';

/** In pixels, for the tools that may be folded. */
const kMinimumWidth = 160;

/** The tools that the services have for the chart: left, folded where there is no room, and right. */
export const ChartViewToolbar = observer(function ChartViewToolbar({ chartView }: { chartView: ChartViewImpl }) {
  const foldable = getComponentsForLocation(chartView, 'toolbar-middle');
  return (
    <Window $canFold={foldable.length > 0}>
      <Tools $canFold={foldable.length > 0}>
        {getComponentsForLocation(chartView, 'toolbar-middle-non-collapsible')}
        <ProjectStorageWarningButton />
        {foldable.length > 0 ? (
          <ControlRowCollapsibleContent
            identifier="chart"
            minimumWidth={kMinimumWidth}
            collapsedButtonHoverText={localise('chart-view.toolbar.more', 'More tools')}
          >
            {foldable}
          </ControlRowCollapsibleContent>
        ) : (
          <Space />
        )}
        {getComponentsForLocation(chartView, 'toolbar-right')}
      </Tools>
    </Window>
  );
});

/**
 * All the room that the header has beside its title, which gives way first. Tools that still have no room can be scrolled to;
 * those at the right, with which one records, are seen.
 */
const Window = styled.div<{ $canFold: boolean }>`
  display: flex;
  flex: ${({ $canFold }) => ($canFold ? '1000 1 0' : '1000 1 auto')};
  flex-direction: row-reverse;
  align-self: stretch;
  min-width: 0;
  overflow: auto hidden;
  scrollbar-width: none;
`;

const Tools = styled.div<{ $canFold: boolean }>`
  display: flex;
  flex: 1 ${({ $canFold }) => ($canFold ? '1' : '0')} auto;
  align-items: center;
  min-width: 0;

  /* On a screen of 1024 pixels, where the title still has room then. */
  @container (max-width: 640px) {
    & button {
      padding: 0 6px;
    }
  }
  /* With four views side by side in a window of 1920 pixels. The name of the recording takes what this leaves. */
  @container (max-width: 440px) {
    & button {
      padding: 0 5px;
    }
    & > ${ControlRowBetweenItemSpacer} {
      margin: 0 1px;
    }
  }
`;

const Space = styled.span`
  flex: 1;
`;
