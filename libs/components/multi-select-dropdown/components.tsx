/** The face of the controls that drop down a choice: a wide button with the current text and an arrow. */
import styled from 'libs/varn-styled-components';
import { Button } from '../button';
import { Icon } from '../icon';
import { getTextFamilyFromWeight } from '../text/text';

/** A popup placed inside opens at the button. */
export const DropdownButton = styled(Button)`
  position: relative;
  flex-direction: row;
  align-items: center;
  width: 100%;
  min-width: 0;
  min-height: 0;
  height: 26px;
  border: 1px solid ${({ theme }) => theme.uiColor(0)};
  border-radius: 4px;
  background: ${({ theme }) => theme.backgroundColor(0)};
  box-shadow: inset 0 -1px 0 ${({ theme }) => theme.fieldBaseline};
  color: ${({ theme }) => theme.textColor(3)};
  font-family: ${getTextFamilyFromWeight('regular')};
  text-transform: none;

  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('dropdown')}
    text-decoration: none;
  }
`;

export const DropdownButtonName = styled.span`
  flex: 1;
  min-width: 0;
  overflow: hidden;
  line-height: 1.4;
  text-align: left;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

export const DropdownArrow = styled(Icon)`
  justify-content: center;
  width: 15px;
  margin-left: 5px;
  color: ${({ theme }) => theme.chevron};

  && {
    font-size: 1.1em;
  }
`;

/** Of the popups that such a button opens, at each side, in pixels. */
export const kPopupPadding = 5;
