import { EmptyPrompt } from 'libs/components/empty-prompt';
import { kChartViewTitle } from 'libs/localisation/common-text-constants';
import { getProject } from 'libs/varn-project/project-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import styled from 'libs/varn-styled-components';
import { ViewHeader } from 'libs/varn-views/components/view-header';
import { observer } from 'mobx-react-lite';
import { lazy, Suspense, useEffect } from 'react';
import type { ChartViewImpl } from './chart-view-impl';
import { kChartViewId } from './models/chart-view-interfaces';
import { ChartViewToolbar } from './pane/toolbar/chart-view-toolbar';

const ChartBody = lazy(async () => ({ default: (await import('./pane/chart-body')).ChartBody }));

interface ChartHost {
  readonly chartView: ChartViewImpl | undefined;
  uaSetViewVisible(visible: boolean): unknown;
}

interface ChartViewProps {
  chartView: ChartViewImpl;
  onCloseClick(): void;
}

const becomeActive = () => getUIStore()?.setLastActiveView?.(kChartViewId);

/** From its first showing on, and again when the view that the user went on to is closed. */
function useKeysOfNobody(): void {
  const views = getProject()?.views;
  const shown = views?.items.map(({ key }) => key).join();
  useEffect(() => {
    const lastActive = getUIStore()?.lastActiveView;
    if (lastActive === undefined || !views?.get(lastActive)) becomeActive();
  }, [views, shown]);
}

/** A recording as traces: the whole of it in a strip, and below a part of it in lanes. */
export const ChartView = observer(function ChartView({ chartView, onCloseClick }: ChartViewProps) {
  const { recording, propertiesId } = chartView;
  useKeysOfNobody();
  return (
    <Column aria-label={kChartViewTitle} onPointerDownCapture={becomeActive} onFocusCapture={becomeActive}>
      <ViewHeader
        viewTitle={kChartViewTitle}
        viewSubtitle={recording?.name}
        viewIconId="vki-datawave-1"
        propertiesViewKey={propertiesId}
        headerContent={<ChartViewToolbar chartView={chartView} />}
        onCloseClick={onCloseClick}
      />
      <Suspense fallback={<EmptyPrompt />}>
        <ChartBody chartView={chartView} />
      </Suspense>
    </Column>
  );
});

/** Shows whatever chart view the model has. */
const Chart = observer(function Chart({ model }: { model: ChartHost }) {
  const { chartView } = model;
  if (!chartView) return null;
  return <ChartView key={chartView.key} chartView={chartView} onCloseClick={() => model.uaSetViewVisible(false)} />;
});

export const createChartViewComponent = (model: ChartHost) => () => <Chart model={model} />;

const Column = styled.section`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
`;
