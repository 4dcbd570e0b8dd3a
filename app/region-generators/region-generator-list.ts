/*
 * Keeps the region generators of a project and the one edit in progress, and carries both through
 * changes of the project. The methods starting with ua only build actions from their inputs; the
 * state itself changes in methods such as setGenerator, addGenerator and deleteGenerator, which
 * put a new array in place of the old. Changes that come from the project, such as new recording
 * ids or signal names, pass through replaceEach, which treats the list and the edit alike. Project
 * events and name changes reach the list only between initialize and dispose.
 */
import { is } from 'libs/factory';
import { IMetadataKeyCache, type MetadataKeyEntry } from 'libs/persistence/metadata-key-cache';
import { ISerializable } from 'libs/persistence/plugin-state';
import { userAction } from 'libs/undohistory/index';
import { type NameChange, type NameKeeper, registerNameKeeper } from 'libs/undohistory/name-keepers';
import { NDimensionalSet } from 'libs/utility/set';
import { getProject, getProjectOrThrow } from 'libs/varn-project/project-access';
import type { ProjectEvent } from 'libs/varn-project/project-events';
import { type FullProject, IProjectPlugin } from 'libs/varn-project/project-interfaces';
import type { HierarchicalPanelAreaModel } from 'libs/varn-properties/models/panel-area-model';
import type { Recording } from 'libs/varn-recordings/recording';
import { othersMayHave } from 'libs/varn-recordings/signals-with-name';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { action, observableRef } from 'mobx';
import { recordingsOf } from 'services/device-recording/recordings-of';
import { z } from 'zod';
import { currentGenerators } from './current-generators';
import { getMetadataKeys } from './generate';
import { DeleteGeneratedRegionAction, ModifyGeneratedRegionAction } from './generated-region-actions';
import { type RegionGenerator, RegionGeneratorSchema, withUniqueName } from './region-generator';
import {
  CreateRegionGeneratorAction,
  DeleteRegionGeneratorAction,
  EditRegionGeneratorAction,
  EnableRegionGeneratorAction,
} from './region-generator-actions';

/** What the editor has not applied yet. */
interface WorkInProgress {
  /**
   * A complete generator with the changes in it, not just the fields that differ, so it can take
   * the place of the one in the list as it is.
   */
  readonly partial: RegionGenerator;
  /** In the list; none for a new generator. */
  readonly index: number | undefined;
  /** The settings of the kinds that the user has switched away from, so that they are there when he comes back. */
  readonly stash: ReadonlyMap<string, RegionGenerator['generatorData']>;
}

/** The region generators of a project, in the order in which they were made, and what its editor is at. */
@is(IProjectPlugin, ISerializable, IMetadataKeyCache)
export class RegionGeneratorList {
  /** Stored: never change it. */
  static readonly uuid = 'ccfe6e12-321d-4939-b1e5-8ec1df4e1e98';
  /** Of the view that is shown or was shown last. */
  static tabs: HierarchicalPanelAreaModel | undefined;

  /** Replaced at every change, as is every generator in it. */
  @observableRef accessor generators: readonly RegionGenerator[] = [];
  /**
   * Observed by reference only: a change is noticed when the whole object is replaced, not when
   * something inside it is altered.
   */
  @observableRef private accessor workInProgress: WorkInProgress | undefined;
  /** Stored by another version: kept as they are. */
  private unreadable: readonly unknown[] = [];
  /**
   * Set by initialize and called by dispose; undefined before that, hence the optional call there.
   */
  private stopFollowing: (() => void) | undefined;

  /** Of the project that was opened last. */
  static get instance(): RegionGeneratorList | undefined {
    return currentGenerators.get();
  }

  /**
   * Throws when the stored value is no array, but a single bad record does not stop the others
   * from loading.
   */
  static read(stored: unknown): RegionGeneratorList {
    const records = z.array(z.unknown()).parse(stored);
    const list = new RegionGeneratorList();
    // A record that fails the schema has no data and becomes an empty array, which flatMap drops.
    // Of [a, bad, c] the list gets [a, c], and bad goes to unreadable.
    list.generators = records.flatMap(record => RegionGeneratorSchema.safeParse(record).data ?? []);
    list.unreadable = records.filter(record => !RegionGeneratorSchema.safeParse(record).success);
    if (list.unreadable.length > 0)
      console.warn('Some region generators of the project cannot be read', list.unreadable);
    return list;
  }
  write(): unknown[] {
    // Unreadable records go behind the readable ones, so [a, bad, c] is written as [a, c, bad].
    // Without them, saving the project would lose them.
    return [...this.generators, ...this.unreadable];
  }

  @action initialize(project: FullProject): void {
    currentGenerators.set(this);
    project.register(this.onEvent);
    this.stopFollowing = registerNameKeeper(this.nameKeeper);
  }
  dispose(project: FullProject): void {
    // Needs the very function that was registered; onEvent is a field holding one function, so
    // both calls pass the same one.
    project.unregister(this.onEvent);
    this.stopFollowing?.();
  }

  // The editor's generator

