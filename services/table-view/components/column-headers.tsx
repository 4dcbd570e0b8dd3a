/** What stands above the columns: region types with their signals and calculations, and the columns that the user defined. */
import { getAllChannelColorSelectorColors } from 'libs/color/colors';
import { rgbToCss } from 'libs/color/utility';
import { ClippedName } from 'libs/components/clipped-name';
import { Icon } from 'libs/components/icon';
import { SignalBadge } from 'libs/components/signal-badge';
import { localise } from 'libs/localisation/localise';
import { shownUnits } from 'libs/range-calc/units-text';
import { HelpContent, hoverHelp } from 'libs/varn-help/index';
import styled from 'libs/varn-styled-components';
import { computed } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type MouseEvent, type PointerEvent, useMemo } from 'react';
import type { TableCalculatedColumn } from '../table/calculated-column';
import type { RangeCalcDescriptor } from '../table/range-calc-descriptor';
import type { RegionTypeInfo, TableChannel } from '../table/table-channel';
import { CalculationDescriptor } from '../table/table-descriptors';
import { kChannelsListHeight, kTableCellWidthPix, kTableChannelPad, kTableColumnPad } from '../table/table-layout';
import type { TableModel } from '../table/table-model';
import {
  ColumnBand,
  HoveredChannelHighlight,
  RegionTypeHighlight,
  SelectedChannelHighlight,
} from './column-highlights';
import { useUnhurriedReading } from './use-unhurried-reading';

const kRegionTitleHeight = 26;
const kTitlePadding = 6;
/**
 * The title row and the list below it fill this height exactly; Block is given the sum, so a
 * change to either part reaches it from here.
 */
export const kColumnHeadersHeight = kRegionTitleHeight + kChannelsListHeight;

/**
 * Made once, when the module loads, and shared by channel titles and calculation headings through
 * withHelp.
 */
export const kColumnHeaderHelp = (
  <HelpContent
    title={localise('table-column-header.help.title', 'Column header')}
    content={[
      {
        icon: 'click',
        content: localise('table-column-header.help.click', 'Click to choose what is calculated, and how it is shown.'),
      },
      {
        icon: 'rightclick',
        content: localise('table-column-header.help.right-click', 'Right-click to hide or remove columns.'),
      },
    ]}
  />
);

/** Whatever is around does not hear of the click. */
const alone = (work: () => void) => (event: MouseEvent) => {
  // Without this, a click that selects a column would go on to the handlers of the elements around
  // the header.
  event.stopPropagation();
  work();
};

/**
 * What the region header hands on unchanged to its highlights and to the placeholder for hidden
 * signals.
 */
interface RegionTypeProps {
  table: TableModel;
  info: RegionTypeInfo;
}

/**
 * How far a title has moved on in its columns, in pixels: it stays in sight as long as some of them are. Whoever asks is
 * drawn again only when that changes.
 */
function useTitleOffset(table: TableModel, left: number, width: number): number {
  // With left 200, width 300 and a cell of, say, 60 pixels, a scroll position of 100 gives 0, 250
  // gives 50, and 500 stops at 240, so that one cell's width remains for the title. If the columns
  // are narrower than a cell, the result is 0. The numbers are captured as they are, so other ones
  // need a new computed value.
  const offset = useMemo(
    () => computed(() => Math.max(0, Math.min(table.scrollLeft - left, width - kTableCellWidthPix))),
    [table, left, width],
  );
  // Read while drawing, so the component that calls this has to be an observer, or the title would
  // stand still while the table scrolls.
  return offset.get();
}

/**
 * The title selects the whole region type, and the channels below select themselves. The position
 * in the table is taken out of the props, since the highlights need only the table and the region
 * type.
 */
