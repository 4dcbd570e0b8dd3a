/** A list of one level from which entries are chosen, as lines or as buttons. The owner's model says what is chosen. */
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, type ReactNode, useState } from 'react';
import { SignalBadge } from '../../signal-badge';
import { StandardButton } from '../../standard-buttons';
import { ListItemTick } from './list-item-tick';
import { type FlatListModel, isChecklist, type ListItem } from './list-models';
import { VirtualRows } from './virtual-rows';

export interface FlatListProps {
  model: FlatListModel;
  /** Takes the place of an entry, which then answers nothing by itself. */
  renderItem?: (item: ListItem) => ReactNode;
  /** Controls at the end of a line. Buttons have none. */
  renderItemChildren?: (item: ListItem) => ReactNode;
  /** After a click, but not after the Enter key, so that a popup stays open for the next choice. */
  closeAfterSelect?: () => void;
  /** Read aloud before the name of each entry. */
  itemAriaLabel?: string;
  itemAsButton?: boolean;
  /** Pixels, of lines; the margin is taken off the width. */
  itemWidth?: number;
  itemMargin?: number;
  centerAligned?: boolean;
  className?: string;
}

const kLineHeight = 24;
const kButtonHeight = 31;

export const FlatList = observer(function FlatList(props: FlatListProps) {
  const { model, renderItem, itemAsButton, centerAligned, className } = props;
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const { items, options } = model;
  const Entry = itemAsButton ? ButtonEntry : LineEntry;
  return (
    <Column
      ref={setScroller}
      className={className}
      style={{ maxHeight: options?.maxHeight, minHeight: options?.minHeight }}
      $centerAligned={centerAligned}
    >
      <VirtualRows
        count={items.length}
        estimatedHeight={itemAsButton ? kButtonHeight : kLineHeight}
        keyOf={index => `${items[index].name}${index}`}
        renderRow={index => (renderItem ? renderItem(items[index]) : <Entry {...props} item={items[index]} />)}
        scroller={scroller}
      />
    </Column>
  );
});

const Column = styled.div<{ $centerAligned?: boolean }>`
  display: flex;
  flex-direction: column;
  align-items: ${({ $centerAligned }) => $centerAligned && 'center'};
  box-sizing: border-box;
  width: 100%;
  min-height: inherit;
  max-height: inherit;
  padding: 2px;
  overflow: hidden auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

interface EntryProps extends FlatListProps {
  item: ListItem;
}

/** What both forms share. */
function entryProperties({ model, item, closeAfterSelect, itemAriaLabel }: EntryProps) {
  return {
    'aria-label': [itemAriaLabel, item.name].filter(Boolean).join(' '),
    title: model.options?.showTooltip ? item.name : localise('flat-list.select-item', 'Select item'),
    onClick() {
      model.onItemClicked(item);
      closeAfterSelect?.();
    },
    onKeyDown(event: KeyboardEvent) {
      if (event.key !== 'Enter') return;
      // A button would also report a click for the same key.
      event.preventDefault();
      if (!event.repeat) model.onItemClicked(item);
    },
  };
}

const ButtonEntry = observer(function ButtonEntry(props: EntryProps) {
  const { selected, name, disabled, assignedElsewhere } = props.item;
  return (
    <StandardButton
      {...entryProperties(props)}
      text={name}
      icon={selected ? 'vki-tick' : undefined}
      isToggledOn={selected}
      disabled={disabled}
      isAssignedElsewhere={assignedElsewhere}
      width="100%"
      style={{ marginBottom: 5 }}
    />
  );
});

const LineEntry = observer(function LineEntry(props: EntryProps) {
  const { model, item, renderItemChildren, itemWidth, itemMargin } = props;
  const { name, selected, active, swatchColor, subtitle } = item;
  const hasTicks = isChecklist(model.options);
  const isPronounced = selected && model.options?.type === 'basic-with-select';
  const width = itemWidth === undefined ? undefined : itemWidth - (itemMargin ?? 0);
  return (
    <Line style={{ width, margin: itemMargin }} $isPronounced={isPronounced} $isSelected={selected} $isActive={active}>
      <Choice
        {...entryProperties(props)}
        role={hasTicks ? 'checkbox' : 'button'}
        aria-checked={hasTicks ? selected : undefined}
        aria-pressed={hasTicks ? undefined : selected}
        tabIndex={0}
      >
        {hasTicks && <ListItemTick isChecklist isSelected={selected} />}
        {swatchColor && <SignalBadge signalColor={swatchColor} margin="0 -2px 0 0" />}
        <Name title={name}>{name}</Name>
        {subtitle && <Subtitle $isPronounced={isPronounced}>{subtitle}</Subtitle>}
      </Choice>
      {renderItemChildren?.(item)}
    </Line>
  );
});

interface LineStyle {
  $isPronounced?: boolean;
  $isSelected?: boolean;
  $isActive?: boolean;
}

const Line = styled.div<LineStyle>`
  display: flex;
  flex: none;
  align-items: center;
  box-sizing: border-box;
  max-width: 100%;
  min-height: ${kLineHeight}px;
  border-radius: 2px;
  outline: ${({ theme, $isActive }) => $isActive && `1px solid ${theme.outline}`};
  outline-offset: -1px;
  background: ${({ theme, $isPronounced }) => ($isPronounced ? theme.starkAccentColor : 'transparent')};
  color: ${({ theme, $isPronounced, $isSelected }) =>
    $isPronounced ? theme.background : $isSelected ? theme.starkAccentColor : 'inherit'};
  font-size: 11px;

  &:hover {
    background: ${({ theme, $isPronounced }) => ($isPronounced ? theme.accentColor : theme.listHighlightColor)};
  }
  button {
    height: 21px;
    min-height: 0;
  }
`;

const Choice = styled.div`
  display: flex;
  flex: 1;
  align-items: center;
  gap: 6px;
  min-width: 0;
  min-height: inherit;
  padding: 0 6px;
  border-radius: 2px;
  cursor: pointer;

  &:focus {
    outline: none;
  }
  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('button')}
  }
`;

const Name = styled.span`
  overflow: hidden;
  line-height: 1.4;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

const Subtitle = styled(Name)<LineStyle>`
  margin-left: -3px;
  color: ${({ theme, $isPronounced }) => !$isPronounced && theme.textColor(3)};
`;
