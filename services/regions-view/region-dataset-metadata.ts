/*
 * Answers for a region's dataset with the name and tags of its recording, looked up at each
 * access, and with a fixed block count of one. The simple tag edits do nothing, while their ua
 * counterparts throw.
 */
import { DatasetMetadata } from 'libs/chart-dataset/dataset-metadata';
import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import type { Tag } from 'libs/chart-dataset/tags';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';

/** That of the recording, which cannot be changed through it. */
export class RegionDatasetMetadata extends DatasetMetadata {
  /**
   * Neither of these two shows up in name, which is overridden to give the recording's.
   */
  readonly defaultName = 'Region Dataset';
  readonly userGivenName = '';

  constructor(private readonly region: ReadonlyRegion) {
    super();
    this.setDependencies(region.dataset);
  }

  private get source(): DatasetMetadata {
    return this.region.dataset.metadata;
  }
  override get name(): string {
    return this.source.name;
  }
  override get tags(): readonly Tag[] {
    return this.source.tags;
  }
  override get numberOfBlocks(): number {
    return 1;
  }
  override getTags(subject: SubjectDescriptor | undefined, includeSubjectsAndChannels: boolean): Tag[] {
    return this.source.getTags(subject, includeSubjectsAndChannels);
  }

  /**
   * Empty, so that the call does not reach the recording's tags.
   */
  override addTag(): void {}
  override removeTag(): void {}
  override uaAddTag(): never {
    throw new Error('not implemented');
  }
  override uaRemoveTag(): never {
    throw new Error('not implemented');
  }
}
