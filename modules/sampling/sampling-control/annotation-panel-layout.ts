/** How the panels that add and edit an annotation are laid out: they take each other's place. */
import styled from 'libs/varn-styled-components';

export const Panel = styled.div`
  display: flex;
  flex-direction: column;
  gap: 8px;
`;

export const Line = styled.div`
  display: flex;
  align-items: center;
  gap: 8px;
`;
