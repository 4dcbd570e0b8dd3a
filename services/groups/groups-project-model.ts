import type { DatasetSubjects } from 'libs/chart-dataset/dataset-subjects';
import {
  type StoredSubjectDescriptor,
  SubjectDescriptor,
  SubjectDescriptorSchema,
} from 'libs/chart-dataset/subject-descriptor';
import { Persistable, persistableClass } from 'libs/persistence';
import { chartViewsOf } from 'libs/recordings-navigation/recordings-list-options';
import { type NameKeeper, registerNameKeeper, whenNamesAreSettled } from 'libs/undohistory/name-keepers';
import { requireExists } from 'libs/utility/assert';
import type { Group } from 'libs/varn-groups/group';
import type { Groups } from 'libs/varn-groups/groups';
import type { ProjectEvent } from 'libs/varn-project/project-events';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModel } from 'libs/varn-project/project-model';
import type { ProjectRecording } from 'libs/varn-project/recording-interfaces';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { compareStructural, reaction } from 'mobx';
import { recordingsOf } from 'services/device-recording/recordings-of';
import { z } from 'zod';
import { GroupPropertiesModel } from './group-properties-model';

/** Gives the views of groups their project, and takes subjects that no recording has any more out of the groups. */
@persistableClass('GroupsProjectModel')
export class GroupsProjectModel extends Persistable implements ProjectModel {
  readonly groupProperties = new GroupPropertiesModel();
  private openProject: FullProject | undefined;
  private stopPruning: (() => void) | undefined;
  private stopFollowing: (() => void) | undefined;
  private isDisposed = false;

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
    this.groupProperties.init(project.groups, recordingsOf(project), chartViewsOf(project));
    this.stopFollowing?.();
    this.stopFollowing = registerNameKeeper(this.nameKeeper);
  }

  /** Not before what was done is done again: until then, recordings may be away that are coming back. */
  onEvent({ type }: ProjectEvent): void {
    if (type !== 'ProjectDidFullyCreate' && type !== 'ProjectDidFullyLoad') return;
    const { project } = this;
    this.stopPruning?.();
    this.stopPruning = reaction(
      () => namesOfSubjects(project),
      () =>
        whenNamesAreSettled(() => {
          // A project that has closed has no recordings.
          const names = this.isDisposed ? undefined : namesOfSubjects(project);
          if (names) this.pruneMembers(({ name }) => !names.includes(name));
        }),
      { fireImmediately: true, equals: compareStructural },
    );
  }

  setActiveGroup(group: Group | undefined): void {
    this.groupsOrThrow.setActiveGroup(requireExists(group, 'Unable to find group'));
    getUIStore()?.showGroupPropertiesInSidebar?.();
  }

  dispose(): void {
    this.isDisposed = true;
    this.stopPruning?.();
    this.stopFollowing?.();
  }

  /** Answers the members that the groups had which lost some. */
  private pruneMembers(isGone: (member: SubjectDescriptor) => boolean): Members {
    const former: Members = {};
    for (const group of this.allGroups) {
      const left = group.subjects.filter(member => !isGone(member));
      if (left.length === group.subjects.length) continue;
      former[group.id] = group.subjects.map(subject => subject.write());
      group.setSubjects(left);
    }
    return former;
  }

  /** A subject with a new name leaves its groups, and is in them again when the step is undone. */
  private readonly nameKeeper: NameKeeper<Members> = {
    key: 'members of groups',
    schema: z.record(z.string(), z.array(SubjectDescriptorSchema)),
    follow: changes => {
      const names = namesOfSubjects(this.project);
      if (!names) return undefined;
      // No others: while a lost session is restored, recordings may be away that are coming back.
      const left = changes.flatMap(change => (change.of === 'signal' ? change.from.subject : []));
      const former = this.pruneMembers(({ name }) => left.includes(name) && !names.includes(name));
      return Object.keys(former).length > 0 ? former : undefined;
    },
    putBack: former => {
      for (const [groupId, subjects] of Object.entries(former)) {
        this.groupsOrThrow.get(groupId)?.setSubjects(subjects.map(subject => SubjectDescriptor.read(subject)));
      }
    },
  };
}

/** By the id of their group. */
type Members = Record<string, StoredSubjectDescriptor[]>;

/**
 * Nothing while a recording is not open: its subjects are unknown, and would be lost for good. Recordings that were deleted
 * may come back until the project closes, and those of the other mode, one subject for all signals or several, when the user
 * chooses it again: these still count.
 */
function namesOfSubjects({ recordings, recordingsToDelete }: FullProject): string[] | undefined {
  const { recordingHolders, allSubjects } = recordings;
  const deleted = [...recordingsToDelete];
  if (![...recordingHolders, ...deleted].every(({ recording }) => recording)) return undefined;
  const remembered = recordingHolders.flatMap(({ recording }) => subjectsIn(recording)?.rememberedSubjects ?? []);
  const ofDeleted = deleted.flatMap(({ recording }) => subjectsIn(recording)?.items ?? []);
  return [...allSubjects, ...remembered, ...ofDeleted].map(({ name }) => name);
}

type Subjects = Pick<DatasetSubjects, 'items' | 'rememberedSubjects'>;
const subjectsIn = (recording: ProjectRecording | undefined): Subjects | undefined =>
  (recording?.dataset as { subjects?: Subjects } | undefined)?.subjects;
