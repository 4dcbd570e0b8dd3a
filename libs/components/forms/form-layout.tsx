/** Boxes that share out the room of a form. */
import styled from 'libs/varn-styled-components';

/** Its own items may become smaller than their content. */
export const FlexBase = styled.div`
  display: flex;
  flex: 1;
  min-height: 0;
`;

export const Horizontal = styled.div`
  display: flex;
  flex-direction: row;
  align-items: center;
`;

export const Vertical = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  width: 100%;
`;

export const Spacer = styled.div.withConfig({ shouldForwardProp: name => name !== 'flex' })<{ flex?: number }>`
  flex: ${({ flex = 1 }) => flex};
`;

export const FixedBasisSpacer = styled.div.withConfig({
  shouldForwardProp: name => name !== 'flexBasis',
})<{ flexBasis?: number }>`
  flex: 0 0 ${({ flexBasis = 10 }) => flexBasis}px;
`;

export const CenteredContent = styled.div`
  display: flex;
  flex: 1;
  align-items: center;
  justify-content: center;
`;
