/*
 * Builds datasets for tests from substitutes that keep little and mostly answer with nothing.
 * `MockDataset` puts them together into the state that a real `Dataset` takes, all under one id.
 * The substitutes extend the real classes, so whatever they do not override still runs the real
 * code. Members set to `refuse` are those that these substitutes do not stand in for.
 */
import { Dataset } from 'libs/chart-dataset/dataset';
import { DatasetMetadata } from 'libs/chart-dataset/dataset-metadata';
import { makeDeltaStart } from 'libs/chart-dataset/dataset-parts';
import { DatasetPersistState } from 'libs/chart-dataset/dataset-persist';
import type { DatasetSubjects } from 'libs/chart-dataset/dataset-subjects';
import { DatasetSysHolder } from 'libs/chart-dataset/dataset-sys-holder';
import type { Signals } from 'libs/chart-dataset/signals';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { SubjectsCollection } from 'libs/chart-dataset/subjects-collection';
import type { Tag } from 'libs/chart-dataset/tags';
import { SignalCalculations } from 'libs/signal-calculation/signal-calculations';
import { Result } from 'libs/utility/result';
import type { Annotation } from 'libs/varn-annotations/annotation';
import { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import { DatasetRegions } from 'libs/varn-regions/dataset-regions';
import type { Recordings } from 'services/device-recording/recordings';
import { vi } from 'vitest';
import { MockDatasetSys } from './mock-engine';
import { MockDatasetSubjects, MockSignals } from './mock-signals';
import { refuse, withoutUserActions } from './substitute';

/** Has what is added, in that order, and none at any place in the recording. */
@withoutUserActions
export class MockAnnotations extends StandardAnnotations {
  override add(annotation: Annotation): Annotation {
    // Stored directly under its id, without what the real `add` may do besides. A second
    // annotation with the same id replaces the first.
    this.items.set(annotation.id, annotation);
    return annotation;
  }
  override get active(): undefined {
    return undefined;
  }
  override get mostRecentlyAddedAnnotation(): undefined {
    return undefined;
  }
  override at(index: number): Annotation | undefined {
    // The index counts in the order of adding, from 0. Past the end the answer is undefined.
    return [...this.items.values()][index];
  }
  override getAnnotationsInRange(): Annotation[] {
    return [];
  }
  override getRightMostAnnotationInRange(): undefined {}
  /**
   * A field is set only after the base constructor has run. A call from within that constructor
   * would still reach the real method.
   */
  override create = refuse;
  override createAt = refuse;
  override init(): void {}
  override deleteAnnotation(): void {}
  override setActive(): void {}
}

/** None, whatever is added. */
@withoutUserActions
export class MockRegions extends DatasetRegions {
  override setDependencies(): void {}
  override dispose(): void {}
  override addRegion(): void {}
  override updateRegionPosition(): void {}
  override setActiveRegion(): void {}
  override findRegionsInRange(): [] {
    return [];
  }
  override findRegionsAtPosition(): [] {
    return [];
  }
  override createRegionFromSelection = refuse;
  override createRegion = refuse;
  override createRegionOnChannel = refuse;
  override createRegionAcrossChannels = refuse;
  override deleteRegion = refuse;
  override getRegion = refuse;
  override getRegionRange = refuse;
  override cloneTo = refuse;
  override addRegionToCollections = refuse;
}

/** None, whatever is added. */
export class MockSignalCalculations extends SignalCalculations {
  override onCreate(): void {}
  override setDependencies(): void {}
  override async onZorbelLoadComplete(): Promise<void> {}
  override async completeEffects(): Promise<void> {}
  /**
   * Reports success without a value, so callers that check for an error go on as after a real
   * update.
   */
  override async requestUpdate(): Promise<Result<unknown>> {
    return Result.ok(undefined);
  }
  override add(): void {}
  override remove(): void {}
  override clone(): void {}
  override dispose(): void {}
  override at = refuse;
  override createFromDefinition = refuse;
}

/** Answers for signals and subjects too, as if it were a whole dataset. */
@withoutUserActions
export class MockDatasetMetadata
  extends DatasetMetadata
  implements
    Pick<DatasetSubjects, 'collection' | 'multiSubject' | 'allChannelsSubject' | 'tagsCommonToAllSubjects'>,
    Pick<Signals, 'find' | 'hasChannelsCorrespondingToRegions'>
{
  /**
   * The two spies lie over the methods of a real collection. `add` stores nothing and `get` gives
   * undefined until a test sets an answer, but both record their calls.
   */
  readonly collection = Object.assign(new SubjectsCollection(), {
    add: vi.fn<SubjectsCollection['add']>(),
    get: vi.fn<SubjectsCollection['get']>(),
  });
  readonly tagsCommonToAllSubjects = [];
  readonly subjects: readonly SubjectDescriptor[];

  constructor(
    readonly id = 'Dataset',
    channelSubjects: readonly SubjectDescriptor[] = [new SubjectDescriptor(), new SubjectDescriptor()],
    private readonly blocks = 1,
    readonly multiSubject = false,
    readonly allChannelsSubject = new SubjectDescriptor('Subject'),
    readonly regions = new DatasetRegions(),
    readonly annotations = new MockAnnotations(),
  ) {
    // The fields declared in the parameters are assigned only when this returns, so during the
    // base constructor `numberOfBlocks` would give undefined.
    super();
    this.legacyName = 'My Dataset';
    // A descriptor given for several channels is kept once. The comparison is by identity: two
    // descriptors with the same name both stay.
    this.subjects = [...new Set(channelSubjects)];
  }

  /**
   * Fixed, whatever `id` and `legacyName` say.
   */
  override get name(): string {
    return 'MockDatasetMetadata';
  }
  override get numberOfBlocks(): number {
    return this.blocks;
  }
  override setDependencies(): void {}
  getDefaultChannelName(channelId: string): string {
    // Ids count from 0 and names from 1: "0" gives "Channel 1" and "4" gives "Channel 5". An id
    // that does not start with a number gives "Channel NaN".
    return `Channel ${Number.parseInt(channelId, 10) + 1}`;
  }
  addChannel(): undefined {}
  find(): undefined {}
  hasChannelsCorrespondingToRegions(): boolean {
    return true;
  }
  getSubjectChannels = refuse;
  getChannelName = refuse;
}

/** What the recordings of a project answer together. */
export const makeDatasetsMetadata = (tags: readonly Tag[]) =>
  ({
    // Hands out the very array that was passed in, not a copy.
    getAllTags: () => tags,
    numberOfSubjects: 1,
    getAllSubjectDisplayNames: () => ['Subject'],
    getAllSubjectChannels: () => [],
    allRegions: [],
    hasRegions: false,
  }) satisfies Partial<Recordings>;

/** A dataset all of whose parts are substitutes. */
export class MockDataset extends Dataset {
  constructor(id = 'Dataset') {
    // Built before `super`, which needs it. Metadata, holder and engine dataset all get the same
    // id, so that lookups by id agree.
    const state = new DatasetPersistState(
      new MockDatasetMetadata(id),
      new MockDatasetSubjects(),
      new MockSignals(),
      new MockSignalCalculations(),
      new MockRegions(),
      new MockAnnotations(),
      makeDeltaStart(),
      new DatasetSysHolder(id, new MockDatasetSys(id)),
    );
    super(state);
    // `MockSignals` wants the dataset itself, and `this` cannot be used before `super` has
    // returned. The signals made above only fill the place until then.
    state.signals = new MockSignals(undefined, undefined, this);
  }
}
