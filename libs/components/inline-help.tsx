/** A small button beside a control that explains it in a popover above. */
import styled, { useTheme } from 'libs/varn-styled-components';
import { type ButtonHTMLAttributes, type ReactNode, type Ref, useState } from 'react';
import { PopoverCloseButton } from './close-button';
import { Glyph } from './glyph';
import { Popover } from './popover/popover';
import { PopoverContent } from './popover/popover-content';
import { PopoverTrigger } from './popover/popover-trigger';
import { PopoverOverlayArrow } from './popover-dialog';

/** Pixels by which the button moves to line up beside a select. */
export const kInlineHelpButtonLeftMargin = 6;

/**
 * The title also serves as the button's aria-label, since the button holds nothing but a glyph.
 */
interface InlineHelpProps {
  /** The button's hover text. */
  title: string;
  children?: ReactNode;
}

/**
 * The popover is controlled, so it is open exactly as `isOpen` says. The trigger, the close button
 * and the popover's own onOpenChange all write to that one state, and a new way to close must do
 * so, too.
 */
export function InlineHelp({ title, children }: InlineHelpProps) {
  const [isOpen, setIsOpen] = useState(false);
  const theme = useTheme();
  return (
    <Popover
      placement="top"
      control={{ controlled: true, open: isOpen, onOpenChange: setIsOpen }}
      showDefaultCloseButton={false}
    >
      <PopoverTrigger asChild>
        <InlineHelpTriggerButton title={title} aria-label={title} onClick={() => setIsOpen(true)} />
      </PopoverTrigger>
      <HelpPanel hasArrow={false} intentOverrides={{ borderColor: theme.accentColor }}>
        <PopoverOverlayArrow intent="info" />
        <InlineHelpCloseButton className="inline-help-close-button" onClick={() => setIsOpen(!isOpen)} />
        {children}
      </HelpPanel>
    </Popover>
  );
}

type ButtonProps = ButtonHTMLAttributes<HTMLButtonElement> & { ref?: Ref<HTMLButtonElement> };

/**
 * All properties, the ref among them, are passed on to the native button, so that what a wrapper
 * such as PopoverTrigger adds can reach it. The type keeps a click from submitting a surrounding
 * form, unless the caller gives another.
 */
export const InlineHelpTriggerButton = (props: ButtonProps) => (
  <IconOnlyButton type="button" {...props}>
    <Glyph iconId="vki-info-circle" />
  </IconOnlyButton>
);

const InlineHelpCloseButton = PopoverCloseButton;

/** Also of the inline tip. */
export const IconOnlyButton = styled.button`
  display: inline-flex;
  flex: none;
  margin: 0;
  padding: 2px;
  border: 0;
  border-radius: 50%;
  background: none;
  color: ${({ theme }) => theme.accentColor};
  font-size: 16px;
  cursor: pointer;

  &:hover {
    background: ${({ theme }) => theme.uiColor(1)};
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('button')}
  }
`;

/**
 * In a window narrower than 430 pixels the second limit takes over: 360 allows 350.
 */
const HelpPanel = styled(PopoverContent)`
  max-width: min(420px, calc(100vw - 10px));
  padding: 16px 20px;
`;

/**
 * The family carries the weight; 400 replaces the bold that browsers give headings.
 */
export const InLineHelpPopoverTitle = styled.h3`
  margin: 0 20px 10px 0;
  color: ${({ theme }) => theme.textColor(2)};
  font-family: UIFontmedium, sans-serif;
  font-size: 14px;
  font-weight: 400;
`;

/**
 * It takes the size of the text around it and stands closer to what follows than to what precedes.
 */
export const InLineHelpTitle = styled.h4`
  margin: 10px 0 2px;
  color: ${({ theme }) => theme.textColor(4)};
  font-family: UIFontsemibold, sans-serif;
  font-size: inherit;
  font-weight: 400;
`;

/**
 * Without the browser's paragraph margins, the space between sections comes from the titles alone.
 */
export const InLineHelpText = styled.p`
  margin: 0;
`;
