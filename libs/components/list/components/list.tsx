/** A list of groups that open and close. It keeps no state: its model says which groups are closed and what is chosen. */
import { useMergeRefs } from '@floating-ui/react';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ReactNode, type Ref, useState } from 'react';
import { Glyph } from '../../glyph';
import { ListItemTick } from './list-item-tick';
import { type GroupedListModel, isChecklist, type ListItem, type ListItemGroup } from './list-models';
import { clickOnEnter, getListContainerBorder, getListHeaderExpansionIcon } from './list-row';
import { VirtualRows } from './virtual-rows';

export interface ListProps {
  model: GroupedListModel;
  /** Takes the place of an entry. */
  renderItem?: (group: ListItemGroup, item: ListItem) => ReactNode;
  /** Controls after the name of an entry, and in the header of a group. */
  renderItemChildren?: (item: ListItem) => ReactNode;
  renderGroupChildren?: (group: ListItemGroup) => ReactNode;
  /** The element that scrolls, for owners that put its offset back when the list is shown again. */
  innerRef?: Ref<HTMLDivElement | null>;
  onScroll?: (scrollTop: number) => void;
}

type Line = { groupIndex: number; item?: ListItem; key: string };

export const List = observer(function List({ model, innerRef, onScroll, ...render }: ListProps) {
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  const lines = linesOf(model);
  const { maxHeight, minHeight } = model.options ?? {};
  return (
    <Container
      ref={useMergeRefs([setScroller, innerRef])}
      style={{ maxHeight, minHeight }}
      onScroll={event => onScroll?.(event.currentTarget.scrollTop)}
    >
      <VirtualRows
        count={lines.length}
        estimatedHeight={24}
        keyOf={index => lines[index].key}
        renderRow={index => {
          const { groupIndex, item } = lines[index];
          const group = model.groups[groupIndex];
          if (!item) return <GroupHeader {...render} model={model} group={group} index={groupIndex} />;
          if (render.renderItem) return render.renderItem(group, item);
          return <Entry {...render} model={model} group={group} item={item} />;
        }}
        scroller={scroller}
      />
    </Container>
  );
});

function linesOf({ groups, collapsed }: GroupedListModel): Line[] {
  return groups.flatMap((group, groupIndex) => {
    const header = { groupIndex, key: `group ${groupIndex}` };
    if (collapsed.get(groupIndex)) return header;
    return [header, ...group.items.map((item, i) => ({ groupIndex, item, key: `${groupIndex} ${item.id}${i}` }))];
  });
}

interface GroupHeaderProps extends Pick<ListProps, 'renderGroupChildren'> {
  model: GroupedListModel;
  group: ListItemGroup;
  index: number;
}

const GroupHeader = observer(function GroupHeader({ model, group, index, renderGroupChildren }: GroupHeaderProps) {
  const isExpanded = !model.collapsed.get(index);
  const isFollowedByHeader = index < model.groups.length - 1 && (!isExpanded || group.items.length === 0);
  return (
    <Header $isActive={group.active} data-has-border={isFollowedByHeader || undefined}>
      <Clickable
        role="button"
        tabIndex={0}
        aria-expanded={isExpanded}
        aria-current={group.active || undefined}
        onClick={() => model.onGroupClicked(index)}
        onKeyDown={clickOnEnter}
      >
        <Caret iconId={getListHeaderExpansionIcon(isExpanded)} />
        <Name>{group.name}</Name>
        {group.subtitle && <Subtitle>{group.subtitle}</Subtitle>}
      </Clickable>
      {renderGroupChildren?.(group)}
    </Header>
  );
});

interface EntryProps extends Pick<ListProps, 'renderItemChildren'> {
  model: GroupedListModel;
  group: ListItemGroup;
  item: ListItem;
}

const Entry = observer(function Entry({ model, group, item, renderItemChildren }: EntryProps) {
  const hasTicks = isChecklist(model.options);
  const { onItemClicked } = model;
  return (
    <Row>
      <Clickable
        role={onItemClicked ? 'button' : undefined}
        aria-pressed={onItemClicked && item.selected}
        tabIndex={0}
        onClick={onItemClicked && (() => model.onItemClicked?.(item, group))}
        onKeyDown={onItemClicked && clickOnEnter}
      >
        <ListItemTick isChecklist={hasTicks} isSelected={item.selected} />
        <Name $isSelected={item.selected}>{item.name}</Name>
      </Clickable>
      {renderItemChildren?.(item)}
    </Row>
  );
});

const Container = styled.div`
  box-sizing: border-box;
  overflow: hidden auto;
  ${({ theme }) => getListContainerBorder(undefined, theme)}
  border-radius: 4px;
  background: ${({ theme }) => theme.listItemBackgroundColor};
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

const Row = styled.div`
  display: flex;
  align-items: center;
  min-height: 24px;
  color: ${({ theme }) => theme.textColor(3)};
  font-size: 12px;

  &:hover {
    background: ${({ theme }) => theme.backgroundColor(5)};
  }
`;

const Header = styled(Row)<{ $isActive?: boolean }>`
  box-sizing: border-box;
  background: ${({ theme }) => theme.backgroundColor(3)};
  color: ${({ theme, $isActive }) => theme.textColor($isActive ? 4 : 2)};
  font-size: 11px;

  &[data-has-border] {
    border-bottom: 1px solid ${({ theme }) => theme.uiColor(0)};
  }
`;

const Clickable = styled.div`
  display: flex;
  flex: 1;
  align-items: center;
  align-self: stretch;
  gap: 6px;
  min-width: 0;
  padding: 0 8px;
  cursor: ${({ onClick }) => onClick && 'pointer'};

  &:focus {
    outline: none;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
    outline-offset: -1px;
  }
`;

const Caret = styled(Glyph)`
  width: 12px;
  font-size: 12px;
`;

const Name = styled.span<{ $isSelected?: boolean }>`
  overflow: hidden;
  color: ${({ theme, $isSelected }) => $isSelected && theme.starkAccentColor};
  line-height: 1.4;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

const Subtitle = styled.span`
  overflow: hidden;
  color: ${({ theme }) => theme.textColor(1)};
  line-height: 1.4;
  text-overflow: ellipsis;
  white-space: nowrap;
`;