  get partial(): RegionGenerator | undefined {
    return this.workInProgress?.partial;
  }
  get partialIndex(): number | undefined {
    return this.workInProgress?.index;
  }
  /** Nothing ends the work. Otherwise it stays at the same place in the list unless another is given. */
  @action setPartial(generator: RegionGenerator | undefined, index = this.partialIndex): void {
    const { workInProgress } = this;
    if (!generator) {
      this.workInProgress = undefined;
      return;
    }
    // Former settings count only for the same place in the list. With another index, or with no
    // work yet, partial is undefined and the stash starts empty.
    const { partial, stash = new Map() } = workInProgress?.index === index ? (workInProgress ?? {}) : {};
    if (!partial || partial.generatorType === generator.generatorType) {
      this.workInProgress = { partial: generator, index, stash };
      return;
    }
    // Settings stashed for the new kind win over the ones handed in. Going from kind A to B
    // stashes A's settings; on the way back to A they replace the defaults that came with the
    // switch, and B's are stashed in turn.
    const generatorData = stash.get(generator.generatorType) ?? generator.generatorData;
    this.workInProgress = {
      partial: { ...generator, generatorData },
      index,
      stash: new Map(stash).set(partial.generatorType, partial.generatorData),
    };
  }

  // Changes

  @action setGenerator(index: number, generator: RegionGenerator): RegionGenerator {
    // An index outside the list changes nothing; with() would throw a RangeError for it.
    if (!this.generators[index]) return generator;
    this.generators = this.generators.with(index, generator);
    // The editor then holds the same object as the list, and the Apply button, which compares the
    // two by identity, is disabled.
    if (this.partialIndex === index) this.setPartial(generator);
    return generator;
  }
  @action addGenerator(generator: RegionGenerator, index = this.generators.length): RegionGenerator {
    this.generators = this.generators.toSpliced(index, 0, generator);
    // With the edit at 2, an insertion at 1 or 2 moves it to 3, and one at 3 leaves it at 2.
    this.movePartial(at => (at >= index ? at + 1 : at));
    return generator;
  }
  @action deleteGenerator(index: number): void {
    if (!this.generators[index]) return;
    this.generators = this.generators.toSpliced(index, 1);
    // An edit of the deleted generator ends, as its index would now point at the next one. An edit
    // further back moves up by one: after deleting 1, an edit at 3 is at 2.
    if (this.partialIndex === index) {
      this.setPartial(undefined);
      RegionGeneratorList.tabs?.selectTab(0);
    } else this.movePartial(at => (at > index ? at - 1 : at));
  }
  private movePartial(move: (index: number) => number): void {
    const { workInProgress } = this;
    // An edit of a new generator has no index and so nothing to move. Index 0 is valid, hence the
    // comparison with undefined.
    if (workInProgress?.index !== undefined) {
      this.workInProgress = { ...workInProgress, index: move(workInProgress.index) };
    }
  }

  /** The editor keeps what it has: exclusions are none of its settings. */
  @action setExclusions(index: number, exclusions: RegionGenerator['exclusions']): void {
    const generator = this.generators[index];
    if (generator) this.generators = this.generators.with(index, { ...generator, exclusions });
  }

  readonly onEvent = action(({ type, data }: ProjectEvent): void => {
    if (type === 'ProjectDidFullyLoad') this.forgetGoneRecordings();
    if (type !== 'DatasetIdChanged' || !data) return;
    // Passes other ids through unchanged, so it can be mapped over whole lists.
    const renamed = (id: string) => (id === data.oldId ? data.newId : id);
    const follow = (generator: RegionGenerator): RegionGenerator => ({
      ...generator,
      recordings: generator.recordings?.map(renamed),
      exclusions: generator.exclusions.map(({ recording, id }) => ({ recording: renamed(recording), id })),
    });
    this.replaceEach(follow);
  });

  /** Else a new recording that gets the name of a deleted one would lack regions that were removed from that. */
  private forgetGoneRecordings(): void {
    const project = getProjectOrThrow();
    // A list of recordings that loses its last id becomes empty, not undefined: the generator then
    // covers no recording, whereas undefined would make it cover all.
    this.replaceEach(generator => ({
      ...generator,
      recordings: generator.recordings?.filter(id => project.mayHaveRecording(id)),
      exclusions: generator.exclusions.filter(({ recording }) => project.mayHaveRecording(recording)),
    }));
  }

  /** The signals that a generator covers stay the same ones. */
  private readonly nameKeeper: NameKeeper<GeneratorSignals> = {
    key: 'signals of region generators',
    schema: z.record(z.string(), z.array(z.string())),
    // Returns the signals as they were before, by generator name, for putBack to restore;
    // undefined when no generator was affected.
    follow: changes => {
      const former: GeneratorSignals = {};
      const follow = (generator: RegionGenerator): RegionGenerator => {
        const signals = withNewNames(generator, changes);
        // Relies on withNewNames returning the same array when nothing changes; a copy there would
        // make every generator count as changed.
        if (signals === generator.signals) return generator;
        former[generator.name] = [...(generator.signals ?? [])];
        return { ...generator, signals };
      };
      this.replaceEach(follow);
      return Object.keys(former).length > 0 ? former : undefined;
    },
    putBack: former =>
      this.replaceEach(generator => {
        const signals = former[generator.name];
        return signals ? { ...generator, signals } : generator;
      }),
  };

