import { Spinner } from 'libs/components/spinner-new';
import { kTableViewTitle } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { withSidebarProperties } from 'libs/varn-layout/components/hoc/with-sidebar-properties';
import { getProject } from 'libs/varn-project/project-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import styled from 'libs/varn-styled-components';
import { ViewHeader } from 'libs/varn-views/components/view-header';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import type { TableModel } from '../table/table-model';
import type { TableProjectModel } from '../table-project-model';
import { kTableViewId, kTableViewProperties } from '../table-view-interfaces';
import { EmptyTablePlaceholder, Table } from './table';

interface TableViewProps {
  model: Pick<TableProjectModel, 'table' | 'uaSetViewVisible'>;
}

export const TableView = observer(function TableView({ model }: TableViewProps) {
  const { table } = model;
  useEffect(() => startAfterDrawing(table), [table]);
  const becomeActive = () => getUIStore()?.setLastActiveView?.(kTableViewId);
  return (
    <Column aria-label={kTableViewTitle} onPointerDownCapture={becomeActive} onFocusCapture={becomeActive}>
      <ViewHeader
        viewTitle={kTableViewTitle}
        viewIconId="vki-tableview"
        propertiesViewKey={kTableViewProperties}
        headerContent={<LoadingSpinner table={table} />}
        onCloseClick={() => model.uaSetViewVisible(false)}
      />
      <Body table={table} propertiesViewId={kTableViewProperties} />
    </Column>
  );
});

/** The view and its spinner are there before the work begins that holds up the window. */
function startAfterDrawing(table: TableModel): () => void {
  let frame = requestAnimationFrame(() => {
    frame = requestAnimationFrame(() => table.init(getProject()?.views.getLayoutById(kTableViewId)));
  });
  return () => cancelAnimationFrame(frame);
}

const LoadingSpinner = observer(function LoadingSpinner({ table }: { table: TableModel }) {
  if (!table.dataAccess.data.loadingForDisplay) return null;
  return <Spinner mode="color" title={localise('table-view.spinner.title', 'Loading table')} />;
});

const Body = withSidebarProperties()(
  observer(function Body({ table }: { table: TableModel }) {
    const { enabledRegionTypeInfos, regionTypeInfos } = table.dataAccess;
    return (
      <>
        {enabledRegionTypeInfos.length > 0 ? (
          <Table table={table} />
        ) : (
          <EmptyTablePlaceholder isHidden={regionTypeInfos.length > 0} />
        )}
        {!table.initialized && <Loading />}
      </>
    );
  }),
);

/** Until the first rows have their calculations. */
const Loading = () => (
  <LoadingPlace aria-busy>
    <Spinner mode="color" />
  </LoadingPlace>
);

const Column = styled.section`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-width: 0;
  min-height: 0;
`;

const LoadingPlace = styled.div`
  position: absolute;
  inset: 0;
  display: flex;
  align-items: center;
  justify-content: center;
  background: ${({ theme }) => theme.background};
`;
