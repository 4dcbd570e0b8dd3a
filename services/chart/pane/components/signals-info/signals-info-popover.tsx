/*
 * Opens a popover with a tab for each signal and, below the tabs, the details of the chosen signal
 * in one block. SignalsInfoPopover fixes the position and passes signals, first block and dismiss
 * callback through the popup wrapper to SignalsInfo. That component owns the chosen tab and the
 * current block, and gives both to ContentForSignal, which sends back increments when the user
 * steps. The block belongs to the popover and not to a tab, so it stays the same when another
 * signal is chosen.
 */
import type { Signal } from 'libs/chart-dataset/signal';
import { PopoverCloseButton } from 'libs/components/close-button';
import { withPopup } from 'libs/components/hoc/with-popup';
import { SignalBadge } from 'libs/components/signal-badge';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type SyntheticEvent, useState } from 'react';
import { ContentForSignal } from './signal-content';
import { type TabDescription, UITabSet } from './tab-set';

/** Pixels. */
const kPanelContentWidth = 340;
/**
 * Wins once the signals are many. Three signals get floor(340 / 4) = 85 pixels each; four would
 * get 68 and are raised to 80, which still fits as 320 of 340. Five need 400, so the tab set falls
 * back to one tab and a list.
 */
const kMinTabWidth = 80;

interface SignalsInfoPopoverProps {
  /** Of one lane; at least one. */
  signals: readonly Signal[];
  /** Shown first. From then on only the user changes it. */
  blockIndex: number;
  /** Where it opens, in pixels of the element around it. */
  xCoordinate: number;
  yCoordinate: number;
  popoverWasDismissed(): void;
}

/** What is known of the signals of a lane, one signal and one block at a time. */
export const SignalsInfoPopover = observer(function SignalsInfoPopover(props: SignalsInfoPopoverProps) {
  const { signals, blockIndex, xCoordinate, yCoordinate, popoverWasDismissed } = props;
  // The pointer goes on to its controls.
  const [place] = useState({ left: xCoordinate, top: yCoordinate });
  return (
    <PopoverPositioner style={place} onContextMenu={stop}>
      <SignalsInfoPopup
        show
        popupId="signal-info-panel"
        popupStyle="tooltip"
        appearFrom="top left"
        shadowOffsetY={0}
        expectedWidth={kPanelContentWidth}
        expectedHeight={320}
        close={{ onClose: popoverWasDismissed }}
        signals={signals}
        firstBlockIndex={blockIndex}
        dismiss={popoverWasDismissed}
      />
    </PopoverPositioner>
  );
});

/**
 * Keeps a right click in the popover from reaching handlers of the components around it. The
 * browser's own menu is not prevented.
 */
const stop = (event: SyntheticEvent) => event.stopPropagation();

interface SignalsInfoProps {
  signals: readonly Signal[];
  firstBlockIndex: number;
  dismiss(): void;
}

const SignalsInfo = observer(function SignalsInfo({ signals, firstBlockIndex, dismiss }: SignalsInfoProps) {
  const theme = useTheme();
  // Holds the user's choice unclamped. If the third of three tabs is chosen and one signal goes,
  // index becomes 1, and it returns to 2 if a third signal comes back.
  const [chosenIndex, setChosenIndex] = useState(0);
  const [blockIndex, setBlockIndex] = useState(firstBlockIndex);
  // The lane may have lost signals.
  const index = Math.min(chosenIndex, signals.length - 1);
  // Shared by the active tab and the content below it, so that the two look like one surface.
  const background = theme.backgroundColor(3);
  return (
    <Panel>
      <StyledText styleName="Paragraph" overrides={{ weight: 'medium' }}>
        {localise('signals-panel.titleText', 'Signal information')}
      </StyledText>
      <UITabSet
        tabs={signals.map(describeTab)}
        selectedIndex={index}
        onTabWasSelected={setChosenIndex}
        maxTabWidth={Math.max(kMinTabWidth, Math.floor(kPanelContentWidth / (signals.length + 1)))}
        activeBackgroundColor={background}
      />
      <Content style={{ background }}>
        {signals[index] && (
          <ContentForSignal
            signal={signals[index]}
            blockIndex={blockIndex}
            blockIndexWasChanged={increment => setBlockIndex(blockIndex + increment)}
          />
        )}
      </Content>
      <PopoverCloseButton
        size="small"
        title={localise('signals-panel.close-popover', 'Close this popover')}
        onClick={dismiss}
      />
    </Panel>
  );
});

/**
 * Runs while the module loads, so it must come after SignalsInfo. SignalsInfoPopover may stand
 * above it because it uses the popup only when rendering.
 */
const SignalsInfoPopup = withPopup()(SignalsInfo);

/**
 * The name goes into extraContent to stand after the badge. As text is left unset, title has to be
 * given here, or the tab would have no hover text.
 */
const describeTab = ({ displayName, color, isCalculated }: Signal): TabDescription => ({
  title: displayName,
  'aria-label': localise('signals-panel.tabButton-label', "View this signal's information"),
  extraContent: (
    <>
      <SignalBadge componentSize="xsmall" signalColor={color} isCalculated={isCalculated} />
      <TabName>{displayName}</TabName>
    </>
  ),
});

/**
 * Has no size, so it marks a point for the popup and covers nothing of what lies beneath. The
 * doubled && raises the specificity of these rules above that of a single class.
 */
const PopoverPositioner = styled.div`
  && {
    position: absolute;
    width: 0;
    height: 0;
  }
`;

/**
 * The width includes the padding: 356 pixels less 8 on either side leave the 340 that the tab
 * widths are computed from.
 */
const Panel = styled.div`
  position: relative;
  box-sizing: border-box;
  width: ${kPanelContentWidth + 16}px;
  padding: 8px;
`;

/**
 * The top left corner stays square, where the first tab meets the content.
 */
const Content = styled.div`
  padding: 10px;
  border-radius: 0 4px 4px;
`;

/**
 * Without min-width 0 a flex item does not shrink below its text, and the ellipsis would not
 * appear.
 */
const TabName = styled.span`
  min-width: 0;
  overflow: hidden;
  text-overflow: ellipsis;
  white-space: nowrap;
`;
