/** What the dialogs of all imports are made of. */

import { Glyph } from 'libs/components/glyph';
import { StyledText } from 'libs/components/text/styled-text';
import { kAppModalHeadingId } from 'libs/varn-state/components/app-modal-access';
import styled, { useTheme } from 'libs/varn-styled-components';
import type { ReactNode } from 'react';

/** Pixels. */
export const kIconSize = 78;

export const ImportContainer = styled.div`
  display: flex;
  flex-direction: column;
  align-items: center;
  box-sizing: border-box;
  width: 100%;
  height: 100%;
  padding: 24px 24px 20px;
`;

export const StatusIcon = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  justify-content: center;
  width: ${kIconSize}px;
  height: ${kIconSize}px;
`;

/** A progress ring, and what stands below it. */
export const ProgressContainer = styled.div`
  display: flex;
  flex: none;
  flex-direction: column;
  align-items: center;
  gap: 6px;
  min-height: ${kIconSize + 20}px;
`;

export function ImportTitle({ children }: { children: string }) {
  return (
    <Lines id={kAppModalHeadingId} title={children}>
      <StyledText
        styleName="Subtitle"
        overrides={{ relativeSize: 3, lineHeightInEm: 1.35, alignment: 'center', elementWidth: '100%', spaceAfter: 0 }}
      >
        {children}
      </StyledText>
    </Lines>
  );
}

/** Long paths break anywhere, and what does not fit ends after three lines. */
const Lines = styled.div`
  display: -webkit-box;
  flex: none;
  width: 100%;
  margin-top: 14px;
  overflow: hidden;
  overflow-wrap: anywhere;
  -webkit-box-orient: vertical;
  -webkit-line-clamp: 3;
`;

export const Details = styled.div`
  flex: none;
  max-width: 100%;
  margin-top: 8px;
  color: ${({ theme }) => theme.textColor(2)};
  line-height: 1.45;
  overflow-wrap: anywhere;
  text-align: center;
`;

/** Grows no further than the dialog. */
export const ErrorDetails = styled(Details)`
  flex: 0 1 auto;
  min-height: 0;
  overflow: auto;
  white-space: pre-line;
  user-select: text;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

/** "loading", "info", "tick", "datawave-1", or a name that is both an icon and a colour of the theme, such as "warning". */
export const getIcon = (type: string): ReactNode => <TypeIcon type={type} />;

function TypeIcon({ type }: { type: string }) {
  const theme = useTheme();
  const [iconId, color] =
    type === 'loading'
      ? ['vki-spin vki-loading-indicator', undefined]
      : type === 'info'
        ? ['vki-info-inverse', theme.otherColor('focus')]
        : [`vki-${type}`, theme.otherColor(type === 'tick' || type === 'datawave-1' ? 'success' : (type as 'warning'))];
  return <Glyph iconId={iconId} style={{ color, fontSize: kIconSize - 1, lineHeight: `${kIconSize + 3}px` }} />;
}
