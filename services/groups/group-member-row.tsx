import { ListButton } from 'libs/components/list/components/list-button';
import { ListButtonCell, ListRow, ListTitleAndSubtitleCell } from 'libs/components/list/components/list-row';
import type { Group } from 'libs/varn-groups/group';
import { observer } from 'mobx-react-lite';
import type { ComponentProps } from 'react';

interface GroupMemberRowProps extends Pick<ComponentProps<typeof ListTitleAndSubtitleCell>, 'indentType'> {
  group: Group;
  member: Group['subjects'][number];
  removeTitle: string;
}

/** A subject of a group, with the button that takes it out. */
export const GroupMemberRow = observer(({ group, member, indentType, removeTitle }: GroupMemberRowProps) => (
  <ListRow rowHeight="single-line" onlyShowButtonsOnHover aria-label={member.displayName}>
    <ListTitleAndSubtitleCell titleText={member.displayName} indentType={indentType} />
    <ListButtonCell
      content={
        <ListButton
          icon="vki-remove"
          title={removeTitle}
          intent="destructive"
          onClick={() => void group.uaRemoveSubjectFromGroup(member)}
        />
      }
    />
  </ListRow>
));
