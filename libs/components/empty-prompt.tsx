/** What an empty view says. */
import styled from 'libs/varn-styled-components';
import { getTextFamilyFromWeight } from './text/text';

/**
 * The theme's font size must carry its unit: `10px` there gives text of 16px here.
 */
export const EmptyPrompt = styled.div`
  display: flex;
  flex: 1;
  align-items: center;
  justify-content: center;
  box-sizing: border-box;
  width: 100%;
  height: 100%;
  padding: 0 16px;
  color: ${({ theme }) => theme.textColor(2)};
  font-family: ${getTextFamilyFromWeight('extralight')};
  font-size: calc(1.6 * ${({ theme }) => theme.fontSize});
  line-height: 1.4;
`;

/**
 * Centres the lines of a text that wraps, which centring the span as a whole does not.
 */
export const PromptSpan = styled.span`
  text-align: center;
`;
