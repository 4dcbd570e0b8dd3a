/** A popover that warns and asks, such as before something is deleted. */

import styled, { useTheme } from 'libs/varn-styled-components';
import { type ComponentProps, type ReactNode, useEffect, useId } from 'react';
import { Icon } from './icon';
import { NotificationButton } from './notification-button';
import { Popover, usePopoverContext } from './popover/popover';
import { PopoverContent } from './popover/popover-content';
import type { PopoverOptions } from './popover/use-popover';
import { fillUnderWhite } from './readable-colors';

/** The answer is one of its buttons, so it has no close button of its own. */
export const WarningPopover = (props: PopoverOptions & { children?: ReactNode }) => (
  <Popover showDefaultCloseButton={false} {...props} />
);

/**
 * The panel and its border share one colour. It goes through `fillUnderWhite` first because the
 * text and the icon on it are white.
 */
export function WarningPopoverContent(props: Omit<ComponentProps<typeof PopoverContent>, 'intentOverrides'>) {
  const theme = useTheme();
  const color = fillUnderWhite(theme, theme.otherColor('warningBackground'));
  // `role` stands before the spread, so a caller may give another one. The colours stand after it
  // and always win, which is why the props leave `intentOverrides` out.
  return <Panel role="alertdialog" {...props} intentOverrides={{ backgroundColor: color, borderColor: color }} />;
}

/** Beside the warning sign stand the description and the buttons. */
export const WarningPopoverBody = ({ children }: { children?: ReactNode }) => (
  <Body>
    <Icon iconId="vki-warning" size={26} color="white" />
    <Column>{children}</Column>
  </Body>
);

export function WarningPopoverDescription({ children }: { children?: ReactNode }) {
  const { setDescriptionId } = usePopoverContext();
  const id = useId();
  // The popover's context learns the id once the text is mounted and loses it on removal, so it
  // does not go on naming an element that is gone.
  useEffect(() => {
    setDescriptionId(id);
    return () => setDescriptionId(undefined);
  }, [id]);
  return <div id={id}>{children}</div>;
}

export const WarningPopoverButtons = styled.div`
  display: flex;
  justify-content: flex-end;
  gap: 8px;
`;

/**
 * The doubled `&&` makes these rules more specific than the button's own, whichever style sheet
 * comes later.
 */
export const WarningPopoverButton = styled(NotificationButton)`
  && {
    width: auto;
    height: 26px;
    padding: 0 10px;
    border: 1px solid rgba(255, 255, 255, 0.55);
    border-radius: 4px;
  }
`;

/**
 * A window 300px wide gives 290px; from 370px on the width stays at 360px.
 */
const Panel = styled(PopoverContent)`
  max-width: min(360px, calc(100vw - 10px));
  color: white;
`;

const Body = styled.div`
  display: flex;
  gap: 12px;
`;

/**
 * Without `min-width: 0` a long word would push the column out of the panel.
 */
const Column = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 10px;
  min-width: 0;
`;
