import { Vertical } from 'libs/components/forms/form-layout';
import { ListIconCell, ListRow, ListTitleAndSubtitleCell } from 'libs/components/list/components/list-row';
import type { AuditHistoryAction } from 'libs/varn-project/audit-history';
import { useTheme } from 'libs/varn-styled-components';
import { auditActionIconDisplayInfo } from './history-rows';

interface AuditActionRowProps {
  action: AuditHistoryAction;
  /** They lie over the rows. */
  containerHasScrollbars: boolean;
}

/** An action of an earlier session. */
export function AuditActionRow({ action, containerHasScrollbars }: AuditActionRowProps) {
  const theme = useTheme();
  const { name, description, _typeId_ } = action;
  const { color, className } = auditActionIconDisplayInfo(action, theme);
  return (
    <Vertical>
      <ListRow
        disabled
        onlyShowButtonsOnHover
        rowHeight="normal"
        title={`${name}\n${description}`}
        aria-label={name}
        aria-controls={_typeId_}
        style={{ paddingRight: containerHasScrollbars ? 10 : undefined }}
      >
        <ListIconCell iconID={className} color={color} indentType="grouped-list" />
        <ListTitleAndSubtitleCell
          titleText={name}
          subtitleText={description}
          titleColor={theme.textColor(2)}
          subtitleColor={theme.textColor(1)}
        />
      </ListRow>
    </Vertical>
  );
}
