import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import type { AppError } from 'libs/varn-state/ui-store';
import styled from 'libs/varn-styled-components';
import { Message, MessageWrapper } from 'libs/varn-styled-components/message';

interface ErrorScreenProps {
  title: string;
  description?: readonly string[];
  details: readonly string[];
  projectPaths?: string | readonly string[];
}

/** Takes the place of the window's content when the program cannot go on with the project. */
export function ErrorScreen({ title, description = [], details, projectPaths = [] }: ErrorScreenProps) {
  const paths = [projectPaths].flat();
  return (
    <MessageWrapper role="alert">
      <Message>
        <StyledText styleName="LargeTitle">{title}</StyledText>
        {description.map(line => (
          <StyledText key={line} styleName="Paragraph">
            {line}
          </StyledText>
        ))}
        {paths.length > 0 && (
          <StyledText styleName="Paragraph">
            {localise(
              'error-screen.ErrorScreen.path',
              'Error${0} associated with project${0}: ${1}',
              paths.length > 1 ? 's' : '',
              paths.map(path => `‘${path}’`).join(', '),
            )}
          </StyledText>
        )}
        <Details>
          {details.length > 0 ? details.join('\n') : localise('error-screen.default-message', 'Unknown error')}
        </Details>
      </Message>
    </MessageWrapper>
  );
}

export const LoadErrorScreen = ({ error }: { error: AppError }) => <ErrorScreen {...error} />;

/** For an error that escaped the views. */
export const AppErrorScreen = ({ error, projectPath }: { error: Error; projectPath?: string }) => (
  <ErrorScreen
    title={localise('error-screen.VarnErrorComponent.title', 'An unexpected error occurred')}
    details={getErrorDetails(error)}
    projectPaths={projectPath}
  />
);

export function getErrorDetails({ message, stack }: Error): string[] {
  return [
    localise('app-index.getErrorDetails.context', 'An unexpected error was encountered.'),
    ...(message ? ['', localise('app-index.getErrorDetails.error-message', "Error message: '${0}'", message)] : []),
    ...(stack ? ['', ...stack.split('\n')] : []),
  ];
}

const Details = styled.pre`
  max-height: 40vh;
  margin: 12px 0;
  padding: 12px;
  overflow: auto;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 4px;
  background: ${({ theme }) => theme.listItemBackgroundColor};
  color: ${({ theme }) => theme.textColor(3)};
  font: inherit;
  user-select: text;
  white-space: pre-wrap;
`;
