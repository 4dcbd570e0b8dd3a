/*
 * Draws one action of an earlier session as a disabled list row, with its icon, name and
 * description. The row offers no menu and no click. ReadableRow sets its children back to full
 * opacity, with a doubled class selector so that the rule outweighs a simpler one from ListRow.
 */
import { Vertical } from 'libs/components/forms/form-layout';
import { ListIconCell, ListRow, ListTitleAndSubtitleCell } from 'libs/components/list/components/list-row';
import type { AuditHistoryAction } from 'libs/varn-project/audit-history';
import styled, { useTheme } from 'libs/varn-styled-components';
import { auditActionIconDisplayInfo } from './history-rows';

/**
 * With containerHasScrollbars the row keeps 10 pixels free on the right, so that the text does not
 * run beneath the scrollbar.
 */
interface AuditActionRowProps {
  action: AuditHistoryAction;
  /** They lie over the rows. */
  containerHasScrollbars: boolean;
}

/** An action of an earlier session. */
export function AuditActionRow({ action, containerHasScrollbars }: AuditActionRowProps) {
  const theme = useTheme();
  const { name, description } = action;
  // Unlike for the actions of this session, it is not asked whether the action is done or blocked:
  // the colour is the same for all of these rows.
  const { color, className } = auditActionIconDisplayInfo(action, theme);
  return (
    <Vertical>
      <ReadableRow
        disabled
        onlyShowButtonsOnHover
        rowHeight="normal"
        title={`${name}\n${description}`}
        aria-label={name}
        style={{ paddingRight: containerHasScrollbars ? 10 : undefined }}
      >
        <ListIconCell iconID={className} color={color} indentType="grouped-list" />
        <ListTitleAndSubtitleCell
          titleText={name}
          subtitleText={description}
          titleColor={theme.textColor(2)}
          subtitleColor={theme.textColor(1)}
        />
      </ReadableRow>
    </Vertical>
  );
}

/** It cannot be chosen, but it is there to be read. */
const ReadableRow = styled(ListRow)`
  &&[aria-disabled] > * {
    opacity: 1;
  }
`;
