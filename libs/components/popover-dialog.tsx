/** A popover whose colours say what it is about: it informs, warns or reports an error, under a title or without one. */
import { FloatingArrow } from '@floating-ui/react';
import type { Theme } from 'app/theme/theme-interfaces';
import styled, { useTheme } from 'libs/varn-styled-components';
import { type ReactNode, useEffect, useId } from 'react';
import { usePopoverContext } from './popover/popover';
import { PopoverContent } from './popover/popover-content';
import { fillUnderWhite } from './readable-colors';

export type PopoverDialogIntent = 'standard' | 'info' | 'warning' | 'error';

interface PopoverDialogProps {
  intent: PopoverDialogIntent;
  title?: ReactNode;
  overlayArrow?: boolean;
  children?: ReactNode;
}

/** The ground of the header, under white text; the whole popover is edged in it. */
function headerColor(theme: Theme, intent: PopoverDialogIntent): string | undefined {
  if (intent === 'standard') return undefined;
  const key = { info: 'accent', warning: 'warningBackground', error: 'danger' } as const;
  return fillUnderWhite(theme, theme.otherColor(key[intent]));
}

interface PopoverOverlayArrowProps {
  intent: PopoverDialogIntent;
  /** Whether the dialog has a header, which the arrow then belongs to when it stands above. */
  title?: boolean;
}

export function PopoverOverlayArrow({ intent, title = false }: PopoverOverlayArrowProps) {
  const { arrowRef, context, placement } = usePopoverContext();
  const theme = useTheme();
  const color = headerColor(theme, intent);
  const isAtHeader = title && placement.startsWith('bottom');
  return (
    <FloatingArrow
      ref={arrowRef}
      context={context}
      width={16}
      height={8}
      strokeWidth={1}
      fill={(isAtHeader && color) || theme.popupBackground}
      stroke={color ?? theme.chromeBorderColor}
      data-intent={intent}
      data-titled={title || undefined}
    />
  );
}

/** Stands in a `Popover` after its trigger, which decides when it is shown. */
export function PopoverDialog({ intent, title, overlayArrow = true, children }: PopoverDialogProps) {
  const theme = useTheme();
  const color = headerColor(theme, intent);
  const hasTitle = title !== undefined;
  return (
    <Panel hasArrow={false} intentOverrides={{ borderColor: color }} data-intent={intent}>
      {overlayArrow && <PopoverOverlayArrow intent={intent} title={hasTitle} />}
      {hasTitle && <Heading color={color}>{title}</Heading>}
      <Column>{children}</Column>
    </Panel>
  );
}

function Heading({ color, children }: { color?: string; children: ReactNode }) {
  const { setLabelId } = usePopoverContext();
  const id = useId();
  useEffect(() => {
    setLabelId(id);
    return () => setLabelId(undefined);
  }, [id]);
  return (
    <Header style={color ? { background: color, color: 'white' } : undefined}>
      <h3 id={id}>{children}</h3>
    </Header>
  );
}

const Panel = styled(PopoverContent)`
  max-width: min(360px, calc(100vw - 10px));
  padding: 0;
`;

const Header = styled.div`
  padding: 7px 34px 7px 14px;
  border-bottom: 1px solid ${({ theme }) => theme.subtleDialogSeparatorColor};
  border-radius: 3px 3px 0 0;
  background: ${({ theme }) => theme.backgroundColor(6)};

  h3 {
    margin: 0;
    font-family: UIFontsemibold, sans-serif;
    font-size: inherit;
    font-weight: 400;
  }
`;

const Column = styled.div`
  display: flex;
  flex-direction: column;
  gap: 8px;
  padding: 12px 14px;
`;