export const TableRegionTypeColumnHeader = observer(function TableRegionTypeColumnHeader({
  left,
  ...props
}: RegionTypeProps & { left: number }) {
  const { table, info } = props;
  const { uiState } = table.dataAccess;
  // Without a colour the title keeps the border colour of the theme. An empty channel list shows
  // the placeholder instead, which swallows clicks.
  const { regionType, visibleChannelsList, color } = info;
  const width = table.structure.getRegionTypeColumnWidthPixels(regionType);
  const titleOffset = useTitleOffset(table, left, width);
  return (
    <Block role="group" aria-label={regionType} style={{ width }}>
      <RegionTitle
        type="button"
        title={regionType}
        style={{ borderColor: color && rgbToCss(color), paddingLeft: kTitlePadding + titleOffset }}
        onClick={alone(() => uiState.selection.setRegionType(info))}
        onPointerEnter={() => uiState.setHoveredRegionType(info)}
        onPointerLeave={() => uiState.setHoveredRegionType(undefined)}
      >
        {regionType}
      </RegionTitle>
      <ChannelsList>
        <RegionTypeHighlight {...props} />
        <HoveredChannelHighlight {...props} />
        <SelectedChannelHighlight {...props} />
        {visibleChannelsList.length === 0 && <EmptyRegionChannelContainer {...props} onClick={alone(() => {})} />}
        {visibleChannelsList.map(channel => (
          <TableChannelHeader
            key={channel.key}
            table={table}
            channel={channel}
            left={left + table.structure.getColumnLeft(info, channel)}
            others={visibleChannelsList.filter(other => other !== channel).map(({ title }) => title)}
          />
        ))}
      </ChannelsList>
    </Block>
  );
});

/** Stands for signals that are all hidden. */
export function EmptyRegionChannelContainer({
  table,
  info,
  onClick,
}: RegionTypeProps & { onClick: (event: MouseEvent) => void }) {
  // Hovering here marks the region type, as hovering over its title does. What a click does is
  // left to the caller.
  const { uiState } = table.dataAccess;
  return (
    <NoChannels
      onClick={onClick}
      onMouseMove={() => uiState.setHoveredRegionType(info)}
      onMouseLeave={() => uiState.setHoveredRegionType(undefined)}
    >
      <span title={localise('table-region-header.none.title', 'No Visible Channels')}>
        {localise('table-region-header.none.first', 'No Visible')}
      </span>
      <span>{localise('table-region-header.none.second', 'Channels')}</span>
    </NoChannels>
  );
}

/**
 * The click handler is on the whole channel: the title button has none, so its clicks, from the
 * keyboard too, rise to it and stop there. Hovering is split: the title reports the channel and a
 * heading reports its calculation, while leaving the channel as a whole clears it.
 */
export const TableChannelHeader = observer(function TableChannelHeader({
  table,
  channel,
  left,
  others,
}: {
  table: TableModel;
  channel: TableChannel;
  /** Of its columns, in the table. */
  left: number;
  /** The titles beside it. */
  others: readonly string[];
}) {
  const { structure, dataAccess } = table;
  const { uiState } = dataAccess;
  const { title, colorIndices, calculations, regionType } = channel;
  const [readUnits] = useUnhurriedReading();
  // Matched with the calculations by position, so both must keep the same order. A calculation
  // without an entry here shows no unit.
  const units = readUnits(() => structure.getColumnUnits(regionType, channel));
  // Indices beyond the end start over: with eight colours, index 9 takes the colour at 1. If there
  // were no colours, the lookup would give undefined and no badge would be drawn.
  const colors = getAllChannelColorSelectorColors();
  // The structure's width takes in the gap to the next column, which Channel adds again as a
  // margin.
  const width = structure.getColumnWidth(channel) - kTableColumnPad;
  const titleOffset = useTitleOffset(table, left, width);
  return (
    <Channel
      style={{ width }}
      onClick={alone(() => uiState.selection.setChannel(channel))}
      onPointerLeave={() => uiState.setHoveredChannel(undefined)}
    >
      <ChannelTitle
        type="button"
        aria-label={title}
        style={{ paddingLeft: kTitlePadding + titleOffset }}
        {...withHelp(() => uiState.setHoveredChannel(channel))}
      >
        {colorIndices.map(index => {
          const color = colors[index % colors.length];
          return (
            color && (
              <SignalBadge key={index} componentSize="xsmall" signalColor={color} isCompact={colorIndices.length > 1} />
            )
          );
        })}
        <ClippedName name={title} others={others} title={title} />
      </ChannelTitle>
      <Calculations>
        {calculations.map((calculation, index) => (
          <CalculationHeading
            key={calculation.className}
            calculation={calculation}
            units={shownUnits(units[index] ?? '')}
            onEnter={() =>
              uiState.setHoveredCalculation(new CalculationDescriptor(channel, index, calculation.category))
            }
          />
        ))}
      </Calculations>
    </Channel>
  );
});

