/** One place of the grid. */
import { Icon } from 'libs/components/icon';
import { Spinner } from 'libs/components/spinner-new';
import { localise } from 'libs/localisation/localise';
import type { CellState } from 'libs/range-calc/range-calc-interfaces';
import { fitNumber } from 'libs/utility/fit-number';
import { withMinusSign } from 'libs/utility/format';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type CSSProperties, type MouseEvent, memo, type ReactNode, useRef } from 'react';
import type { SummaryCell, TableCell as TableCellModel, ValueCell } from '../table/table-cells';
import { kTableRowHeightPixels } from '../table/table-layout';
import { useAutoscrollOnDrag, useSelectionDrag } from './selection-drag';

/** Without the padding at both sides, in digits of the font of summaries, which are the widest. */
const kDigitsInCell = 12.5;
const kDigitsBesidePointer = 11;

const kMultipleUnits = 'Multiple Units';
const kMultipleUnitsMessage = localise(
  'table-cell.multiple-units',
  'This region contains multiple blocks with different units.',
);
export const kRegionMultiblockMessage = localise(
  'table-cell.multiple-blocks',
  'This region spans several blocks: there is no single value for it.',
);
const kNoRegionMessage = localise('table-cell.no-region', 'Subject does not include region');

interface TableCellWrapperProps {
  rowIndex: number;
  columnIndex: number;
  /** Of its place in the grid, in pixels. */
  top: number;
  left: number;
  width: number;
  height: number;
  /** Absent where a row is shorter than the table is wide. */
  cell: TableCellModel | undefined;
  value: CellState | undefined;
}

function looksTheSame(before: TableCellWrapperProps, after: TableCellWrapperProps): boolean {
  const { value: a, ...place } = before;
  const { value: b } = after;
  return (
    Object.entries(place).every(([key, value]) => after[key as keyof TableCellWrapperProps] === value) &&
    a?.displayValue === b?.displayValue &&
    a?.isCalculating === b?.isCalculating &&
    a?.valueIsContinuous === b?.valueIsContinuous &&
    a?.isError === b?.isError
  );
}

/** Values are asked for all together, and few are others than before. */
export const TableCellWrapper = memo(function TableCellWrapper(props: TableCellWrapperProps) {
  const { rowIndex, columnIndex, cell, value, ...position } = props;
  const place = { 'aria-rowindex': rowIndex + 1, 'aria-colindex': columnIndex + 1 };
  const style = Object.assign({}, position, ...(cell?.style ?? []).map(({ style }) => style));
  if (!cell || cell.type === 'empty' || !value) return <EmptyTableCell style={style} {...place} />;
  return <TableCell value={value} cell={cell} style={style} {...place} />;
}, looksTheSame);

interface Place {
  style: CSSProperties;
  /** Counted from 1. */
  'aria-rowindex': number;
  'aria-colindex': number;
}

export const EmptyTableCell = (place: Place) => (
  <Frame role="gridcell" aria-label="Table Cell" title={kNoRegionMessage} {...place} />
);

interface TableCellProps extends Place {
  value: CellState;
  cell: ValueCell | SummaryCell;
}

export const TableCell = observer(function TableCell({ value, cell, ...place }: TableCellProps) {
  const frame = useRef<HTMLDivElement>(null);
  const autoscroll = useAutoscrollOnDrag(frame);
  const startDrag = useSelectionDrag(
    () => {
      cell.onStartDrag();
      autoscroll.onDragStart();
    },
    () => {
      cell.onEndDrag();
      autoscroll.onDragEnd();
    },
  );
  const press = (event: MouseEvent) => {
    cell.onSelect();
    startDrag(event);
    // The table around it would show its own properties.
    event.stopPropagation();
  };
  const { content, title, isWarning } = describeValue(value);
  const isSummary = cell.type === 'summary';
  const note = isSummary && !value.isError && !value.isCalculating ? cell.getNote() : undefined;
  return (
    <Frame
      ref={frame}
      role="gridcell"
      aria-label={isSummary ? 'Group Cell' : 'Table Cell'}
      aria-selected={cell.getIsSelected()}
      aria-busy={value.isCalculating || undefined}
      title={[withMinusSign(title), note].filter(Boolean).join('\n')}
      data-summary={isSummary || undefined}
      data-warning={isWarning || undefined}
      data-error={value.isError || undefined}
      onMouseDown={press}
      onMouseMove={() => cell.onMouseMove()}
      {...place}
    >
      <Value>
        {cell.showPointer() && <Icon iconId="vki-navigate-forward" size={12} />}
        {typeof content === 'string' ? (
          <Clipped>
            {withMinusSign(fitNumber(content, cell.showPointer() ? kDigitsBesidePointer : kDigitsInCell))}
          </Clipped>
        ) : (
          content
        )}
      </Value>
    </Frame>
  );
});

/** What is still being worked out says so, whatever it was before. */
function describeValue({ displayValue, isCalculating, valueIsContinuous, isError }: CellState) {
  let content: ReactNode = isError ? '-' : displayValue;
  let title = displayValue;
  let isWarning = false;
  if (displayValue === kMultipleUnits) {
    isWarning = true;
    title = kMultipleUnitsMessage;
  } else if (!valueIsContinuous) {
    isWarning = true;
    title = kRegionMultiblockMessage;
    content = <Icon iconId="vki-warning" size={12} />;
  }
  if (isCalculating) {
    title = localise('table-cell.calculating', 'Calculating...');
    content = <Spinner mode="color" sizeInPixels={kTableRowHeightPixels / 2} />;
  }
  return { content, title, isWarning };
}

const Frame = styled.div`
  position: absolute;
  box-sizing: border-box;
  color: ${({ theme }) => theme.textColor(3)};
  cursor: default;

  &[data-summary] {
    background: ${({ theme }) => theme.backgroundColor(2)};
    color: ${({ theme }) => theme.textColor(4)};
    font-family: UIFontmedium, sans-serif;
  }
  &[data-error] {
    color: ${({ theme }) => theme.textColor(1)};
  }
  &[data-warning] {
    color: ${({ theme }) => theme.warning};
  }
`;

/** Texts, and units beside a number. */
const Clipped = styled.span`
  min-width: 0;
  overflow: hidden;
  text-overflow: ellipsis;
`;

/** Leaves out the room between columns. */
const Value = styled.div`
  display: flex;
  align-items: center;
  justify-content: flex-end;
  box-sizing: border-box;
  height: 100%;
  padding: 0 6px;
  overflow: hidden;
  white-space: nowrap;

  [aria-selected='true'] > & {
    outline: 1px solid ${({ theme }) => theme.outline};
    outline-offset: -1px;
    background: ${({ theme }) => theme.selectionFill};
    color: ${({ theme }) => theme.textColor(4)};
  }
`;
