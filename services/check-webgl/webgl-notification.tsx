/*
 * Tells the user that the display lacks the graphics support needed, with a link to a help page,
 * in the colours of the theme.
 */
import Hyperlink from 'libs/components/hyperlink';
import { getTextFamilyFromWeight } from 'libs/components/text/text';
import { kSupportUrlBase } from 'libs/varn-config';
import styled from 'libs/varn-styled-components';

export const WebGLNotification = () => (
  <Message>
    This display does not support the graphics technology used by Tarvix.{' '}
    <Hyperlink href={`${kSupportUrlBase}help-message-v2.html`}>Learn more</Hyperlink>
  </Message>
);

/**
 * Can stand below its user, as it is read only on rendering.
 */
const Message = styled.div`
  padding: 6px;
  background: ${({ theme }) => theme.webGlMessageBackground};
  color: ${({ theme }) => theme.foreground};
  font-family: ${getTextFamilyFromWeight('bold')};

  & a {
    color: inherit;
    font: inherit;
  }
`;
