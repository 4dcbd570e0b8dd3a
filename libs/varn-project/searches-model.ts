import {
  getTagsOfType,
  type Tag,
  TagSchema,
  type TagType,
  TagZodSchema,
  tagSetsMatch,
  tagsAreEqual,
} from 'libs/chart-dataset/tags';
import { supplyCurrentModels } from 'libs/legacy-serialiser/current-models';
import { list, object, objectNoRefs, Persistable, persistableClass, varnSerializable } from 'libs/persistence';
import { UntrackedUserAction, untrackedUserAction, userAction } from 'libs/undohistory';
import type { NameChange } from 'libs/undohistory/name-keepers';
import { followNamesInChoices } from 'libs/undohistory/named-choices';
import { type ActiveSearch, getSearchLabel, SearchDescriptor } from 'libs/varn-searches/search-descriptor';
import { action, computed, observable, observableRef, observableShallow } from 'mobx';
import { z } from 'zod';
import { DeleteSearchAction, SaveSearchAction } from './actions/search-actions';
import { getProject, getProjectOrThrow } from './project-access';

const kAllRecordings = 'ALL SESSIONS';

@persistableClass('SearchImpl')
export class SearchImpl extends Persistable {
  @varnSerializable(list(object(TagSchema))) @observableRef accessor tags: readonly Tag[];

  constructor(tags: readonly Tag[] = []) {
    super();
    this.tags = tags;
  }

  @computed get name(): string {
    return this.tags.map(({ name }) => name).join(', ');
  }

  equals(other: SearchImpl): boolean {
    return this.name === other.name && tagSetsMatch(this.tags, other.tags);
  }
}

/** What the list of recordings is searched for, and the searches that the user has kept. */
@persistableClass('SearchesModel')
export class SearchesModel extends Persistable {
  @varnSerializable(objectNoRefs()) @observableRef accessor activeSearch = new SearchDescriptor(kAllRecordings);
  /** Of the search that is being typed. */
  @observableShallow accessor searchTags: Tag[] = [];
  @varnSerializable(list(objectNoRefs())) @observableShallow accessor savedSearches: SearchImpl[] = [];
  @observable accessor suppressPopup = false;

  /** Names, or nothing when the search names none; so are the next two. */
  @computed get channelTags(): string[] | undefined {
    return this.namesOf('CHANNEL');
  }
  @computed get regionTags(): string[] | undefined {
    return this.namesOf('REGION');
  }
  @computed get annotationTags(): string[] | undefined {
    return this.namesOf('ANNOTATION');
  }

  @action setActiveSearch(search: ActiveSearch): void {
    this.activeSearch = new SearchDescriptor(search);
    this.searchTags = [];
  }

  @action setSearchTags(tags: readonly Tag[]): void {
    this.searchTags = [...tags];
  }
  /** A name that is there already is not added, whatever its type. */
  @action addSearchTag({ name, type, channelId }: Tag): void {
    if (!this.searchTags.some(tag => tag.name === name)) this.searchTags.push({ name, type, channelId });
  }
  @action deleteSearchTag(index: number): void {
    this.searchTags.splice(index, 1);
  }

  isSaved(tags: readonly Tag[]): boolean {
    return this.savedSearches.some(search => tagSetsMatch(search.tags, tags));
  }

  @action save(tags: readonly Tag[]): void {
    if (!this.isSaved(tags)) this.savedSearches.push(new SearchImpl([...tags]));
    this.setActiveSearch(tags);
  }

  /** Only a search with the same tags in the same order. */
  @action delete(tags: readonly Tag[]): void {
    const isSame = (others: readonly Tag[]) =>
      others.length === tags.length && others.every((tag, i) => tagsAreEqual(tag, tags[i] as Tag));
    this.savedSearches = this.savedSearches.filter(search => !isSame(search.tags));
    this.searchTags = this.searchTags.filter(typed => !tags.some(tag => tagsAreEqual(tag, typed)));
  }