/**
 * Joins the help for headers with what the caller wants to know about hovering. Only entering is
 * passed on to the caller; leaving just ends the help, so the element around has to clear the
 * hovered item itself.
 */
function withHelp(onEnter: () => void) {
  const { onPointerEnter, onPointerLeave } = hoverHelp(kColumnHeaderHelp);
  return {
    onPointerEnter(event: PointerEvent) {
      // The help gets the event first, as hoverHelp would receive it without this wrapper.
      onPointerEnter(event);
      onEnter();
    },
    onPointerLeave,
  };
}

/**
 * One heading above one column of cells. Long names and units are clipped, so their full text is
 * in the titles.
 */
const CalculationHeading = observer(function CalculationHeading({
  calculation,
  units,
  onEnter,
}: {
  calculation: RangeCalcDescriptor;
  units: string;
  onEnter: () => void;
}) {
  const { displayName, category, metadataCategoryName, metadataCategory } = calculation;
  // Both parts are needed, since the longer title names the metadata category. A display name
  // 'Mean' with the category name 'Amplitude' and the category 'Pulse' gives 'Mean (Amplitude,
  // Pulse)', and the icon appears beside the name.
  const isOfMetadata = metadataCategoryName !== undefined && metadataCategory !== undefined;
  const title = isOfMetadata ? `${displayName} (${metadataCategoryName}, ${category})` : displayName;
  return (
    <Calculation {...withHelp(onEnter)}>
      <CalculationName title={title}>
        <Clipped>{displayName}</Clipped>
        {isOfMetadata && <Icon iconId="vki-annotation-stimulator" size={13} />}
      </CalculationName>
      <Units title={units}>{units}</Units>
    </Calculation>
  );
});

/**
 * Unlike a region type, this is one target as a whole: hovering or clicking anywhere in the block
 * concerns the column. Its title does not move along when the table scrolls.
 */
export const TableCalculatedColumnHeader = observer(function TableCalculatedColumnHeader({
  table,
  column,
}: {
  table: TableModel;
  column: TableCalculatedColumn;
}) {
  const { structure, dataAccess } = table;
  const { uiState } = dataAccess;
  // The id decides whether the column is hovered or selected, so another object for the same
  // column still gets its band. Both bands can be drawn at once.
  const { id, name, description } = column;
  const unit = shownUnits(column.unit);
  // Asked for without naming the column: all calculated columns are equally wide.
  const width = structure.getCalculatedColumnWidthPixels();
  return (
    <Block
      role="group"
      aria-label={name}
      style={{ width }}
      onPointerEnter={() => uiState.setHoveredCalculatedColumn(column)}
      onPointerLeave={() => uiState.setHoveredCalculatedColumn(undefined)}
      onClick={alone(() => uiState.selection.setCalculatedColumn(id))}
    >
      <RegionTitle type="button" title={name}>
        {name}
      </RegionTitle>
      <ChannelsList>
        {uiState.hoveredCalculatedColumn?.id === id && <ColumnBand table={table} width={width} isSelected={false} />}
        {uiState.selection.activeCalculatedColumn?.id === id && <ColumnBand table={table} width={width} isSelected />}
        <ColumnDescription>
          <Description title={description}>{description}</Description>
          <Units title={unit}>{unit}</Units>
        </ColumnDescription>
      </ChannelsList>
    </Block>
  );
});

/**
 * The margin comes on top of the width given in the style. The block must not shrink in a row, or
 * the headers would no longer stand above their cells.
 */
const Block = styled.div`
  position: relative;
  flex: none;
  box-sizing: border-box;
  height: ${kColumnHeadersHeight}px;
  margin-right: ${kTableColumnPad}px;
`;

/**
 * Focus by keyboard matches both rules below. They weigh the same, so the outline shows only
 * because :focus-visible comes second. It is drawn inside the edge, where a neighbour or a clipped
 * overflow cannot hide it.
 */
