/** The pieces of a dialog: its title above, its buttons below, and the content in the room between them. */
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';
import { CloseButton } from './close-button';
import { ControlRowBetweenItemSpacer, ControlRowFlexibleSpacer } from './control-row';
import { Icon } from './icon';
import { StyledText } from './text/styled-text';
import { getTextColorFromIntent } from './text/text';

/**
 * Pixels, border included. In a ModalWrapper 300 high with both bars, 300 - 40 - 40 = 220 are left
 * for the content area, and 188 inside its vertical padding.
 */
export const kModalTitleBarHeight = 40;
export const kModalFooterBarHeight = 40;
export const kModalTitleBarIconSize = 24;
export const kModalContentVerticalPadding = 16;
export const kModalContentHorizontalPadding = 16;
export const kModalBorderRadius = 4;

interface ModalTitleBarProps {
  title: string;
  /**
   * Without it no icon is drawn, and iconTitle and iconColor have no effect.
   */
  iconId?: string;
  iconTitle?: string;
  iconColor?: string;
  /**
   * Also decides whether there is a close button: without a handler none is drawn.
   */
  onCloseButtonClick?: () => void;
  /** Before the close button. */
  additionalUIComponents?: ReactNode;
  /** For a dialog that is named by its title. */
  headingId?: string;
}

/**
 * The title is held to a single line, so the bar carries it as a tooltip too, where a shortened
 * one can be read in full. The flexible spacer pushes the additional controls and the close button
 * to the far end.
 */
export const ModalTitleBar = ({
  title,
  iconId,
  iconTitle,
  iconColor = getTextColorFromIntent('standard'),
  onCloseButtonClick,
  additionalUIComponents,
  headingId,
}: ModalTitleBarProps) => (
  <TitleBar title={title}>
    {iconId && <Icon iconId={iconId} size={kModalTitleBarIconSize} title={iconTitle} color={iconColor} />}
    <ControlRowBetweenItemSpacer />
    <StyledText styleName="ModalTitle" id={headingId} overrides={{ forceSingleLine: true }}>
      {title}
    </StyledText>
    <ControlRowFlexibleSpacer />
    {additionalUIComponents}
    {onCloseButtonClick && (
      <CloseButton title={localise('modal-title-bar.close.button.title', 'Close')} onClick={onCloseButtonClick} />
    )}
  </TitleBar>
);

/**
 * Children stand in a row from the left, 8 pixels apart. An owner that wants them at the right has
 * to add a spacer.
 */
export const ModalFooterBar = ({ children }: { children?: ReactNode }) => <FooterBar>{children}</FooterBar>;

interface ModalContentAreaProps {
  backgroundColor?: string;
  children?: ReactNode;
}

export const ModalContentArea = ({ backgroundColor, children }: ModalContentAreaProps) => (
  <ContentArea style={{ backgroundColor }}>{children}</ContentArea>
);

/**
 * Takes its size from its container, which therefore needs a height of its own for the content
 * area to have room to fill.
 */
export const ModalWrapper = styled.div`
  display: flex;
  flex-direction: column;
  align-items: stretch;
  width: 100%;
  height: 100%;
  margin: 0;
`;

/**
 * Does not shrink, so tall content cannot squeeze the bars. The border has a style and a colour
 * but no width: the title bar widens its bottom edge and the footer its top one, each towards the
 * content.
 */
const Bar = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  box-sizing: border-box;
  width: 100%;
  padding: 0 8px;
  overflow: hidden;
  border: 0 solid ${({ theme }) => theme.dialogSeparatorColor};
`;

const TitleBar = styled(Bar)`
  height: ${kModalTitleBarHeight}px;
  border-bottom-width: 1px;
  border-radius: ${kModalBorderRadius}px ${kModalBorderRadius}px 0 0;
`;

const FooterBar = styled(Bar)`
  height: ${kModalFooterBarHeight}px;
  gap: 8px;
  border-top-width: 1px;
  border-radius: 0 0 ${kModalBorderRadius}px ${kModalBorderRadius}px;
`;

/**
 * min-height 0 lets this area become smaller than its content. Without it, long content could push
 * the footer out of the dialog; with it, the content scrolls here between the bars.
 */
const ContentArea = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  align-items: center;
  box-sizing: border-box;
  min-height: 0;
  padding: ${kModalContentVerticalPadding}px ${kModalContentHorizontalPadding}px;
  overflow: auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;