  /**
   * While the user works, a search that was deleted stays the active one and finds nothing. Who opens the project later would only
   * see that there are no recordings.
   */
  @action onProjectRead(): void {
    const { isTagsSearch, tags } = this.activeSearch;
    if (isTagsSearch && !this.isSaved(tags)) this.setActiveSearch(kAllRecordings);
  }

  onCreateRecordingSession(): void {
    this.setActiveSearch(kAllRecordings);
  }

  @action onDeleteRegion(names: readonly string[]): void {
    const withoutRegions = (tags: readonly Tag[]) =>
      tags.filter(({ type, name }) => type !== 'REGION' || !names.includes(name));
    this.searchTags = withoutRegions(this.searchTags);
    if (!this.activeSearch.isTagsSearch) return;
    const left = withoutRegions(this.activeSearch.tags);
    this.activeSearch = new SearchDescriptor(left.length > 0 ? left : kAllRecordings);
  }

  @action setSuppressPopup(suppress: boolean): void {
    this.suppressPopup = suppress;
  }

  @untrackedUserAction uaSetActiveSearch(search: ActiveSearch) {
    return new SetActiveSearchAction(this, search);
  }
  /** The search that is being typed is in no history. */
  uaAddSearchTag(tag: Tag): void {
    this.addSearchTag(tag);
  }
  /** May be handed out as a function. */
  readonly uaDeleteSearchTag = (index: number): void => this.deleteSearchTag(index);
  @userAction uaSave(tags: readonly Tag[]) {
    return new SaveSearchAction(getProjectOrThrow(), { tags });
  }
  @userAction uaDelete(tags: readonly Tag[]) {
    return new DeleteSearchAction(getProjectOrThrow(), { tags });
  }

  /** Of what is typed, of the active search, and of the saved ones by their places. */
  get allTags(): Record<string, readonly Tag[]> {
    const { searchTags: typed, activeSearch, savedSearches } = this;
    const saved = savedSearches.map(({ tags }, place) => [place, tags]);
    return { typed, active: activeSearch.tags, ...Object.fromEntries(saved) };
  }
  @action setTagsOf(id: string, tags: readonly Tag[]): void {
    const saved = this.savedSearches[Number(id)];
    if (id === 'typed') this.setSearchTags(tags);
    else if (id === 'active') this.activeSearch = new SearchDescriptor(tags);
    else if (saved) saved.tags = tags;
  }

  private namesOf(type: Tag['type']): string[] | undefined {
    const tags = getTagsOfType(this.searchTags.length > 0 ? this.searchTags : this.activeSearch.tags, type);
    return tags.length > 0 ? tags.map(({ name }) => name) : undefined;
  }
}

export class SetActiveSearchAction extends UntrackedUserAction {
  private readonly search: SearchDescriptor;

  constructor(
    private readonly model: SearchesModel,
    search: ActiveSearch,
  ) {
    super();
    this.search = new SearchDescriptor(search);
  }

  do(): void {
    this.model.setActiveSearch(this.search.activeSearch);
  }
}

const kTagTypes: Partial<Record<NameChange['of'], TagType>> = { group: 'GROUP', 'region type': 'REGION' };

/**
 * Groups and region types are looked for under their new names. Signals and subjects have theirs in each recording alone: one with
 * another name is no longer what was looked for.
 */
followNamesInChoices<readonly Tag[]>({
  key: 'tags of searches',
  schema: z.array(TagZodSchema),
  get: () => getProject()?.searches.allTags ?? {},
  set: (id, tags) => getProject()?.searches.setTagsOf(id, tags),
  rename: (tags, changes) =>
    tags.map(tag => {
      const renamed = changes.find(({ of, from }) => kTagTypes[of] === tag.type && from === tag.name);
      return renamed ? { ...tag, name: String(renamed.to) } : tag;
    }),
});

supplyCurrentModels({ getSearchLabel });
