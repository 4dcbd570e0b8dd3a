/** Containers on which the contents of popups are built. The popup itself draws ground, border and shadow. */
import styled from 'libs/varn-styled-components';

/** A popup hands these on; none of them is an attribute. */
const ofPopup = ['close', 'padding', 'model', 'closeDropdown'];

export const PopupContent = styled.div.withConfig({
  shouldForwardProp: name => !ofPopup.includes(name),
})<{ close?: unknown }>`
  position: relative;
  display: flex;
  flex-direction: column;
  box-sizing: border-box;
  min-width: 0;
`;

export const StyledPopupContent = styled(PopupContent)`
  padding: 12px;
  color: ${({ theme }) => theme.textColor(3)};
  font-size: ${({ theme }) => theme.fontSize};
  line-height: 1.4;
`;
