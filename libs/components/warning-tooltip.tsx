/** A warning icon that tells more when the pointer or the keyboard comes to it. */
import styled, { useTheme } from 'libs/varn-styled-components';
import { type HTMLAttributes, isValidElement, type ReactElement, type ReactNode, type Ref } from 'react';
import { Tooltip, TooltipContent, TooltipTrigger } from './floating-tooltip';
import { Glyph } from './glyph';
import { Icon } from './icon';
import type { TooltipOptions } from './use-tooltip';

interface WarningTooltipProps extends TooltipOptions {
  titleText?: string;
  /** Each text of a list is a paragraph of its own. */
  messageContent?: string | readonly string[] | ReactElement;
  /** What shows the warning; the icon when absent. */
  trigger?: ReactNode;
  /** Whether an icon stands before the text. */
  showIcon?: boolean;
}

/**
 * What is not named here, such as `placement` or `delay`, goes to `Tooltip`. A `messageContent`
 * that is an element is shown as it is; texts go through `paragraphs`.
 */
export function WarningTooltip({
  titleText,
  messageContent,
  trigger = <WarningTooltipTriggerIcon />,
  showIcon = true,
  ...options
}: WarningTooltipProps) {
  return (
    <Tooltip {...options}>
      <TooltipTrigger asChild>{trigger}</TooltipTrigger>
      <WarningTooltipContent>
        {showIcon && <WarningTooltipContentIcon iconId="vki-warning" size={18} />}
        <InfoTooltipTextContainer>
          {titleText !== undefined && <WarningTooltipTitle>{titleText}</WarningTooltipTitle>}
          {isValidElement(messageContent) ? messageContent : paragraphs(messageContent as string | string[])}
        </InfoTooltipTextContainer>
      </WarningTooltipContent>
    </Tooltip>
  );
}

/**
 * Wrapping and flattening treats both forms alike: 'a' becomes ['a'], and ['a', 'b'] stays two
 * entries. An absent message falls back to the empty list and draws no paragraph.
 */
const paragraphs = (messages: string | string[] = []): ReactNode =>
  [messages].flat().map((message, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: two may say the same
    <WarningDescription key={index}>{message}</WarningDescription>
  ));

/**
 * Font sizes in pixels, as React adds the unit to a bare number.
 */
const kIconSizes = { small: 14, medium: 18 };

interface TriggerIconProps extends HTMLAttributes<HTMLSpanElement> {
  size?: keyof typeof kIconSizes;
  /** Not inside another control, which cannot hold a stop of its own. */
  isTabStop?: boolean;
  ref?: Ref<HTMLSpanElement>;
}

/**
 * The rest comes last, so a caller can replace the role, the label or the tab stop, and handlers
 * and `ref` reach the span. With `isTabStop` false the attribute is left out altogether and the
 * span cannot take the focus.
 */
export const WarningTooltipTriggerIcon = ({ size = 'small', isTabStop = true, ...rest }: TriggerIconProps) => (
  <TriggerIcon role="img" aria-label="Warning" tabIndex={isTabStop ? 0 : undefined} {...rest}>
    <Glyph iconId="vki-warning" style={{ fontSize: kIconSizes[size] }} />
  </TriggerIcon>
);

/**
 * Background and border get the same colour, so no edge shows around the warning.
 */
function WarningTooltipContent({ children }: { children: ReactNode }) {
  const theme = useTheme();
  const color = theme.tooltipBackgroundWarning;
  return (
    <WarningBox contentAndArrowStyling={{ backgroundColor: color, borderColor: color }}>
      <Beside>{children}</Beside>
    </WarningBox>
  );
}

/**
 * The two focus rules weigh the same, so their order matters: the first removes the browser's
 * outline, the second puts the theme's style back when the focus should be visible, as after the
 * Tab key.
 */
const TriggerIcon = styled.span`
  display: inline-flex;
  flex: none;
  vertical-align: middle;
  color: ${({ theme }) => theme.otherColor('warning')};
  border-radius: 3px;

  &:focus {
    outline: none;
  }
  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('icon')}
  }
`;

/**
 * Keeps 10px of the window free when it is narrower than 370px.
 */
const WarningBox = styled(TooltipContent)`
  max-width: min(360px, calc(100vw - 10px));
`;

const Beside = styled.div`
  display: flex;
  gap: 8px;
`;

const WarningTooltipContentIcon = styled(Icon)`
  margin-top: 1px;
`;

/**
 * Lets long text wrap beside the icon where it would otherwise widen the row.
 */
const InfoTooltipTextContainer = styled.div`
  min-width: 0;
`;

/**
 * An empty title is still drawn, as only `undefined` leaves it out; the minimum height then keeps
 * its line open.
 */
const WarningTooltipTitle = styled.div`
  min-height: 1.35em;
  font-family: UIFontsemibold, sans-serif;
`;

/**
 * The gap belongs to a paragraph that follows another, so a single one adds no space above or
 * below.
 */
export const WarningDescription = styled.p`
  margin: 0;

  & + & {
    margin-top: 4px;
  }
`;

/** Keeps the line breaks of its text. */
export const WarningTooltipDescriptionWithTextWrap = styled(WarningDescription)`
  white-space: pre-wrap;
`;

/**
 * The padding on the left leaves room for the bullets.
 */
export const WarningList = styled.ul`
  margin: 2px 0;
  padding-left: 18px;
`;

export const WarningListItem = styled.li`
  margin: 2px 0;
`;
