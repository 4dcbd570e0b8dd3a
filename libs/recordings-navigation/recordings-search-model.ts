/*
 * Holds the tags of a recordings search and gathers the ones to suggest. Reads and edits both
 * check the list's persistState on the spot: when it is set, the list's searches keep the tags,
 * otherwise a local array does.
 */
import { type Tag, tagsAreEqual } from 'libs/chart-dataset/tags';
import { action, observableRef } from 'mobx';
import type { RecordingsListModel } from './recordings-list-model';

/** What stands in the search box above a list of recordings. */
export class RecordingsSearchModel {
  @observableRef private accessor ownTags: readonly Tag[] = [];

  constructor(private readonly list: RecordingsListModel) {}

  get anyAreSampling(): boolean {
    return this.list.recordings.allRecordings.some(({ isSampling }) => isSampling);
  }

  get searchTags(): readonly Tag[] {
    return this.list.persistState ? this.list.searches.searchTags : this.ownTags;
  }

  @action addTag(tag: Tag): void {
    if (this.list.persistState) this.list.searches.uaAddSearchTag(tag);
    else this.ownTags = [...this.ownTags, tag];
  }
  @action deleteTag(index: number): void {
    // The array is observed by reference, so an edit must replace it. Deleting index 1 of [a, b,
    // c] assigns a new [a, c].
    if (this.list.persistState) this.list.searches.uaDeleteSearchTag(index);
    else this.ownTags = this.ownTags.toSpliced(index, 1);
  }

  /** Those of the recordings, then the groups. */
  getAllTagSuggestions(exclude: readonly Tag[] = []): Tag[] {
    const { options } = this.list;
    return [...options.tagsFromDatasets(), ...options.tagsFromSavedGroups()].filter(
      tag => !exclude.some(other => tagsAreEqual(other, tag)),
    );
  }
}
