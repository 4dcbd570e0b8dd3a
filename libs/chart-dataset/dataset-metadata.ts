import { isoDateTime, list, object, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { userAction } from 'libs/undohistory/index';
import { nameOfRecording } from 'libs/varn-recordings/wished-names';
import { DateTime } from 'luxon';
import { observable, observableRef } from 'mobx';
import type { Dataset } from './dataset';
import { requireRecordingOfDataset } from './recording-lookup';
import { AddRecordingTagAction, RemoveRecordingTagAction } from './recording-tag-actions';
import type { SubjectDescriptor } from './subject-descriptor';
import { makeTag, type Tag, TagSchema, tagsAreEqual } from './tags';

/** Under this name users search for signals without a subject. */
const kUnassignedSubjectTagName = 'not set';

/** What is known of a recording besides its data. */
@persistableClass('DatasetMetadata')
export class DatasetMetadata extends Persistable {
  /** From when recordings had names beside those of their files. */
  @varnSerializable({ previousNames: ['name'] }) @observable accessor legacyName = '';
  /** Replaced at every change, never changed in place. */
  @varnSerializable(list(object(TagSchema))) @observableRef accessor tags: readonly Tag[] = [];
  @varnSerializable(isoDateTime(DateTime)) @observableRef accessor createdDate: DateTime = DateTime.now();
  private dataset: Dataset | undefined;

  setDependencies(dataset: Dataset): void {
    this.dataset = dataset;
  }

  /** That of the recording. */
  get name(): string {
    return nameOfRecording(this.dataset?.id ?? '') || this.legacyName;
  }

  get numberOfBlocks(): number {
    return this.dataset?.blocks.length ?? 0;
  }

  /** With the flag also tags that stand for subjects, their signals, and what annotations are tagged with. */
  getTags(subject: SubjectDescriptor | undefined, includeSubjectsAndChannels: boolean): Tag[] {
    if (!includeSubjectsAndChannels || !this.dataset) return [...this.tags];
    const { subjects, annotations } = this.dataset;
    return [
      ...this.tags,
      ...(subject ? [subject] : subjects.items).map(({ name }) =>
        makeTag(name || kUnassignedSubjectTagName, 'SUBJECT'),
      ),
      ...subjects
        .getSubjectChannels(subject?.name)
        .map(({ displayName, id }) => makeTag(displayName, 'CHANNEL', id.zorbelId)),
      ...(annotations.unwrapOrUndefined()?.allTags ?? []),
    ];
  }

  addTag(tag: Tag): void {
    if (!this.tags.some(existing => tagsAreEqual(existing, tag))) this.tags = [...this.tags, tag];
  }
  removeTag(tag: Tag): void {
    this.tags = this.tags.filter(existing => !tagsAreEqual(existing, tag));
  }

  @userAction uaAddTag(tag: Tag) {
    return new AddRecordingTagAction({ recording: this.requireRecording(), inputs: { tag } });
  }
  @userAction uaRemoveTag(tag: Tag) {
    return new RemoveRecordingTagAction({ recording: this.requireRecording(), inputs: { tag } });
  }

  private requireRecording() {
    if (!this.dataset) throw new Error('The tags belong to no dataset yet');
    return requireRecordingOfDataset(this.dataset);
  }
}
