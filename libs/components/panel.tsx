/** The framed area under a row of tabs, into which the chosen tab's content slides. */
import styled, { css } from 'libs/varn-styled-components';
import type { ComponentType } from 'react';
import { fadeInFromLeft, fadeInFromRight } from './animations';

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
}

export const Panel = <M,>({ component: Content, model, appearFromRight = false }: PanelProps<M>) => (
  <SlidingContainer role="tabpanel" $appearFromRight={appearFromRight}>
    <Content model={model} />
  </SlidingContainer>
);

const SlidingContainer = styled(Container)<{ $appearFromRight: boolean }>`
  & > * {
    animation: ${({ $appearFromRight }) => css`${$appearFromRight ? fadeInFromRight : fadeInFromLeft}`} 300ms ease-out;
  }
`;
