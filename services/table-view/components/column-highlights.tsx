/** Bands over the columns of what the pointer is over and of what is selected, from their header to the last row. */
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { RegionTypeInfo } from '../table/table-channel';
import type { TableChannelDescriptor } from '../table/table-descriptors';
import { getChannelWidth, kTableCellWidthPix, kTableChannelPad, kTableColumnPad } from '../table/table-layout';
import type { TableModel } from '../table/table-model';

interface HighlightProps {
  table: TableModel;
  info: RegionTypeInfo;
}

export const ColumnBand = observer(function ColumnBand({
  table,
  left = 0,
  width,
  isSelected,
}: {
  table: TableModel;
  left?: number;
  width: number;
  isSelected: boolean;
}) {
  // The columns move up as the table is scrolled.
  const height = Math.max(0, table.structure.columnHeightPixels - Math.floor(table.scrollTop));
  return <Band style={{ left, width, height }} data-selected={isSelected || undefined} />;
});

export const RegionTypeHighlight = observer(function RegionTypeHighlight({ table, info }: HighlightProps) {
  const { hoveredRegionType, selection } = table.dataAccess.uiState;
  const isSelected = selection.activeRegion?.regionType === info.regionType;
  if (!isSelected && hoveredRegionType !== info) return null;
  const width = table.structure.getRegionTypeColumnWidthPixels(info.regionType);
  return <ColumnBand table={table} width={width} isSelected={isSelected} />;
});

/** Of a signal, or of one of its calculations. */
export const HoveredChannelHighlight = observer(function HoveredChannelHighlight({ table, info }: HighlightProps) {
  const { hoveredCalculation, hoveredChannel } = table.dataAccess.uiState;
  const channel = findChannel(info, hoveredCalculation?.channel ?? hoveredChannel);
  if (!channel) return null;
  const left = table.structure.getColumnLeft(info, channel);
  if (!hoveredCalculation) {
    const width = table.structure.getColumnWidth(channel) - kTableColumnPad;
    return <ColumnBand table={table} left={left} width={width} isSelected={false} />;
  }
  const leftOfCalculation = left + hoveredCalculation.calculationIndex * (kTableCellWidthPix + kTableChannelPad);
  return <ColumnBand table={table} left={leftOfCalculation} width={getChannelWidth(1)} isSelected={false} />;
});

export const SelectedChannelHighlight = observer(function SelectedChannelHighlight({ table, info }: HighlightProps) {
  const channel = findChannel(info, table.dataAccess.uiState.selection.activeChannel);
  if (!channel) return null;
  const left = table.structure.getColumnLeft(info, channel);
  const width = table.structure.getColumnWidth(channel) - kTableColumnPad;
  return <ColumnBand table={table} left={left} width={width} isSelected />;
});

/** As it is shown. */
const findChannel = (
  { regionType, visibleChannelsList }: RegionTypeInfo,
  wanted: TableChannelDescriptor | undefined,
) =>
  wanted?.regionType === regionType
    ? visibleChannelsList.find(({ title, unit }) => title === wanted.title && unit === wanted.unit)
    : undefined;

const Band = styled.div`
  position: absolute;
  top: 0;
  z-index: 1;
  box-sizing: border-box;
  background: ${({ theme }) => theme.foreground};
  opacity: 0.06;
  pointer-events: none;

  &[data-selected] {
    border: 1px solid ${({ theme }) => theme.outline};
    background: ${({ theme }) => theme.selectionFill};
    opacity: 1;
  }
`;
