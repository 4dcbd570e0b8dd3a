/*
 * Adds to a class with open recordings the lists of their datasets, subjects, tags and regions.
 * The members read openedRecordings directly or through datasets, so they keep no state of their
 * own beyond what MobX caches for the computed ones. Subjects pass through one private list that
 * still has duplicates, which each caller removes or keeps as it needs.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { type SubjectDescriptor, subjectNameMatches } from 'libs/chart-dataset/subject-descriptor';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { distinctTags, type Tag } from 'libs/chart-dataset/tags';
import { arraysContainSameObjects } from 'libs/observable-extensions/custom-comparers';
import type { Constructor } from 'libs/varn-mixins/constructor';
import type { Recording } from 'libs/varn-recordings/recording';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { computed } from 'mobx';

const haveSameRegions = (a: readonly ReadonlyRegion[], b: readonly ReadonlyRegion[]): boolean =>
  arraysContainSameObjects(a, b);

interface HasRecordings {
  readonly openedRecordings: readonly Recording[];
}

/** Answers questions over all open recordings, in their order. Of equal things the first one is kept. */
export const withRecordingsMetadata = <Base extends Constructor<HasRecordings>>(BaseClass: Base) => {
  abstract class WithRecordingsMetadata extends BaseClass {
    get datasets(): readonly Dataset[] {
      return this.openedRecordings.map(({ dataset }) => dataset);
    }

    @computed get allSubjectSets(): readonly SubjectSet[] {
      return this.openedRecordings.flatMap(({ id: recordingId, dataset }) =>
        dataset.subjects.items.map(subject => new SubjectSet({ recordingId, subject })),
      );
    }
    @computed get allSubjects(): readonly SubjectDescriptor[] {
      return distinct(this.subjectsOfAll, (a, b) => a.equals(b));
    }
    /**
     * Counts a subject once for each recording it is in, so this can be larger than the length of
     * allSubjects.
     */
    get numberOfSubjects(): number {
      return this.subjectsOfAll.length;
    }
    getAllSubjectDisplayNames(): readonly string[] {
      // Subjects with an empty name are left out, whatever their display name is.
      const names = this.subjectsOfAll.filter(({ name }) => name !== '').map(({ displayName }) => displayName);
      return distinct(names, subjectNameMatches);
    }
    /**
     * Finds channels by the name of the subject, so an equal name in another recording counts too.
     * Each id comes with the dataset it was found in.
     */
    getAllSubjectChannels(subject: SubjectDescriptor): { id: SignalId; dataset: Dataset }[] {
      return this.datasets.flatMap(dataset =>
        dataset.subjects.getSubjectChannels(subject.name).map(({ id }) => ({ id, dataset })),
      );
    }

    getAllTags(includeSubjectsAndChannels: boolean): readonly Tag[] {
      return distinctTags(
        this.datasets.flatMap(({ metadata }) => metadata.getTags(undefined, includeSubjectsAndChannels)),
      );
    }

    /**
     * While the comparer finds old and new list equal, observers are not told of a change,
     * although flatMap makes a new array each time.
     */
    @computed({ equals: haveSameRegions }) get allRegions(): readonly ReadonlyRegion[] {
      return this.datasets.flatMap(dataset => getDatasetRegions(dataset).allRegions);
    }
    get hasRegions(): boolean {
      return this.datasets.some(({ regions }) => regions.allRegions.length > 0);
    }
    getRegion(regionId: string): ReadonlyRegion | undefined {
      return this.allRegions.find(({ id }) => id === regionId);
    }

    private get subjectsOfAll(): SubjectDescriptor[] {
      return this.datasets.flatMap(({ subjects }) => subjects.items);
    }
  }
  return WithRecordingsMetadata;
};

/**
 * Keeps an item when the first one equal to it is itself. For a, b, a the indices found are 0, 1,
 * 0, so the third is dropped. An item must equal itself, or it is lost.
 */
const distinct = <T>(items: readonly T[], areEqual: (a: T, b: T) => boolean): T[] =>
  items.filter((item, index) => items.findIndex(other => areEqual(item, other)) === index);
