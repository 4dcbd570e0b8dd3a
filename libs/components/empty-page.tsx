/** A view that has nothing to show yet: what belongs there, and the ways by which it comes there, each with its button. */
import { Glyph } from 'libs/components/glyph';
import { getTextFamilyFromWeight } from 'libs/components/text/text';
import styled from 'libs/varn-styled-components';
import type { ReactNode } from 'react';

interface EmptyPageProps {
  title: string;
  /** Of `EmptyPageStep`. */
  children?: ReactNode;
}

export const EmptyPage = ({ title, children }: EmptyPageProps) => (
  <Page role="region" aria-label={title}>
    <Steps>
      <Title>{title}</Title>
      {children}
    </Steps>
  </Page>
);

interface EmptyPageStepProps {
  icon: string;
  iconColor?: string;
  title: string;
  text: string;
  /** The button that does it. */
  children: ReactNode;
}

export const EmptyPageStep = ({ icon, iconColor, title, text, children }: EmptyPageStepProps) => (
  <Step>
    <Glyph iconId={icon} style={{ marginTop: 4, color: iconColor, fontSize: 26 }} />
    <Words>
      <strong>{title}</strong>
      <span>{text}</span>
    </Words>
    {children}
  </Step>
);

/** Where there is no room for all of it, it can be scrolled. */
const Page = styled.div`
  display: flex;
  flex: 1;
  box-sizing: border-box;
  width: 100%;
  height: 100%;
  padding: 16px;
  overflow: auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

const Steps = styled.div`
  display: flex;
  flex-direction: column;
  gap: 24px;
  box-sizing: border-box;
  width: 560px;
  max-width: 100%;
  margin: auto;
`;

const Title = styled.div`
  color: ${({ theme }) => theme.textColor(3)};
  font-family: ${getTextFamilyFromWeight('light')};
  font-size: 21px;
  text-align: center;
`;

const Step = styled.div`
  display: flex;
  align-items: flex-start;
  gap: 20px;
  color: ${({ theme }) => theme.otherColor('accentHigh')};
`;

const Words = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 6px;
  min-width: 0;
  color: ${({ theme }) => theme.textColor(1)};
  line-height: 1.45;

  & > strong {
    color: ${({ theme }) => theme.textColor(4)};
    font-family: ${getTextFamilyFromWeight('medium')};
    font-size: 14px;
    font-weight: inherit;
  }
`;
