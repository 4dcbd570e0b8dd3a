import styled from 'libs/varn-styled-components';
import SecondaryButton from './secondary-button';

/** Without a ground of its own until the pointer is over it. */
export const SubtleButton = styled(SecondaryButton)`
  background: transparent;
`;
