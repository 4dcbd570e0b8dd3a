import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { shorterFirst } from 'libs/chart-dataset/tags';
import { Tags } from 'libs/components/tags/tags';
import type { UITag } from 'libs/components/tags/ui-tag';
import { localise } from 'libs/localisation/localise';
import { generateUUID } from 'libs/utility/uuid';
import type { Groups } from 'libs/varn-groups/groups';
import { observer } from 'mobx-react-lite';

interface GroupInputControlProps {
  groups: Groups | undefined;
  subject: SubjectDescriptor;
  /** For a subject whose recording may still be on its way. */
  onceThere?: (step: () => unknown) => void;
}

/** The groups that a subject is in. A new name makes a new group. */
export const GroupInputControl = observer(function GroupInputControl({
  groups,
  subject,
  onceThere = step => step(),
}: GroupInputControlProps) {
  if (!groups) return null;
  const { savedGroups } = groups;
  const isMember = ({ subjects }: (typeof savedGroups)[number]) => subjects.some(member => member.equals(subject));
  const toTag = ({ name }: { name: string }, index: number): UITag => ({ id: `${name} ${index}`, name, type: 'GROUP' });
  const own = savedGroups.filter(isMember);

  const add = async (name: string) => {
    if (!savedGroups.some(group => group.name === name)) {
      await groups.uaCreateGroup({ groupId: generateUUID(), name, showProperties: false });
    }
    await groups.savedGroups.find(group => group.name === name)?.uaAddSubjectToGroup(subject);
  };
  return (
    <Tags
      tags={own.map(toTag)}
      suggestedTags={shorterFirst(savedGroups.filter(group => !isMember(group))).map(toTag)}
      placeholder={localise('subject-control-set.group.placeholder', 'Add subject to group(s)')}
      onAdd={({ name }) => onceThere(() => add(name))}
      onDelete={index => onceThere(() => own[index]?.uaRemoveSubjectFromGroup(subject))}
    />
  );
});
