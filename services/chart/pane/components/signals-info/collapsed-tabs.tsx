/*
 * Offers the tabs that are not selected through a button with a dropdown list. Whether the list is
 * open is state of the button's component, while the selected tab belongs to the caller, who hands
 * in its index and hears of a choice through a callback. A click on the button toggles the list; a
 * choice, the close button in the list and the popup's own close handler shut it. Indexes count
 * places in the full list of tabs throughout.
 */
import { CloseButton } from 'libs/components/close-button';
import { withPopup } from 'libs/components/hoc/with-popup';
import { BorderlessButton, StandardButton } from 'libs/components/standard-buttons';
import { kCommonTxtClose } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import type { TabDescription } from './tab-set';

/** Pixels. */
const kDefaultContentWidth = 200;

interface UICollapsedTabContentProps {
  allTabs: readonly TabDescription[];
  selectedTabIndex: number;
  /**
   * Gets the place in allTabs. If it is left out, a choice only closes the list.
   */
  onTabWasSelected?: ((index: number) => void) | undefined;
  /** Of the list, until it was measured. */
  expectedContentWidth?: number;
  showCollapsedButtonTitle?: string;
  showCollapsedButtonText?: string | undefined;
}

/** A button that lists all tabs but the selected one. */
export const UICollapsedTabContent = observer(function UICollapsedTabContent(props: UICollapsedTabContentProps) {
  const { selectedTabIndex, onTabWasSelected, expectedContentWidth = kDefaultContentWidth } = props;
  // A default in the destructuring is worked out only when the title is undefined, and during the
  // render rather than when the module loads.
  const { showCollapsedButtonTitle = localise('ui-tab-collapsed-content.showOtherTabs', 'Show other tabs') } = props;
  const theme = useTheme();
  const [isOpen, setIsOpen] = useState(false);
  const close = () => setIsOpen(false);
  return (
    <Place>
      <BorderlessButton
        size="small"
        icon="vki-collapsible-content"
        showDownArrow
        text={props.showCollapsedButtonText}
        title={showCollapsedButtonTitle}
        aria-label={showCollapsedButtonTitle}
        aria-expanded={isOpen}
        backgroundColor={theme.uiColor(2)}
        isToggledOn={isOpen}
        dataTestId="show-collapsed-content-button"
        onClick={() => setIsOpen(!isOpen)}
      />
      <TabsPopup
        show={isOpen}
        popupId="collapsed-tabs-popup"
        popupStyle="dropdown"
        appearFrom="bottom"
        offsetX={10}
        offsetY={4}
        shadowOffsetY={0}
        expectedWidth={expectedContentWidth}
        close={{ onClose: close }}
        tabs={props.allTabs}
        hiddenIndex={selectedTabIndex}
        choose={index => {
          // The list closes itself, whether or not the caller listens or changes the selected tab.
          close();
          onTabWasSelected?.(index);
        }}
        dismiss={close}
      />
    </Place>
  );
});

/**
 * What the list needs beside the popup's own props; TabsPopup is given both sets together.
 */
interface OtherTabsProps {
  tabs: readonly TabDescription[];
  hiddenIndex: number;
  choose(index: number): void;
  dismiss(): void;
}

/**
 * The selected tab is skipped while mapping rather than filtered out before, so the indexes stay
 * those of the full list: of three tabs with 1 selected, the rows are 0 and 2, and the last one
 * calls choose(2). Whatever else a tab description holds is spread first, so the props named after
 * it win.
 */
const OtherTabs = observer(function OtherTabs({ tabs, hiddenIndex, choose, dismiss }: OtherTabsProps) {
  return (
    <List>
      <CloseRow>
        <CloseButton size="small" title={kCommonTxtClose} onClick={dismiss} />
      </CloseRow>
      {tabs.map(({ text, iconId, iconColor, title, extraContent, ...attributes }, index) =>
        index === hiddenIndex ? null : (
          <StandardButton
            {...attributes}
            // biome-ignore lint/suspicious/noArrayIndexKey: tabs are known by their places
            key={index}
            width="80%"
            text={text}
            icon={iconId}
            iconColor={iconColor}
            title={title ?? text}
            extraContent={extraContent}
            onClick={() => choose(index)}
          />
        ),
      )}
    </List>
  );
});

/**
 * Wrapped once for the module. Wrapping during a render would make a new component type each time,
 * and React would mount the list anew.
 */
const TabsPopup = withPopup()(OtherTabs);

const Place = styled.div`
  position: relative;
`;

/**
 * The least width is the same constant as the default expected width, so the popup's first guess
 * and the list change together.
 */
const List = styled.div`
  display: flex;
  flex-direction: column;
  align-items: center;
  gap: 6px;
  min-width: ${kDefaultContentWidth}px;
  padding: 6px 6px 12px;
`;

/**
 * The list centres its children; this one alone moves to the end of the line.
 */
const CloseRow = styled.div`
  align-self: flex-end;
`;
