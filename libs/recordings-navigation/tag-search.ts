/** Which subjects a list of tags finds, and what of them. */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { getTagsOfType, type Tag, tagsContainSubset } from 'libs/chart-dataset/tags';
import type { Groups } from 'libs/varn-groups/groups';

type SavedGroups = Pick<Groups, 'savedGroups'>;

/**
 * The members of a group that is searched for are found whatever else is searched for. All others need every tag; regions
 * with all the region tags have to lie on a signal that is searched for. Without a subject the whole recording is meant.
 */
export function subjectContainedInSearch(
  dataset: Dataset,
  groups: SavedGroups,
  subject: SubjectDescriptor | undefined,
  searchTags: readonly Tag[],
): boolean {
  if (searchTags.length === 0) return true; // without a look at the tags, which change with every annotation
  const groupNames = getTagsOfType(searchTags, 'GROUP').map(({ name }) => name);
  const candidates = subject ? [subject] : dataset.subjects.items;
  const isInGroup = groups.savedGroups.some(
    group =>
      groupNames.includes(group.name) && group.subjects.some(member => candidates.some(one => one.equals(member))),
  );
  if (isInGroup) return true;
  return (
    tagsContainSubset(dataset.metadata.getTags(subject, true), searchTags) &&
    dataset.signals.hasChannelsCorrespondingToRegions(searchTags)
  );
}

/** Nothing for one that is not found. */
export function intersectSubjectSetWithTags(
  dataset: Dataset,
  { recordingId, subject }: SubjectSet,
  groups: SavedGroups,
  tags: readonly Tag[],
): SubjectSet | undefined {
  if (!subjectContainedInSearch(dataset, groups, subject, tags)) return undefined;
  const channels = getTagsOfType(tags, 'CHANNEL').map(({ name }) => name);
  return new SubjectSet({ recordingId, subject, channels: channels.length > 0 ? channels : undefined });
}

/** Those of other recordings drop out. */
export function intersectSubjectSetsWithTags(
  datasets: readonly Dataset[],
  subjectSets: readonly SubjectSet[],
  groups: SavedGroups,
  tags: readonly Tag[],
): SubjectSet[] {
  const byId = new Map(datasets.map(dataset => [dataset.id, dataset]));
  return subjectSets.flatMap(subjectSet => {
    const dataset = byId.get(subjectSet.recordingId);
    return (dataset && intersectSubjectSetWithTags(dataset, subjectSet, groups, tags)) ?? [];
  });
}
