/*
 * Derives the regions that match a list of search tags. The tags and the recordings are the
 * observable state; a set of regions is computed from them for each kind of tag, and regionResults
 * keeps the regions that are in each set that counts. Only the tags are marked for saving, so the
 * recordings have to be handed in, by the constructor or by setDependencies, and until then the
 * results are empty.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { getTagsOfType, type Tag, TagSchema, type TagType, tagsAreEqual } from 'libs/chart-dataset/tags';
import { list, object, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { action, computed, observableRef } from 'mobx';
import { allRegionsOf, datasetsOf, type RecordingsWithRegions } from './regions-of-recordings';

/**
 * Membership goes by object identity, so the sets must hold the same region objects that
 * allRegions gives.
 */
type Regions = ReadonlySet<ReadonlyRegion>;

/** How signals without a subject are offered. */
const kNoSubject = 'not set';

/**
 * Finds regions in all recordings of the project by tags. Of the tags of one kind a region needs one; it needs one of each kind
 * that is searched for. Without tags nothing is found.
 */
@persistableClass('RegionSearchModel')
export class RegionSearchModel extends Persistable {
  /** Replaced at every change, never changed in place. */
  @varnSerializable(list(object(TagSchema))) @observableRef accessor searchTags: readonly Tag[] = [];
  @observableRef private accessor recordings: RecordingsWithRegions | undefined;

  constructor(searchTags: readonly Tag[] = [], recordings?: RecordingsWithRegions) {
    super();
    this.searchTags = searchTags;
    this.recordings = recordings;
  }
  @action setDependencies(recordings: RecordingsWithRegions): void {
    this.recordings = recordings;
  }

  /** Also one that is there already. */
  addTag(tag: Tag): void {
    this.setSearchTags([...this.searchTags, tag]);
  }
  removeTag(tag: Tag): void {
    // Drops each tag that is equal, so one that was added twice is gone after one call.
    this.setSearchTags(this.searchTags.filter(other => !tagsAreEqual(other, tag)));
  }
  /**
   * Adding and removing both end here. The reference alone is observed, so pushing to the old
   * array would leave the computed results stale.
   */
  @action setSearchTags(tags: readonly Tag[]): void {
    this.searchTags = tags;
  }

  get regionSearchTags(): readonly Tag[] {
    return getTagsOfType(this.searchTags, 'REGION');
  }
  get annotationSearchTags(): readonly Tag[] {
    return getTagsOfType(this.searchTags, 'ANNOTATION');
  }
  get channelSearchTags(): readonly Tag[] {
    return getTagsOfType(this.searchTags, 'CHANNEL');
  }
  get subjectSearchTags(): readonly Tag[] {
    return getTagsOfType(this.searchTags, 'SUBJECT');
  }
  get generalSearchTags(): readonly Tag[] {
    return getTagsOfType(this.searchTags, 'GENERAL');
  }
  get recordingSearchTags(): readonly Tag[] {
    return getTagsOfType(this.searchTags, 'RECORDING');
  }

  @computed get regionResults(): readonly ReadonlyRegion[] {
    // Functions instead of sets, so that a kind nobody searches for is not computed.
    const kinds: [TagType, () => Regions][] = [
      ['REGION', () => this.resultsFromRegionTags],
      ['ANNOTATION', () => this.resultsFromAnnotationTags],
      ['CHANNEL', () => this.resultsFromChannelTags],
      ['SUBJECT', () => this.resultsFromSubjectTags],
      ['GENERAL', () => this.resultsFromGeneralTags],
      ['RECORDING', () => this.resultsFromRecordingTags],
    ];
    // A kind without tags is left out altogether. Its set would be empty and, as a region must be
    // in each set, would rule out every region. The set is wrapped in an array because flatMap
    // takes one level off.
    const results = kinds.flatMap(([kind, find]) => (getTagsOfType(this.searchTags, kind).length > 0 ? [find()] : []));
    // Needed because every() is true for an empty list: without this line a search without tags
    // would return all regions.
    if (results.length === 0) return [];
    // If the region tags find a and b and the channel tags find b and c, only b is left. The order
    // is that of allRegions.
    return this.allRegions.filter(region => results.every(regions => regions.has(region)));
  }

  @computed get resultsFromRegionTags(): Regions {
    return new Set(
      this.allRegions.filter(({ tagsIncludingType }) => haveCommonTag(tagsIncludingType, this.regionSearchTags)),
    );
  }
  /** Annotations are found by their names as well. All regions of their recordings count, wherever they lie. */
  @computed get resultsFromAnnotationTags(): Regions {
    return this.regionsOfRecordings(({ annotations }) =>
      haveCommonTag(annotations.unwrapOrUndefined()?.allTags ?? [], this.annotationSearchTags),
    );
  }
  @computed get resultsFromChannelTags(): Regions {
    // Channels are matched by display name alone. The signal must still be in the recording and
    // also belong to the region; the same name elsewhere in the recording is not enough.
    const names = this.channelSearchTags.map(({ name }) => name);
    return new Set(
      this.allRegions.filter(region =>
        region.dataset.signals.all.some(
          ({ displayName, id }) => names.includes(displayName) && region.containsSignal(id),
        ),
      ),
    );
  }
  @computed get resultsFromSubjectTags(): Regions {
    // The union over the subjects searched for; a region found for two of them is in the set once.
    return new Set(this.subjectSearchTags.flatMap(({ name }) => [...this.getRegionsContainingSubject(name)]));
  }
  @computed get resultsFromGeneralTags(): Regions {
    // Compared with tags of any type, whereas the recording search narrows them to type RECORDING
    // first.
    return this.regionsOfRecordings(dataset => haveCommonTag(allTagsOf(dataset), this.generalSearchTags));
  }
  @computed get resultsFromRecordingTags(): Regions {
    return this.regionsOfRecordings(dataset =>
      haveCommonTag(getTagsOfType(allTagsOf(dataset), 'RECORDING'), this.recordingSearchTags),
    );
  }

  getRegionsContainingSubject(subject: string): Regions {
    // The label for signals without a subject leads to two lookups, and a match in either is
    // enough.
    const names = subject === kNoSubject ? [subject, ''] : [subject];
    return new Set(
      this.allRegions.filter(region =>
        names.some(name =>
          region.dataset.subjects.getSubjectChannels(name).some(({ id }) => region.containsSignal(id)),
        ),
      ),
    );
  }

  private get allRegions(): readonly ReadonlyRegion[] {
    return this.recordings ? allRegionsOf(this.recordings) : [];
  }
  private regionsOfRecordings(matches: (dataset: Dataset) => boolean): Regions {
    // The recordings are tested first, so that matches runs once for each of them and not again
    // for each region.
    const datasets = this.recordings ? datasetsOf(this.recordings).filter(matches) : [];
    return new Set(this.allRegions.filter(({ dataset }) => datasets.includes(dataset)));
  }
}

/**
 * True asks for the tags of subjects and channels too, so a recording can be found by those.
 */
const allTagsOf = ({ metadata }: Dataset): readonly Tag[] => metadata.getTags(undefined, true);

/**
 * False when either list is empty, so a recording without tags never matches.
 */
const haveCommonTag = (tags: readonly Tag[], wanted: readonly Tag[]): boolean =>
  tags.some(tag => wanted.some(other => tagsAreEqual(tag, other)));
