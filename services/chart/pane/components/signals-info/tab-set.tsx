import { Icon } from 'libs/components/icon';
import { Text } from 'libs/components/text/text';
import { useResizeObserver } from 'libs/components/use-resize-observer';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ButtonHTMLAttributes, ReactNode } from 'react';
import { UICollapsedTabContent } from './collapsed-tabs';

/** What it does not name itself goes to the tab's button. */
export interface TabDescription extends Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'title'> {
  text?: string;
  iconId?: string;
  iconColor?: string;
  /** The hover text; else the label. */
  title?: string;
  /** After icon and label. */
  extraContent?: ReactNode;
}

/** Pixels. */
export const kDefaultMaxTabWidth = 140;

interface UITabSetProps {
  tabs: readonly TabDescription[];
  selectedIndex?: number;
  onTabWasSelected?: (index: number) => void;
  /** Pixels. */
  maxTabWidth?: number;
  activeBackgroundColor?: string;
  /** Of the button that lists the other tabs. */
  collapsedTabsButtonText?: string;
}

/** Tabs side by side. Where there is no room for all of them, only the selected one shows, beside a list of the others. */
export const UITabSet = observer(function UITabSet(props: UITabSetProps) {
  const { tabs, selectedIndex = 0, onTabWasSelected, maxTabWidth = kDefaultMaxTabWidth } = props;
  const theme = useTheme();
  const [{ width }, setElement] = useResizeObserver();
  const isCompact = width === undefined || width < tabs.length * maxTabWidth;
  const select = (index: number) => {
    if (index !== selectedIndex) onTabWasSelected?.(index);
  };
  const tab = (index: number, maxWidth: number) => (
    <UITab
      key={index}
      tab={tabs[index]}
      isActive={index === selectedIndex}
      onClick={() => select(index)}
      maxWidth={maxWidth}
      activeBackgroundColor={props.activeBackgroundColor ?? theme.uiColor(0)}
    />
  );
  return (
    <Row ref={setElement} role="tablist">
      {isCompact ? tab(selectedIndex, 2 * kDefaultMaxTabWidth) : tabs.map((_, index) => tab(index, maxTabWidth))}
      <Spacer>
        {isCompact && (
          <UICollapsedTabContent
            allTabs={tabs}
            selectedTabIndex={selectedIndex}
            onTabWasSelected={onTabWasSelected}
            showCollapsedButtonText={props.collapsedTabsButtonText}
          />
        )}
      </Spacer>
    </Row>
  );
});

interface UITabProps {
  tab: TabDescription;
  isActive: boolean;
  onClick(): void;
  /** Pixels. */
  maxWidth: number;
  activeBackgroundColor: string;
}

export const UITab = observer(function UITab({ tab, isActive, onClick, maxWidth, activeBackgroundColor }: UITabProps) {
  const { text, iconId, iconColor, title, extraContent, ...attributes } = tab;
  const theme = useTheme();
  return (
    <TabButton
      {...attributes}
      role="tab"
      aria-selected={isActive}
      data-testid="UITabButton"
      title={title ?? text}
      onClick={isActive ? undefined : onClick}
      $isActive={isActive}
      style={{ maxWidth, background: isActive ? activeBackgroundColor : undefined }}
    >
      {iconId && (
        <Cell>
          <Icon iconId={iconId} size={13} color={iconColor ?? theme.textColor(3)} />
        </Cell>
      )}
      {text && (
        <Text
          relativeSize={-1}
          intent={isActive ? 'standard' : 'dim'}
          weight={isActive ? 'regular' : 'semibold'}
          forceSingleLine
        >
          {text}
        </Text>
      )}
      {extraContent && <Cell>{extraContent}</Cell>}
    </TabButton>
  );
});

const Row = styled.div`
  display: flex;
  align-items: flex-end;
  min-width: 0;
`;

const Spacer = styled.div`
  display: flex;
  flex: 1;
  justify-content: flex-end;
`;

const TabButton = styled.button.attrs({ type: 'button' })<{ $isActive: boolean }>`
  display: flex;
  flex: 0 1 auto;
  align-items: center;
  gap: 4px;
  box-sizing: border-box;
  min-width: 0;
  height: 26px;
  margin: 0;
  padding: 0 10px;
  border: 0;
  border-top: 2px solid ${({ theme, $isActive }) => ($isActive ? theme.otherColor('accent') : 'transparent')};
  border-radius: 4px 4px 0 0;
  background: transparent;
  color: ${({ theme, $isActive }) => theme.textColor($isActive ? 3 : 1)};
  font-size: 12px;
  cursor: ${({ $isActive }) => ($isActive ? 'default' : 'pointer')};

  &:hover {
    background: ${({ theme }) => theme.subtleItemHighlightColor};
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
    outline-offset: -2px;
  }
`;

const Cell = styled.span`
  display: inline-flex;
  align-items: center;
  min-width: 0;
`;
