/** The grid of values. Only the cells in sight exist, and only their values are asked for. */
import { EmptyPrompt, PromptSpan } from 'libs/components/empty-prompt';
import { localise } from 'libs/localisation/localise';
import type { CellState } from 'libs/range-calc/range-calc-interfaces';
import styled from 'libs/varn-styled-components';
import { compareStructural, computed } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useLayoutEffect, useMemo, useRef } from 'react';
import { getSelectionCoords } from '../table/selection-coords';
import { kMaxNumCalculations } from '../table/table-layout';
import type { TableModel } from '../table/table-model';
import { edgesOf, spanInSight } from './grid-window';
import { TableCellWrapper } from './table-cell';
import { useUnhurriedReading } from './use-unhurried-reading';

/** More of them turning at once hold up the window. */
const kMaxSpinners = 20;
const kMoreRows = 10;
const kMoreColumns = 4;

interface TableValuesProps {
  table: TableModel;
  /** In pixels. */
  width: number;
  height: number;
}

export const TableValues = observer(function TableValues({ table, width, height }: TableValuesProps) {
  const { cells, rowHeights, columnWidths } = table.drawn;
  const { data } = table.dataAccess;
  const scroller = useRef<HTMLDivElement>(null);
  const [readValues, redraw] = useUnhurriedReading();
  const { tops, lefts, inSight } = useMemo(() => {
    const tops = edgesOf(rowHeights);
    const lefts = edgesOf(columnWidths);
    const find = () => ({
      rows: spanInSight(tops, table.scrollTop, height, kMoreRows),
      columns: spanInSight(lefts, table.scrollLeft, width, kMoreColumns),
    });
    return { tops, lefts, inSight: computed(find, { equals: compareStructural }) };
  }, [table, rowHeights, columnWidths, width, height]);
  const { rows, columns } = inSight.get();
  const isReady = data.initCalled && cells.length > 0;

  const scrollToColumn = (column = columnWidths.length - 1) => {
    const element = scroller.current;
    if (element) element.scrollLeft = (lefts[column + 1] ?? 0) - element.clientWidth;
  };
  const report = () => {
    const { first: startRow, last: stopRow } = inSight.get().rows;
    const { position } = data;
    data.setCurrentPosition({ startRow, stopRow }, scrollToColumn);
    return position?.startRow !== startRow || position.stopRow !== stopRow;
  };
  // Values are there for rows that were reported. Scrolling reports them first.
  useLayoutEffect(() => {
    if (isReady && report()) redraw();
  });
  const follow = ({ scrollTop, scrollLeft }: { scrollTop: number; scrollLeft: number }) => {
    table.onScrollY(scrollTop);
    table.onScrollX(scrollLeft);
    if (isReady) report();
  };
  // The table was scrolled when it was last shown.
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!isReady || !element) return;
    element.scrollTo({ top: table.scrollTop, left: table.scrollLeft, behavior: 'instant' });
    follow(element);
  }, [isReady, data.tooLarge]);

  if (data.tooLarge) return <TableTooLargePlaceholder />;
  const values = readValues(() => data.getVisibleValues(cells));
  const isBusy = countCalculating(values) > kMaxSpinners;
  return (
    <Scroller
      ref={scroller}
      role="grid"
      aria-label={localise('table-values.name', 'Values')}
      aria-rowcount={rowHeights.length}
      aria-colcount={columnWidths.length}
      data-busy={isBusy || undefined}
      style={{ width, height }}
      onScroll={event => follow(event.currentTarget)}
    >
      <Whole style={{ width: lefts.at(-1), height: tops.at(-1) }}>
        <SelectionOverlay table={table} />
        {indexesOf(rows).map(row => (
          <Row key={row} role="row" aria-rowindex={row + 1}>
            {indexesOf(columns).map(column => (
              <TableCellWrapper
                key={column}
                rowIndex={row}
                columnIndex={column}
                cell={cells[row]?.[column]}
                value={values.get(row)?.get(column)}
                top={tops[row] ?? 0}
                left={lefts[column] ?? 0}
                width={columnWidths[column] ?? 0}
                height={rowHeights[row] ?? 0}
              />
            ))}
          </Row>
        ))}
      </Whole>
    </Scroller>
  );
});

function countCalculating(values: ReadonlyMap<number, ReadonlyMap<number, CellState>>): number {
  let count = 0;
  for (const ofRow of values.values()) for (const { isCalculating } of ofRow.values()) if (isCalculating) count++;
  return count;
}

const indexesOf = ({ first, last }: { first: number; last: number }): number[] =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => first + index);

/** Around the values of the region that the selected cell belongs to. */
const SelectionOverlay = observer(function SelectionOverlay({ table }: { table: TableModel }) {
  const { dataAccess, structure, drawn } = table;
  const { cells, rowHeights, columnWidths } = drawn;
  const place = getSelectionCoords(dataAccess, structure, cells, rowHeights, columnWidths);
  return place ? <RegionRow style={{ ...place }} /> : null;
});

export function TableTooLargePlaceholder() {
  return (
    <EmptyPrompt>
      <PromptSpan>
        {localise(
          'table-too-large-placeholder',
          'The table is too large to calculate. The maximum number of cells is ${0}. To use the table, reduce the number of regions or columns.',
          kMaxNumCalculations.toLocaleString(),
        )}
      </PromptSpan>
    </EmptyPrompt>
  );
}

/** On a ground of its own, so that the browser can move what is drawn instead of drawing it again at each step. */
const Scroller = styled.div`
  position: absolute;
  overflow: auto;
  background: ${({ theme }) => theme.background};
  font-size: 12px;
  font-variant-numeric: tabular-nums;
  user-select: none;

  &[data-busy] [role='gridcell'] * {
    animation: none;
  }
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

const Whole = styled.div`
  position: relative;
  overflow: hidden;
`;

const Row = styled.div`
  display: contents;
`;

const RegionRow = styled.div`
  position: absolute;
  background: ${({ theme }) => theme.backgroundColor(4)};
`;
