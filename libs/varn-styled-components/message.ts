/** The blocks of a message that fills its window. */
import styled from 'styled-components';

/**
 * The percentage height needs a parent with a definite height, and the background needs a theme
 * provider above.
 */
export const MessageWrapper = styled.div`
  display: flex;
  width: 100%;
  height: 100%;
  align-items: center;
  justify-content: center;
  background: ${({ theme }) => theme.background};
`;

/**
 * Its minimum height is a share of the wrapper's height, not of the text.
 */
export const Message = styled.div`
  min-height: 30%;
  max-width: 70%;
  color: ${({ theme }) => theme.lighterTextColor};

  h1 {
    color: ${({ theme }) => theme.lightTextColor};
    font-size: 20px;
    font-weight: 200;
  }
  h2 {
    font-size: 18px;
    font-weight: 200;
  }
  h3 {
    font-weight: normal;
  }
`;
