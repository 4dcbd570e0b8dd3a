import styled from 'libs/varn-styled-components';

export const kMaxNameWidth = 200;

/** The name of an annotation or a region, readable over traces. Its border has the colour of what it names. */
export const NameOverData = styled.div`
  max-width: ${kMaxNameWidth}px;
  padding: 0 5px;
  overflow: hidden;
  border: 1px solid;
  border-radius: 2px;
  background: ${({ theme }) => theme.popupBackground};
  color: ${({ theme }) => theme.textColor(3)};
  font-size: 11px;
  line-height: 14px;
  text-overflow: ellipsis;
  white-space: nowrap;
`;
