import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { Persistable, persistableClass } from 'libs/persistence';
import { chartViewsOf, type ListedRecordings } from 'libs/recordings-navigation/recordings-list-options';
import { requireExists } from 'libs/utility/assert';
import type { Group } from 'libs/varn-groups/group';
import type { Groups } from 'libs/varn-groups/groups';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModel } from 'libs/varn-project/project-model';
import type { ProjectRecording } from 'libs/varn-project/recording-interfaces';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { compareStructural, reaction } from 'mobx';
import { GroupPropertiesModel } from './group-properties-model';

/** Gives the views of groups their project, and takes subjects that no recording has any more out of the groups. */
@persistableClass('GroupsProjectModel')
export class GroupsProjectModel extends Persistable implements ProjectModel {
  readonly groupProperties = new GroupPropertiesModel();
  private openProject: FullProject | undefined;
  private stopPruning: (() => void) | undefined;

  onCreate(project: FullProject): void {
    this.openProject = requireFullProject(project);
    this.init();
  }

  onZorbelLoadComplete(project: FullProject): void {
    this.onCreate(project);
  }

  get project(): FullProject {
    if (!this.openProject) throw new Error();
    return this.openProject;
  }
  get groupsOrThrow(): Groups {
    return requireExists(this.openProject?.groups, 'Unable to get groups');
  }
  get allGroups(): readonly Group[] {
    return this.groupsOrThrow.savedGroups;
  }

  init(): void {
    const { project } = this;
    const recordings = project.recordings as object as ListedRecordings;
    this.groupProperties.init(project.groups, recordings, chartViewsOf(project));
    this.stopPruning?.();
    this.stopPruning = reaction(
      () => knownSubjects(project)?.map(({ name }) => name),
      names => names && this.pruneMembers(names),
      { fireImmediately: true, equals: compareStructural },
    );
  }

  setActiveGroup(group: Group | undefined): void {
    this.groupsOrThrow.setActiveGroup(requireExists(group, 'Unable to find group'));
    getUIStore()?.showGroupPropertiesInSidebar?.();
  }

  dispose(): void {
    this.stopPruning?.();
  }

  /** Not an action of the user, and never undone. */
  private pruneMembers(names: readonly string[]): void {
    for (const group of this.allGroups) {
      group.setSubjects(group.subjects.filter(member => names.some(name => member.nameMatches(name))));
    }
  }
}

/**
 * Nothing while a recording is not open: its subjects are unknown, and would be lost for good. Recordings that were deleted
 * may come back until the project closes, so that theirs still count.
 */
function knownSubjects({
  setupComplete,
  recordings,
  recordingsToDelete,
}: FullProject): SubjectDescriptor[] | undefined {
  const { recordingHolders, allSubjects } = recordings;
  if (!setupComplete || !recordingHolders.every(({ recording }) => recording)) return undefined;
  return [...allSubjects, ...[...recordingsToDelete].flatMap(({ recording }) => subjectsOf(recording))];
}

const subjectsOf = (recording: ProjectRecording | undefined): readonly SubjectDescriptor[] =>
  (recording?.dataset as { subjects?: { items: readonly SubjectDescriptor[] } } | undefined)?.subjects?.items ?? [];
