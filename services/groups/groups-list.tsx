import { ListButton } from 'libs/components/list/components/list-button';
import {
  ListButtonCell,
  ListContainer,
  ListExpansionCell,
  ListRow,
  ListTitleAndSubtitleCell,
} from 'libs/components/list/components/list-row';
import { kOncePerGesture } from 'libs/components/presses';
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { getTextColorFromIntent } from 'libs/components/text/text';
import { compareNames } from 'libs/utility/compare-names';
import type { Group } from 'libs/varn-groups/group';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { GroupMemberRow } from './group-member-row';
import { kGroupsPanelTitle } from './groups-interfaces';
import type { GroupsProjectModel } from './groups-project-model';

interface GroupsProps {
  model: GroupsProjectModel;
}

/** The tab in the sidebar. */
export const GroupsPanel = observer(function GroupsPanel({ model }: Partial<GroupsProps>) {
  if (!model) return null;
  return (
    <Panel aria-label={kGroupsPanelTitle}>
      <GroupsList model={model} />
      <ButtonLine>
        <StandardButton
          {...kOncePerGesture}
          text="New group"
          title="Create new group"
          aria-label="Create new group"
          icon="vki-add"
          onClick={() => void model.groupsOrThrow.uaCreateGroup()}
        />
      </ButtonLine>
    </Panel>
  );
});

const GroupsList = observer(function GroupsList({ model }: GroupsProps) {
  const groups = model.allGroups.toSorted((a, b) => compareNames(a.name, b.name));
  return (
    <Well aria-label="Groups">
      {groups.length === 0 && (
        <StyledText styleName="Paragraph" overrides={{ leftIndent: 8, intent: 'muted' }}>
          No groups have been created in this project.
        </StyledText>
      )}
      {groups.map(group => (
        <GroupRows key={group.id} model={model} group={group} />
      ))}
    </Well>
  );
});

const GroupRows = observer(function GroupRows({ model, group }: GroupsProps & { group: Group }) {
  const theme = useTheme();
  const [isExpanded, setIsExpanded] = useState(false);
  const members = group.subjects;
  const edit = () => model.setActiveGroup(group);
  return (
    <>
      <ListRow
        onlyShowButtonsOnHover
        isSelected={model.groupProperties.maybeActiveGroup?.group === group}
        aria-label={group.name}
        onClick={edit}
      >
        <ListExpansionCell
          isExpanded={isExpanded}
          showTriangle={members.length > 0}
          ariaLabel={`Members of ${group.name}`}
          onClick={event => {
            event.stopPropagation();
            setIsExpanded(!isExpanded);
          }}
        />
        <ListTitleAndSubtitleCell
          titleText={group.name}
          subtitleText={members.length === 1 ? '1 subject' : `${members.length} subjects`}
          subtitleColor={getTextColorFromIntent('info', theme)}
        />
        <ListButtonCell
          content={<ListButton icon="vki-propspanel-outline" title="Edit this group" intent="info" onClick={edit} />}
        />
      </ListRow>
      {isExpanded &&
        members
          .toSorted((a, b) => (a.name < b.name ? -1 : 1))
          .map(member => (
            <GroupMemberRow
              key={members.indexOf(member)} // a subject may be there twice
              group={group}
              member={member}
              indentType="expanded-children"
              removeTitle="Remove this subject from this group"
            />
          ))}
    </>
  );
});

const Panel = styled.section`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 8px;
  min-height: 0;
`;

const Well = styled(ListContainer)`
  flex: 1;
  min-height: 0;
`;

const ButtonLine = styled.div`
  display: flex;
  flex: none;
  justify-content: flex-end;
`;
