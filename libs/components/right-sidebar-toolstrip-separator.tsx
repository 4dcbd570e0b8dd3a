import styled from 'libs/varn-styled-components';

/** Parts the tools of different services. */
export const RightSidebarToolsSeparator = styled.div`
  border-bottom: 1px solid ${({ theme }) => theme.chromeBorderColor};
`;
