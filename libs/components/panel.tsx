/** The framed area under a row of tabs, into which the chosen tab's content slides. */
import styled, { css } from 'libs/varn-styled-components';
import { type ComponentType, type RefObject, useRef } from 'react';
import { fadeInFromLeft, fadeInFromRight } from './animations';
import { usePassedOnFocus } from './focus-in-layers';

export const Container = styled.div`
  position: relative;
  display: flex;
  flex: 1;
  flex-direction: column;
  box-sizing: border-box;
  min-height: 0;
  padding: 8px;
  overflow: hidden auto;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 0 4px 4px 4px;
  background: ${({ theme }) => theme.backgroundColor(5)};
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

interface PanelProps<M> {
  component: ComponentType<{ model: M }>;
  model: M;
  appearFromRight?: boolean;
  /** Shared by the panels of one row of tabs. */
  hadFocus: RefObject<boolean>;
}

export function Panel<M>({ component: Content, model, appearFromRight = false, hadFocus }: PanelProps<M>) {
  const container = useRef<HTMLDivElement>(null);
  usePassedOnFocus(container, hadFocus);
  return (
    <SlidingContainer ref={container} role="tabpanel" $appearFromRight={appearFromRight}>
      <Content model={model} />
    </SlidingContainer>
  );
}

const SlidingContainer = styled(Container)<{ $appearFromRight: boolean }>`
  &:focus {
    outline: none;
  }
  & > * {
    animation: ${({ $appearFromRight }) => css`${$appearFromRight ? fadeInFromRight : fadeInFromLeft}`} 300ms ease-out;
  }
`;
