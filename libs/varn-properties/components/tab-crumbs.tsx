import { Glyph } from 'libs/components/glyph';
import { Text } from 'libs/components/text/text';
import styled from 'libs/varn-styled-components';
import { Fragment } from 'react';
import { ActiveTabContainer, kRoomAboveTabs, type TabsProps } from './tabs';

/** The path that leads to the view shown. A click on a crumb goes back to its view. */
export function TabCrumbs({ tabs, selectedIndex, selectTab }: TabsProps) {
  const crumbs = tabs.slice(0, selectedIndex + 1);
  return crumbs.map((tab, index) => {
    const isActive = index === tabs.length - 1;
    const isFirst = index === 0;
    const Crumb = !isActive ? InactiveTab : isFirst ? ActiveTab : ChildCrumbTab;
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a path may lead through two views of one title
      <Fragment key={`${tab}${index}`}>
        {!isFirst && <Arrow iconId="vki-caret-right" />}
        <Crumb
          role="tab"
          aria-label={tab}
          aria-selected={isActive}
          tabIndex={tabs.length > 1 ? 0 : -1}
          $isFirstTab={isFirst}
          onClick={event => {
            if (isActive) return;
            event.preventDefault();
            selectTab(index);
          }}
        >
          <Text id={tab} relativeSize={-1} intent="muted" forceSingleLine>
            {tab}
          </Text>
        </Crumb>
      </Fragment>
    );
  });
}

const ActiveTab = styled(ActiveTabContainer)<{ $isFirstTab: boolean }>`
  cursor: default;
`;

const Crumb = styled.button.attrs({ type: 'button' })<{ $isFirstTab: boolean }>`
  flex: 0 50 auto;
  min-width: 20px;
  height: 24px;
  margin: 0;
  padding: 0 2px 0 ${({ $isFirstTab }) => ($isFirstTab ? 6 : 2)}px;
  border: none;
  border-radius: 2px;
  background: none;

  &:focus {
    outline: none;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
    outline-offset: -2px;
  }
`;

const InactiveTab = styled(Crumb)`
  cursor: pointer;

  &:hover > * {
    color: ${({ theme }) => theme.textColor(4)};
  }
`;

const ChildCrumbTab = styled(Crumb)`
  flex-shrink: 1; /* Less than 1 in all would leave a part of what is too wide. */
  cursor: default;

  & > * {
    color: ${({ theme }) => theme.textColor(4)};
    font-family: UIFontmedium, sans-serif;
  }
`;

const Arrow = styled(Glyph)`
  align-self: center;
  margin-top: ${kRoomAboveTabs}px;
  color: ${({ theme }) => theme.chevron};
  font-size: 12px;
`;