const HeaderButton = styled.button`
  display: flex;
  align-items: center;
  box-sizing: border-box;
  width: 100%;
  margin: 0;
  padding: 0 ${kTitlePadding}px;
  border: 0;
  background: none;
  color: ${({ theme }) => theme.textColor(4)};
  text-align: left;
  cursor: pointer;

  &:focus {
    outline: none;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
    outline-offset: -1px;
  }
`;

/**
 * A block and not a flex box like its base, because the ellipsis does not work on text directly
 * inside a flex container. Only the top border has a width, so the colour that a region type sets
 * for the border shows there alone. Its 2 pixels are part of the height.
 */
const RegionTitle = styled(HeaderButton)`
  display: block;
  height: ${kRegionTitleHeight}px;
  overflow: hidden;
  border-top: 2px solid ${({ theme }) => theme.uiColor(5)};
  font: 13px UIFontsemibold, sans-serif;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

const ChannelsList = styled.div`
  position: relative;
  display: flex;
  height: ${kChannelsListHeight}px;
`;

/**
 * The last channel has no margin, as the block around it already keeps the distance to what
 * follows.
 */
const Channel = styled.div`
  flex: none;
  margin-right: ${kTableColumnPad}px;
  cursor: pointer;

  &:last-child {
    margin-right: 0;
  }
`;

/** Up to the next column's title. */
const ChannelTitle = styled(HeaderButton)`
  width: calc(100% + ${kTableColumnPad}px);
  height: 20px;
  padding-right: 0;
  font: 12px UIFontnarrow, sans-serif;
`;

/**
 * Shortens to one line with an ellipsis; Units builds on it.
 */
const Clipped = styled.span`
  min-width: 0;
  overflow: hidden;
  line-height: 1.4;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

/**
 * The gap lies between calculations of the same channel, and Channel's margin lies between
 * channels.
 */
const Calculations = styled.div`
  display: flex;
  gap: ${kTableChannelPad}px;
`;

/**
 * The 20 taken off the height is the height of ChannelTitle, so the two have to change together
 * for a channel to fill the list exactly. The width is that of a cell and must not shrink, which
 * keeps the heading above its numbers.
 */
const Calculation = styled.div`
  display: flex;
  flex: none;
  flex-direction: column;
  align-items: flex-end;
  justify-content: center;
  gap: 1px;
  box-sizing: border-box;
  width: ${kTableCellWidthPix}px;
  height: ${kChannelsListHeight - 20}px;
  padding: 0 6px;
  color: ${({ theme }) => theme.textColor(2)};
  font-size: 11px;
`;

/**
 * Without the limit, a long name would push past the cell instead of being clipped, since the
 * items of the column are aligned at its end and not stretched.
 */
const CalculationName = styled.span`
  display: flex;
  align-items: center;
  gap: 2px;
  max-width: 100%;
`;

/**
 * The minimum height keeps the line's place when there is no unit, so names stand at the same
 * height in neighbouring headings.
 */
const Units = styled(Clipped)`
  max-width: 100%;
  min-height: 14px;
  color: ${({ theme }) => theme.textColor(1)};
  font-size: 10px;
`;

/**
 * Pushes the description to the top and the unit to the bottom, however short the description is.
 */
const ColumnDescription = styled.div`
  display: flex;
  flex-direction: column;
  align-items: flex-end;
  justify-content: space-between;
  box-sizing: border-box;
  width: 100%;
  padding: 2px 6px 6px;
  cursor: pointer;
`;

/**
 * Clamping to two lines works only together with the -webkit-box display, the vertical orientation
 * and the hidden overflow. Long words may break anywhere, so they do not run out of the narrow
 * column.
 */
const Description = styled.span`
  display: -webkit-box;
  width: 100%;
  overflow: hidden;
  color: ${({ theme }) => theme.textColor(2)};
  font-size: 11px;
  line-height: 1.25;
  overflow-wrap: anywhere;
  -webkit-box-orient: vertical;
  -webkit-line-clamp: 2;
`;

/**
 * Stacks the two halves of the message, since a region type without visible channels leaves little
 * width for it.
 */
const NoChannels = styled.div`
  display: flex;
  flex-direction: column;
  justify-content: center;
  width: 100%;
  padding: 0 6px;
  color: ${({ theme }) => theme.textColor(1)};
  font-size: 11px;
  line-height: 1.4;
`;
