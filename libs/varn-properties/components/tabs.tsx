import { getTextFamilyFromWeight, Text } from 'libs/components/text/text';
import styled, { css } from 'libs/varn-styled-components';

export interface TabsProps {
  /** Titles. */
  tabs: readonly string[];
  selectedIndex: number;
  selectTab: (index: number) => void;
}

/** Pixels in their line, which the tabs stand at the bottom of. */
export const kRoomAboveTabs = 3;

/** Tabs side by side. */
export const Tabs = ({ tabs, selectedIndex, selectTab }: TabsProps) => (
  <TabList>
    {tabs.map((tab, index) => {
      const isSelected = index === selectedIndex;
      return (
        <Tab
          key={tab}
          role="tab"
          id={tab}
          aria-label={`${tab} tab`}
          aria-selected={isSelected}
          $isSelected={isSelected}
          onClick={event => {
            event.preventDefault();
            selectTab(index);
          }}
        >
          <Text relativeSize={-1} intent={isSelected ? 'standard' : 'muted'} forceSingleLine>
            {tab}
          </Text>
        </Tab>
      );
    })}
  </TabList>
);

/** For tabs and what stands between them, but no other buttons. */
export const TabList = styled.div.attrs({ role: 'tablist' })`
  display: flex;
  align-items: flex-end;
  align-self: stretch;
  gap: 2px;
  min-width: 0;
`;

const tabCss = css`
  position: relative;
  flex: 0 1 auto;
  min-width: 0;
  height: 24px;
  margin: 0;
  padding: 0 9px;
  border: 1px solid transparent;
  border-bottom: none;
  border-radius: 4px 4px 0 0;
  background: transparent;
  cursor: pointer;

  &:focus {
    outline: none;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
    outline-offset: -2px;
  }
`;

/** One surface with the panel below, and the accent says: this is where you are. */
export const selectedTabCss = css`
  ${tabCss}
  z-index: 1;
  height: 25px;
  margin-bottom: -1px;
  border-color: ${({ theme }) => theme.panelBorder};
  background: ${({ theme }) => theme.backgroundColor(5)};

  &::before {
    position: absolute;
    top: -1px;
    right: -1px;
    left: -1px;
    height: 2px;
    border-radius: 4px 4px 0 0;
    background: ${({ theme }) => theme.otherColor('accent')};
    content: '';
  }
  & > * {
    color: ${({ theme }) => theme.textColor(4)};
    font-family: ${getTextFamilyFromWeight('medium')};
  }
`;

const otherTabCss = css`
  ${tabCss}
  &:hover {
    background: ${({ theme }) => theme.subtleItemHighlightColor};
  }
`;

/** One element for both looks: whoever selects a tab by key goes on from there. */
const Tab = styled.button.attrs({ type: 'button' })<{ $isSelected: boolean }>`
  ${({ $isSelected }) => ($isSelected ? selectedTabCss : otherTabCss)}
`;
