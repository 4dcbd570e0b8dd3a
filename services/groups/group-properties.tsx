/** The properties view in which a group is named, filled, commented and deleted. */
import { FocusInput } from 'libs/components/focus-input';
import { Row, Rows, RowValue } from 'libs/components/forms/form-rows';
import { ListContainer } from 'libs/components/list/components/list-row';
import { StandardButton } from 'libs/components/standard-buttons';
import { UILabel } from 'libs/components/text/label';
import { StyledText } from 'libs/components/text/styled-text';
import { TextArea } from 'libs/components/text-area';
import { localise } from 'libs/localisation/localise';
import { compareNames } from 'libs/utility/compare-names';
import { kGroupPropertiesTitle } from 'libs/varn-groups/group';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ActiveGroupModel } from './active-group-model';
import { AddGroupMemberPopup } from './add-group-member-popup';
import { GroupMemberRow } from './group-member-row';
import type { GroupPropertiesModel } from './group-properties-model';

const kLabelWidth = '100px';

export const GroupProperties = observer(function GroupProperties({ model }: { model: GroupPropertiesModel }) {
  const active = model.maybeActiveGroup;
  if (active) return <ActiveGroupProperties key={active.group.id} model={active} />;
  return <StyledText styleName="Paragraph">The group does not exist any more.</StyledText>;
});

const ActiveGroupProperties = observer(function ActiveGroupProperties({ model }: { model: ActiveGroupModel }) {
  const { group } = model;
  const members = group.subjects.toSorted((a, b) => compareNames(a.name, b.name));
  return (
    <Region aria-label={kGroupPropertiesTitle}>
      <Row topAlign>
        <UILabel width={kLabelWidth} verticalAlignment="top" spaceBefore={5}>
          Group name
        </UILabel>
        <RowValue>
          <FocusInput
            autoFocus
            ariaLabel="Group name"
            initialValue={group.name}
            onFocus={event => event.target.select()}
            onValueCommitted={name => model.handleGroupNameChanged(name.trim() || group.name)}
          />
        </RowValue>
      </Row>
      <Row topAlign>
        <UILabel width={kLabelWidth} verticalAlignment="top" spaceBefore={5}>
          Comments
        </UILabel>
        <RowValue>
          <TextArea
            aria-label="Comments"
            value={group.comments}
            onChange={event => void group.uaSetComments(event.target.value)}
          />
        </RowValue>
      </Row>
      <Row>
        <UILabel title="Subjects that are members of the group">
          Group members {members.length > 0 && `(${members.length} ${members.length === 1 ? 'subject' : 'subjects'})`}
        </UILabel>
      </Row>
      <Members listBorderStyle="top-and-bottom" aria-label="Group members">
        {members.length === 0 && (
          <StyledText styleName="Paragraph" overrides={{ alignment: 'center', elementWidth: '100%', intent: 'muted' }}>
            {localise('group-properties.no-subjects', 'There are no subjects in this group')}
          </StyledText>
        )}
        {members.map(member => (
          <GroupMemberRow
            key={members.indexOf(member)} // a subject may be there twice
            group={group}
            member={member}
            indentType="flat-list"
            removeTitle={`Remove '${member.displayName}' from group`}
          />
        ))}
      </Members>
      <Buttons>
        <StandardButton
          text="Add subjects"
          title="Add subjects to this group"
          icon="vki-add"
          showDownArrow
          onClick={() => model.setShowMemberPicker(!model.showMemberPicker)}
          extraContent={<AddGroupMemberPopup model={model} />}
        />
        <StandardButton
          text="Remove all"
          title="Remove all subjects from this group"
          icon="vki-trash"
          intent="destructive"
          onClick={() => void group.uaRemoveAllSubjects()}
        />
      </Buttons>
      <Buttons>
        <StandardButton
          text="Delete group"
          title="Delete this group"
          icon="vki-trash"
          intent="destructive"
          onClick={() => model.handleGroupDeleted()}
        />
      </Buttons>
    </Region>
  );
});

const Region = styled(Rows).attrs({ role: 'region' })``;

const Members = styled(ListContainer)`
  min-height: 56px;
  max-height: 240px;
`;

const Buttons = styled.div`
  display: flex;
  justify-content: flex-end;
  gap: 8px;
`;
