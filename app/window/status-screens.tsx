/** What fills the window while no project is shown. */
import { StopUnshownStimuli } from 'app/projects/other-runs-notice';
import { BackgroundGrid } from 'libs/components/background-grid';
import { Spinner } from 'libs/components/spinner-new';
import { TarvixLogo } from 'libs/components/tarvix-logo';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import styled, { css, keyframes } from 'libs/varn-styled-components';
import { type ReactNode, useState } from 'react';

export const NoProject = () => (
  <Screen>
    <TarvixLogo size="md" logoType="VerticalRGB" margin="0 0 26px" />
    <StyledText styleName="MessageBody">
      {localise(
        'app.NoProject.project-options',
        'Create, open, or import a project from the File menu to get started!',
      )}
    </StyledText>
  </Screen>
);

interface AwaitingProjectProps {
  title: string;
  message: string;
}

export const AwaitingProject = ({ title, message }: AwaitingProjectProps) => (
  <Screen isLate>
    <Spinner mode="color" sizeInPixels={64} />
    <Heading>
      <StyledText styleName="Title2">{title}</StyledText>
    </Heading>
    <StyledText styleName="MessageBody">{message}</StyledText>
    <Below>
      <StopUnshownStimuli />
    </Below>
  </Screen>
);

/** Keeps its children until they have faded. */
export function FadeOut({ show, children }: { show: boolean; children?: ReactNode }) {
  const [isGone, setIsGone] = useState(!show);
  if (show && isGone) setIsGone(false);
  if (!show && isGone) return null;
  return (
    <Fading $isShown={show} onTransitionEnd={() => !show && setIsGone(true)}>
      {children}
    </Fading>
  );
}

interface ScreenProps {
  /** Mostly the screen is gone before its words could be read. */
  isLate?: boolean;
  children: ReactNode;
}

const Screen = ({ isLate = false, children }: ScreenProps) => (
  <Whole>
    <BackgroundGrid>
      <Column $isLate={isLate}>{children}</Column>
    </BackgroundGrid>
  </Whole>
);

const Whole = styled.div`
  position: absolute;
  inset: 0;
`;

const appear = keyframes`
  from { opacity: 0; }
`;

const Column = styled.div<{ $isLate: boolean }>`
  display: flex;
  flex-direction: column;
  align-items: center;
  justify-content: center;
  height: 100%;
  ${({ $isLate }) => $isLate && css`animation: ${appear} 200ms 500ms backwards;`}
`;

const Heading = styled.div`
  margin: 24px 0 4px;
`;

/** What comes there moves nothing. */
const Below = styled.div`
  height: 0;
  padding-top: 24px;
`;

const Fading = styled.div<{ $isShown: boolean }>`
  position: absolute;
  z-index: 100;
  inset: 0;
  opacity: ${({ $isShown }) => ($isShown ? 1 : 0)};
  pointer-events: ${({ $isShown }) => ($isShown ? 'auto' : 'none')};
  transition: opacity 200ms ease-out;
`;
