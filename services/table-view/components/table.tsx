/** The table: values in a grid that scrolls, and headers above and left of it that go along. */
import { ContextMenu } from 'libs/components/context-menu/context-menu';
import { EmptyPrompt, PromptSpan } from 'libs/components/empty-prompt';
import { StandardButton } from 'libs/components/standard-buttons';
import { useResizeObserver } from 'libs/components/use-resize-observer';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { FocusEvent, MouseEvent, ReactNode } from 'react';
import { kTableColumnPad } from '../table/table-layout';
import type { TableModel } from '../table/table-model';
import { kColumnHeadersHeight, TableCalculatedColumnHeader, TableRegionTypeColumnHeader } from './column-headers';
import { SubjectsColumn } from './subjects-column';
import { TableValues } from './table-values';

const kIncludeAllCellsText = localise('table.include-all-cells', 'Include all');

export const Table = observer(function Table({ table }: { table: TableModel }) {
  const [{ width = 0, height = 0 }, setBox] = useResizeObserver();
  const { dataAccess, params } = table;
  if (dataAccess.regionTypeInfos.length === 0) return <EmptyTablePlaceholder />;
  return (
    <Grid style={{ gridTemplateColumns: `${params.subjectsColumnWidth}px minmax(0, 1fr)` }}>
      <Corner>{dataAccess.hasExcludedCells && <ExcludedCells table={table} />}</Corner>
      <Headers onMouseDown={keep} onFocus={reveal}>
        <ColumnHeaders table={table} />
      </Headers>
      <Subjects onMouseDown={keep} onFocus={reveal}>
        <Moved table={table} along="y">
          <SubjectsColumn table={table} />
        </Moved>
      </Subjects>
      <Box ref={setBox}>
        <TableValues table={table} width={width} height={height} />
      </Box>
    </Grid>
  );
});

/** A press elsewhere in the view shows the properties of the table. */
const keep = (event: MouseEvent) => event.stopPropagation();

/**
 * Brings the header that has got the focus into view, with its values: the grid scrolls, and the headers go along. By
 * themselves they cannot scroll, or names would stand beside the values of others.
 */
function reveal({ currentTarget, target }: FocusEvent<HTMLElement>): void {
  if (!currentTarget.contains(target)) return; // in a popover of a header
  const view = currentTarget.getBoundingClientRect();
  let header = target.getBoundingClientRect();
  // The name of a subject above the view stands beside its last row.
  if (header.bottom <= view.top) header = (target.closest('[data-subject]') ?? target).getBoundingClientRect();
  const grid = currentTarget.parentElement?.querySelector('[role="grid"]');
  grid?.scrollBy({
    top: distanceInto(header.top, header.bottom, view.top, view.bottom),
    left: distanceInto(header.left, header.right, view.left, view.right),
    behavior: 'instant',
  });
}

/** How far to scroll. Of what is longer than the view, the start is seen. */
function distanceInto(start: number, end: number, viewStart: number, viewEnd: number): number {
  return start < viewStart ? start - viewStart : Math.max(0, Math.min(end - viewEnd, start - viewStart));
}

export const EmptyTablePlaceholder = ({ isHidden = false }: { isHidden?: boolean }) => (
  <EmptyPrompt>
    <PromptSpan>
      {isHidden
        ? localise('table.all-hidden', 'No region type is included. Choose some in the table properties.')
        : localise(
            'table.empty',
            'Values appear here for every region in the chart. Select a part of the chart, then right-click it to create a region.',
          )}
    </PromptSpan>
  </EmptyPrompt>
);

const ExcludedCells = ({ table }: { table: TableModel }) => (
  <>
    <Note>{localise('table.excluded-cells.summary', 'Some data has been excluded from the table.')}</Note>
    <StandardButton
      size="small"
      text={kIncludeAllCellsText}
      title={kIncludeAllCellsText}
      onClick={() => table.dataAccess.uaIncludeAllCells()}
    />
  </>
);

const ColumnHeaders = observer(function ColumnHeaders({ table }: { table: TableModel }) {
  const { regionTypeInfos, regionOptions, regionTypeOptions, calculatedColumns, uiState } = table.dataAccess;
  let end = 0;
  return (
    <Strip
      // What the pointer was over is settled as the menu opens.
      items={() => regionTypeOptions.contextMenuItems}
      onContextMenu={() => uiState.setContextMenuOpen(true)}
      onClose={() => uiState.setContextMenuOpen(false)}
    >
      <Moved table={table} along="x">
        {regionTypeInfos
          .filter(({ regionType }) => regionOptions.hasEnabled(regionType))
          .map(info => {
            const left = end;
            end += table.structure.getRegionTypeColumnWidthPixels(info.regionType) + kTableColumnPad;
            return <TableRegionTypeColumnHeader key={info.regionType} table={table} info={info} left={left} />;
          })}
        {calculatedColumns.map(column => (
          <TableCalculatedColumnHeader key={column.id} table={table} column={column} />
        ))}
      </Moved>
    </Strip>
  );
});

/** Goes along with the grid. Its content is not drawn again for that. */
const Moved = observer(function Moved({
  table,
  along,
  children,
}: {
  table: TableModel;
  along: 'x' | 'y';
  children: ReactNode;
}) {
  const x = along === 'x' ? Math.ceil(-table.scrollLeft) : 0;
  const y = along === 'y' ? Math.ceil(-table.scrollTop) : 0;
  return <Content style={{ transform: `translate(${x}px, ${y}px)` }}>{children}</Content>;
});

const Grid = styled.div`
  position: relative;
  display: grid;
  flex: 1;
  grid-template-rows: ${kColumnHeadersHeight}px minmax(0, 1fr);
  min-width: 0;
  min-height: 0;
  overflow: clip;
  background: ${({ theme }) => theme.background};
`;

const Corner = styled.div`
  display: flex;
  flex-direction: column;
  align-items: flex-start;
  justify-content: space-between;
  min-width: 0;
  padding: 6px 8px;
  overflow: hidden;
  border-right: 1px solid ${({ theme }) => theme.dialogSeparatorColor};
  border-bottom: 1px solid ${({ theme }) => theme.dialogSeparatorColor};
  background: ${({ theme }) => theme.backgroundColor(3)};
`;

const Note = styled.p`
  margin: 0;
  color: ${({ theme }) => theme.textColor(2)};
  font-size: 11px;
  line-height: 1.25;
`;

/** Bands that begin in it reach down over the values. */
const Headers = styled.div`
  z-index: 1;
  min-width: 0;
  overflow-x: clip;
  border-bottom: 1px solid ${({ theme }) => theme.dialogSeparatorColor};
  background: ${({ theme }) => theme.backgroundColor(3)};
`;

const Strip = styled(ContextMenu)`
  height: 100%;
`;

const Content = styled.div`
  display: flex;
  will-change: transform;
`;

const Subjects = styled.div`
  min-height: 0;
  overflow: clip;
  border-right: 1px solid ${({ theme }) => theme.dialogSeparatorColor};
  background: ${({ theme }) => theme.backgroundColor(2)};
`;

const Box = styled.div`
  position: relative;
  display: flex;
  min-width: 0;
  min-height: 0;
`;
