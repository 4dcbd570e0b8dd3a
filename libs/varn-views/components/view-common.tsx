/** What the headers and toolbars of the main views are made of. */
import { getTextFamilyFromWeight } from 'libs/components/text/text';
import styled from 'libs/varn-styled-components';

export { EmptyPrompt, PromptSpan } from 'libs/components/empty-prompt';

export const kViewHeaderRowHeight = 41;
export const kViewHeaderBackgroundIndex = 6;
export const kViewHeaderSeparatorIndex = 4;
export const kViewIconSize = 26;

export const HeaderContainer = styled.div<{ $paddingBottom?: number }>`
  flex: none;
  padding-bottom: ${({ $paddingBottom = 0 }) => $paddingBottom}px;
  background: ${({ theme }) => theme.backgroundColor(kViewHeaderBackgroundIndex)};
  color: ${({ theme }) => theme.foreground};
`;

/** The line below it is quiet when a toolbar follows. What stands in it may ask how wide it is. */
export const HeaderRow = styled.div<{ $hasToolbar?: boolean }>`
  container-type: inline-size;
  display: flex;
  align-items: center;
  box-sizing: border-box;
  height: ${kViewHeaderRowHeight}px;
  border-bottom: 1px solid
    ${({ theme, $hasToolbar }) => ($hasToolbar ? theme.backgroundColor(9) : theme.uiColor(kViewHeaderSeparatorIndex))};
`;

/** Under the header. What does not fit is cut off. */
export const ViewToolBar = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  overflow: hidden;
  border-bottom: 1px solid ${({ theme }) => theme.uiColor(kViewHeaderSeparatorIndex)};
  background: ${({ theme }) => theme.backgroundColor(kViewHeaderBackgroundIndex)};
`;

/** None where a name would be cut after a letter or two. */
const kWidthOfNames = 'clamp(0px, (100% - 32px) * 1000, 100%)';

/** Takes the room that is left in a row. */
export const Spacer = styled.div`
  flex: 1;
`;

/** A line of which only the last part is seen where there is no room for all: the name of what the view shows. */
export const ViewTitles = styled.div`
  display: flex;
  flex-wrap: wrap;
  align-content: flex-end;
  column-gap: 6px;
  min-width: 0;
  height: ${kViewIconSize}px;
  overflow: hidden;
  font-size: 14px;
  line-height: ${kViewIconSize}px;
  white-space: nowrap;
`;

/** With the icon before it. */
export const ViewTitle = styled.span`
  display: flex;
  align-items: center;
  gap: 8px;
  max-width: ${kWidthOfNames};
  color: ${({ theme }) => theme.textColor(4)};
  font-family: ${getTextFamilyFromWeight('semibold')};

  & > span:last-child {
    overflow: hidden;
    text-overflow: ellipsis;
  }
`;

export const ViewSubtitle = styled.span`
  max-width: ${kWidthOfNames};
  overflow: hidden;
  color: ${({ theme }) => theme.textColor(3)};
  font-family: ${getTextFamilyFromWeight('light')};
  text-overflow: ellipsis;
`;
