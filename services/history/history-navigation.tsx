/** The list of what was done to the project, the latest first. A row's menu takes the project back or forward to it. */
import { ContextMenu } from 'libs/components/context-menu/context-menu';
import {
  ListContainer,
  ListHeaderRow,
  ListIconCell,
  ListRow,
  ListTitleAndSubtitleCell,
} from 'libs/components/list/components/list-row';
import { VirtualRows } from 'libs/components/list/components/virtual-rows';
import { StyledText } from 'libs/components/text/styled-text';
import type { UndoHistory } from 'libs/undohistory/undo-history';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { AuditActionRow } from './audit-action-row';
import { actionIconDisplayInfo, getContextMenu } from './history-rows';
import { getWorkspaceProject } from './project-history';

/**
 * Exact for the rows of this session, which get it as rowHeight; an estimate for the header and
 * the earlier actions, which have heights of their own.
 */
const kRowHeight = 38;

export const HistoryNavigation = observer(function HistoryNavigation() {
  // State and not a ref: the element exists after the first render, and setting it causes a second
  // one in which VirtualRows receives it.
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  const { actionsHistory: history, auditHistory } = getWorkspaceProject() ?? {};
  const count = history?.actions.length ?? 0;
  const earlier = auditHistory?.actions ?? [];
  // Earlier actions alone are enough to show the list, even if nothing was done in this session.
  if (!history || count + earlier.length === 0) {
    return <StyledText styleName="Paragraph">Nothing has been done in this project yet.</StyledText>;
  }
  const headerRows = earlier.length > 0 ? 1 : 0;
  // One run of indexes covers three parts. With three actions and one earlier action, rows 0 to 2
  // show actions 2, 1 and 0, row 3 is the header and row 4 shows earlier[0]. Keys count from the
  // oldest, here "action 3" down to "action 1", so a row keeps its key when a new action moves it
  // down.
  return (
    <Well ref={setScroller} aria-label="History">
      <VirtualRows
        count={count + headerRows + earlier.length}
        estimatedHeight={kRowHeight}
        keyOf={index => (index < count ? `action ${count - index}` : `earlier ${index - count}`)}
        renderRow={index => {
          if (index < count) return <ActionRow history={history} index={count - 1 - index} />;
          if (index === count) return <ListHeaderRow headerTitle="Earlier actions" />;
          // index - count is 1 for the first row below the header, which gives the last element of
          // the array. With two earlier actions the rows take elements 1 and 0.
          const action = earlier[earlier.length - (index - count)];
          return <AuditActionRow action={action} containerHasScrollbars={false} />;
        }}
        scroller={scroller}
      />
    </Well>
  );
});

/**
 * An observer of its own, so a change in one action need not redraw the whole list. index is the
 * place in history.actions, not the row number.
 */
const ActionRow = observer(function ActionRow({ history, index }: { history: UndoHistory; index: number }) {
  const theme = useTheme();
  // The history can become shorter before the list has redrawn, so the index may point past its
  // end. The hook stands above that exit because React needs the same hooks in each render.
  const action = history.actions[index];
  if (!action) return null;
  const { shortDescription, longDescription, blockUndoRedo } = action;
  const { position } = history.getActionState(index);
  // Actions that were taken back stay in the list as "future" and get the text colour of level 0;
  // done ones keep the default colour.
  const isDone = position === 'past';
  const { color, className } = actionIconDisplayInfo(action, isDone, theme);
  const textColor = isDone ? undefined : theme.textColor(0);
  return (
    <ContextMenu items={() => getContextMenu(history, position, index, false)}>
      <ListRow
        rowHeight={kRowHeight}
        isSelected={index === history.currentPositionIndex}
        title={[shortDescription, longDescription, blockUndoRedo].filter(Boolean).join('\n')}
        aria-label={shortDescription}
      >
        <ListIconCell iconID={className} color={color} indentType="grouped-list" />
        <ListTitleAndSubtitleCell
          titleText={shortDescription}
          subtitleText={longDescription}
          titleColor={textColor}
          subtitleColor={textColor}
        />
      </ListRow>
    </ContextMenu>
  );
});

/**
 * Lets the list shrink to the height that is left, so that it scrolls itself; VirtualRows gets
 * this element as its scroller.
 */
const Well = styled(ListContainer)`
  flex: 1;
  min-height: 0;
`;
