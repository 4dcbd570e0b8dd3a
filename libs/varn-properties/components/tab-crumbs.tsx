import { TabCloseButton } from 'libs/components/close-button';
import { Glyph } from 'libs/components/glyph';
import { Text } from 'libs/components/text/text';
import styled, { css } from 'libs/varn-styled-components';
import { Fragment } from 'react';
import { kRoomAboveTabs, selectedTabCss, TabList, type TabsProps } from './tabs';

/** The path that leads to the view shown, which can be closed. A click on a crumb goes back to its view. */
export function TabCrumbs({ tabs, selectedIndex, selectTab }: TabsProps) {
  const crumbs = tabs.slice(0, selectedIndex + 1);
  return (
    <>
      <TabList>
        {crumbs.map((tab, index) => {
          const isActive = index === tabs.length - 1;
          const isFirst = index === 0;
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a path may lead through two views of one title
            <Fragment key={`${tab}${index}`}>
              {!isFirst && <Arrow iconId="vki-caret-right" />}
              <Crumb
                role="tab"
                aria-label={tab}
                aria-selected={isActive}
                tabIndex={tabs.length > 1 ? 0 : -1}
                $isActive={isActive}
                $isFirst={isFirst}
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
        })}
      </TabList>
      {tabs.length > 1 && (
        <CloseTab
          size="small"
          title="Close this tab"
          aria-label="Close tab"
          onClick={event => {
            event.stopPropagation();
            event.preventDefault();
            selectTab(tabs.length - 2);
          }}
        />
      )}
    </>
  );
}

const tabCss = css`
  ${selectedTabCss}
  cursor: default;
`;

const crumbCss = css`
  flex: 0 50 auto;
  min-width: 20px;
  height: 24px;
  margin: 0;
  padding: 0 2px;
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

const wayBackCss = css`
  ${crumbCss}
  &:first-child {
    padding-left: 6px;
  }
  cursor: pointer;

  &:hover > * {
    color: ${({ theme }) => theme.textColor(4)};
  }
`;

const lastCrumbCss = css`
  ${crumbCss}
  flex-shrink: 1; /* Less than 1 in all would leave a part of what is too wide. */
  cursor: default;

  & > * {
    color: ${({ theme }) => theme.textColor(4)};
    font-family: UIFontmedium, sans-serif;
  }
`;

/** One element for all looks, so that who goes back by key keeps the keyboard. */
const Crumb = styled.button.attrs({ type: 'button' })<{ $isActive: boolean; $isFirst: boolean }>`
  ${({ $isActive, $isFirst }) => (!$isActive ? wayBackCss : $isFirst ? tabCss : lastCrumbCss)}
`;

const CloseTab = styled(TabCloseButton)`
  margin-top: ${kRoomAboveTabs}px;
`;

const Arrow = styled(Glyph)`
  align-self: center;
  margin-top: ${kRoomAboveTabs}px;
  color: ${({ theme }) => theme.chevron};
  font-size: 12px;
`;
