/** A warning in place: it fades in and out and keeps its room, so that nothing around it moves. */
import { kUIShortAnimationDuration } from 'app/theme/theme-interfaces';
import styled from 'libs/varn-styled-components';
import { FontIconDiv } from './font-icon-button';
import { StyledText } from './text/styled-text';

interface InlineWarningProps {
  showWarning: boolean;
  messages?: readonly string[];
  title?: string;
  /** Pixels. */
  iconSize?: number;
}

export const InlineWarning = ({ showWarning, messages, title = 'Error', iconSize = 22 }: InlineWarningProps) => (
  <Whole role="status" $isShown={showWarning}>
    {messages && (
      <>
        <InlineWarningIcon iconSize={`${iconSize}px`} />
        <div>
          {title && (
            <StyledText styleName="WarningTitle" overrides={{ lineHeightInEm: 1.25 }}>
              {title}
            </StyledText>
          )}
          {messages.map((message, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two may say the same
            <InlineWarningMessage key={index} message={message} />
          ))}
        </div>
      </>
    )}
  </Whole>
);

export const InlineWarningIcon = ({ iconSize = '22px', className }: { iconSize?: string; className?: string }) => (
  <FontIconDiv iconId="vki-warning" intent="warn" iconSize={iconSize} className={className} />
);

export const InlineWarningMessage = ({ message }: { message: string }) => (
  <StyledText styleName="WarningMessage" overrides={{ lineHeightInEm: 1.4 }}>
    {message}
  </StyledText>
);

const Whole = styled.div<{ $isShown: boolean }>`
  display: flex;
  align-items: flex-start;
  gap: 8px;
  opacity: ${({ $isShown }) => ($isShown ? 1 : 0)};
  visibility: ${({ $isShown }) => ($isShown ? 'visible' : 'hidden')};
  transition:
    opacity ${kUIShortAnimationDuration}s,
    visibility ${kUIShortAnimationDuration}s;
`;
