/** Takes the place of a window's content when the program cannot go on: what happened, to which projects, and what can be done. */
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import { getOsDocumentPath, isProductionBuild } from 'libs/varn-config';
import styled from 'libs/varn-styled-components';
import { Message, MessageWrapper } from 'libs/varn-styled-components/message';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { type ErrorAction, exportLogAction, openSupportAction } from './error-actions';

export interface ErrorScreenProps {
  title: string;
  /** What was being done; lines. */
  description?: readonly string[];
  /** What went wrong; lines. */
  details: readonly string[];
  projectPaths?: string | readonly string[];
  /** In place of asking support for help and exporting the logs. */
  actions?: readonly ErrorAction[];
  /** Above what went wrong. */
  children?: ReactNode;
}

export const ErrorScreen = observer(function ErrorScreen(props: ErrorScreenProps) {
  const { title, description = [], details, projectPaths, actions, children } = props;
  const paths = projectPaths === undefined ? [] : [projectPaths].flat();
  return (
    <MessageWrapper role="alert">
      <Column>
        <StyledText styleName="LargeTitle" role="heading" aria-level={1} overrides={{ lineHeightInEm: 1.2 }}>
          {title}
        </StyledText>
        {!actions && (
          <Line>
            {localise(
              'error-screen.ErrorScreen.attach',
              'Attach exported logs to your support request. Exported logs can be found at ${0}',
              getOsDocumentPath(),
            )}
          </Line>
        )}
        {description.length > 0 && <Line>{description.join('\n')}</Line>}
        {paths.length > 0 && (
          <Line>
            {localise(
              'error-screen.ErrorScreen.path',
              'Error${0} associated with project${0}: ${1}',
              paths.length > 1 ? 's' : '',
              paths.map(path => `‘${path}’`).join(', '),
            )}
          </Line>
        )}
        {children}
        <Details tabIndex={0}>
          <StyledText styleName="Paragraph">
            {details.join('\n') || localise('error-screen.default-message', 'Unknown error')}
          </StyledText>
        </Details>
        <Actions>
          {(actions ?? [openSupportAction(), exportLogAction()]).map(({ text, icon, disabled, onClick }) => (
            <StandardButton
              key={text}
              size="large"
              intent="info"
              text={text}
              icon={icon}
              disabled={disabled?.()}
              onClick={() => void onClick()}
            />
          ))}
        </Actions>
      </Column>
    </MessageWrapper>
  );
});

/** For an error that no view has caught. Developers also see where it comes from. */
export function VarnErrorComponent({ error }: { error: Error }) {
  const stack = isProductionBuild() ? undefined : error.stack;
  return (
    <ErrorScreen
      title={localise('error-screen.VarnErrorComponent.title', 'An unexpected error occurred')}
      details={[error.message, stack].flatMap(text => text?.split('\n') ?? [])}
    />
  );
}

const Column = styled(Message)`
  display: flex;
  flex-direction: column;
  gap: 10px;
  box-sizing: border-box;
  width: 720px;
  max-height: 100%;
  padding: 24px 4px; /* room for the focus rings, which the scroll area would cut */
  overflow: auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

const Line = (props: { children: string }) => (
  <Words styleName="Paragraph" overrides={{ intent: 'muted' }} {...props} />
);

const Words = styled(StyledText)`
  overflow-wrap: anywhere;
  white-space: pre-wrap;
`;

const Details = styled.div`
  min-height: 60px;
  padding: 2px 12px 8px;
  overflow: auto;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 4px;
  background: ${({ theme }) => theme.backgroundColor(2)};
  overflow-wrap: anywhere;
  white-space: pre-wrap;
  user-select: text;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}

  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('button')}
  }
`;

const Actions = styled.div`
  display: flex;
  flex-wrap: wrap;
  gap: 8px;
  margin-top: 10px;
`;
