import { kSupportUrlBase } from 'libs/varn-config';
import styled from 'libs/varn-styled-components';
import { ErrorBoundary } from './error-boundary';
import Hyperlink from './hyperlink';
import { Icon } from './icon';
import { StyledText } from './text/styled-text';
import { Text } from './text/text';

/** What a popup shows in place of content that failed. */
export const PopoverError = ({ error }: { error: Error }) => (
  <Place role="alert">
    <Icon iconId="vki vki-warning" size={26} />
    <div>
      <StyledText styleName="Subtitle">Unexpected Error</StyledText>
      <Text weight="semibold">{error.name}</Text>
      <StyledText styleName="Paragraph">{error.message}</StyledText>
      <Hyperlink href={kSupportUrlBase}>Please contact your Brennick support representative</Hyperlink>
    </div>
  </Place>
);

export const PopoverErrorBoundary = ({ children }: { children?: React.ReactNode }) => (
  <ErrorBoundary errorComponent={error => <PopoverError error={error} />} logFunc={text => console.error(text)}>
    {children}
  </ErrorBoundary>
);

const Place = styled.div`
  display: flex;
  gap: 12px;
  max-width: 360px;
  padding: 16px;

  & > .vki,
  & > :first-child {
    color: ${({ theme }) => theme.otherColor('warning')};
  }
`;