  /**
   * The change runs on the edit as well as on the list; otherwise applying the edit later would
   * bring back old ids or names.
   */
  private replaceEach(change: (generator: RegionGenerator) => RegionGenerator): void {
    this.generators = this.generators.map(change);
    const { workInProgress } = this;
    if (workInProgress) this.workInProgress = { ...workInProgress, partial: change(workInProgress.partial) };
  }

  // Metadata keys, which generated regions take from their annotations

  static getMetadataKeys(entity: string): MetadataKeyEntry[] {
    const project = getProject();
    if (entity !== 'region' || !project) return [];
    const keys = (RegionGeneratorList.instance?.generators ?? []).flatMap(generator =>
      RegionGeneratorList.getRecordingsForGenerator(generator, project).flatMap(recording =>
        getMetadataKeys(generator, recording),
      ),
    );
    // Several generators and recordings can yield the same key, so the set is built over name and
    // category.
    return new NDimensionalSet(keys, ['name', 'category']).toArray();
  }
  static getRecordingsForGenerator({ recordings: ids }: RegionGenerator, project: FullProject): readonly Recording[] {
    const recordings = recordingsOf(project);
    // An empty list gives no recordings, a missing one gives the opened recordings. Ids that find
    // no recording are skipped.
    return ids ? ids.flatMap(id => recordings.get(id) ?? []) : recordings.openedRecordings;
  }

  // Actions of the user

  @userAction uaAddGenerator(generator: RegionGenerator) {
    const inputs = { generator: withUniqueName(generator, this.generators) };
    return new CreateRegionGeneratorAction({ project: getProjectOrThrow(), inputs });
  }
  @userAction uaDeleteGenerator(index: number) {
    const generator = this.generators[index] as RegionGenerator;
    return new DeleteRegionGeneratorAction({ project: getProjectOrThrow(), inputs: { generator, index } });
  }
  /** Regions that were removed while the generator was edited stay so. */
  @userAction uaEditGenerator(index: number, edited: RegionGenerator) {
    const oldGenerator = this.generators[index] as RegionGenerator;
    // Its own index is passed so that its present name does not count as taken; without it, an
    // edit that keeps the name would get a number added.
    const generator = withUniqueName({ ...edited, exclusions: oldGenerator.exclusions }, this.generators, index);
    const inputs = { generator, oldGenerator, index };
    return new EditRegionGeneratorAction({ project: getProjectOrThrow(), inputs });
  }
  @userAction uaEnableGenerator(generatorName: string, enable: boolean) {
    return new EnableRegionGeneratorAction({ project: getProjectOrThrow(), inputs: { generatorName, enable } });
  }
  @userAction uaDeleteGeneratedRegion(index: number, region: ReadonlyRegion) {
    return new DeleteGeneratedRegionAction(this.inputsOf(index, region));
  }
  @userAction uaModifyGeneratedRegion(index: number, region: ReadonlyRegion) {
    return new ModifyGeneratedRegionAction(this.inputsOf(index, region));
  }
  private inputsOf(index: number, { id: regionId, recording }: ReadonlyRegion) {
    if (!recording) throw new Error('The region belongs to no recording of the project');
    return { recording, inputs: { index, regionId, generatorName: this.generators[index]?.name ?? '' } };
  }
}

/** By the name of the generator. */
type GeneratorSignals = Record<string, string[]>;

/** A former name stays as long as another signal has it, or may have it. */
function withNewNames({ signals, recordings }: RegionGenerator, changes: readonly NameChange[]): string[] | undefined {
  // Keeps only real changes of signal names in recordings that the generator covers; without a
  // list of recordings it covers them all.
  const renamed = changes.flatMap(change => {
    if (change.of !== 'signal' || change.from.name === change.to.name) return [];
    return !recordings || recordings.includes(change.recordingId) ? change : [];
  });
  // The common case ends here with the array that came in, before the project is needed.
  if (!signals || !renamed.some(({ from }) => signals.includes(from.name))) return signals;
  const { recordings: inProject, recordingsToDelete } = getProjectOrThrow();
  // Those that were deleted may come back.
  const covered = [...inProject.recordingHolders, ...recordingsToDelete].filter(
    ({ recordingId }) => !recordings || recordings.includes(recordingId),
  );
  // With A renamed to C, [A, B] becomes [C, B], or [A, C, B] when another covered signal may still
  // be called A. If A became C in one recording and D in another, both new names take its place.
  const names = signals.flatMap(name => {
    const newNames = renamed.flatMap(({ from, to }) => (from.name === name ? to.name : []));
    return newNames.length === 0 || othersMayHave(name, covered, renamed) ? [name, ...newNames] : newNames;
  });
  // A new name may already be in the list: [A, C] with A renamed to C gives [C, C], and the set
  // leaves one.
  return [...new Set(names)];
}
