import { useTheme } from 'libs/varn-styled-components';
import type { ReactNode } from 'react';
import { Glyph } from './glyph';
import { IconOnlyButton } from './inline-help';
import { Popover } from './popover/popover';
import { PopoverTrigger } from './popover/popover-trigger';
import { PopoverDialog, type PopoverDialogIntent } from './popover-dialog';

interface InlineTipProps {
  intent: PopoverDialogIntent;
  title: string;
  tooltip: string;
  children?: ReactNode;
}

const looks = {
  standard: ['vki-info-circle', 'accent'],
  info: ['vki-info-circle', 'accent'],
  warning: ['vki-warning', 'warning'],
  error: ['vki-cross-circle', 'danger'],
} as const;

/** An icon that opens more about itself. */
export function InlineTip({ intent, title, tooltip, children }: InlineTipProps) {
  const [iconId, color] = looks[intent];
  return (
    <Popover>
      <PopoverTrigger asChild>
        <IconOnlyButton type="button" title={tooltip} aria-label={tooltip}>
          <Glyph iconId={iconId} style={{ color: useTheme().otherColor(color), fontSize: 18 }} />
        </IconOnlyButton>
      </PopoverTrigger>
      <PopoverDialog intent={intent} title={title}>
        {children}
      </PopoverDialog>
    </Popover>
  );
}
