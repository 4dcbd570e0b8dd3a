/** How one piece of help is laid out: a title, and an entry for each thing that can be done. */

import { kMarkContrast, readable } from 'libs/color/readable';
import { Icon } from 'libs/components/icon';
import { StyledText } from 'libs/components/text/styled-text';
import { Text } from 'libs/components/text/text';
import styled, { useTheme } from 'libs/varn-styled-components';

/** It is made to show on the ground it stands on. */
export const kHelpIconFontColor = 'rgb(64, 155, 234)';

interface HelpItem {
  /** The name of a gesture, such as "click" or "drag-horizontal". */
  icon?: string;
  /** A key that is held, such as "ctrl". */
  shortcut?: string;
  content: string;
}

interface HelpContentProps {
  title: string;
  content: readonly HelpItem[];
}

export function HelpContent({ title, content }: HelpContentProps) {
  const isPlainText = content.length === 1 && !content[0].icon && !content[0].shortcut;
  const Section = isPlainText ? HelpSingleSection : HelpSection;
  return (
    <HelpContainer>
      <StyledText styleName="Subtitle">{title}</StyledText>
      <HelpInnerContainer>
        {content.map(({ icon, shortcut, content: text }) => (
          <Section key={`${icon} ${shortcut} ${text}`}>
            {(icon || shortcut) && (
              <HelpImageSpace>
                {shortcut && (
                  <HelpShortcut>
                    {shortcut.toUpperCase()}
                    {icon && '+'}
                  </HelpShortcut>
                )}
                {icon && <HelpIcon iconId={`vki-event-${icon}`} />}
              </HelpImageSpace>
            )}
            <StyledText
              styleName="ParagraphSmall"
              overrides={{ relativeSize: -2, alignment: isPlainText ? 'left' : 'center', lineHeightInEm: 1.3 }}
            >
              {text}
            </StyledText>
          </Section>
        ))}
      </HelpInnerContainer>
    </HelpContainer>
  );
}

export const DefaultContent = () => (
  <DefaultContentDiv>
    <HelpIcon iconId="vki-event-makeselection" />
    <Text alignment="center" lineHeightInEm={1.3}>
      Move the mouse over an item to learn more about it.
    </Text>
  </DefaultContentDiv>
);

export function HelpIcon({ iconId }: { iconId: string }) {
  return <Icon iconId={iconId} size={34} color={useHelpColor()} />;
}

const useHelpColor = (): string => readable(kHelpIconFontColor, useTheme().backgroundColor(5), kMarkContrast);

export const DefaultContentDiv = styled.div`
  display: flex;
  flex-direction: column;
  align-items: center;
  gap: 6px;
`;

export const HelpContainer = styled.div`
  display: flex;
  flex: 1; /* titles stand at the same height in the panel, however much is below them */
  flex-direction: column;
  overflow: hidden;
`;

export const HelpInnerContainer = styled.div`
  display: flex;
`;

export const HelpSection = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  align-items: center;
  min-width: 0;
  padding: 0 4px;
`;

export const HelpSingleSection = styled(HelpSection)`
  align-items: flex-start;
  margin-top: 3px;
  padding: 0;
`;

export const HelpImageSpace = styled.div`
  display: flex;
  align-items: center;
  height: 46px;
`;

export const HelpShortcut = styled.span`
  color: ${({ theme }) => readable(kHelpIconFontColor, theme.backgroundColor(5))};
  font: 12px UIFontbold, sans-serif;
`;
