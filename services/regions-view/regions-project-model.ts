/*
 * Keeps what the recordings of one project share about regions, and hosts the view that searches
 * them. A new model gets its search store in `onCreate`; a stored one is built by `read`, and its
 * store learns the recordings later, in `onZorbelLoadComplete`. When a recording comes in,
 * `onAction` merges the types of its regions into `prototypes` and notes which were new, so that
 * an undo can take these out again. The last statement registers reading and writing under the
 * stored type id when the module is loaded.
 */
import type { SubjectSet } from 'libs/chart-dataset/subject-set';
import { distinctTags, type Tag } from 'libs/chart-dataset/tags';
import type { Deserialize } from 'libs/persistence/load';
import { registerProjectPlugin } from 'libs/persistence/read-write';
import type { Serialize } from 'libs/persistence/save';
import { navigationUserAction } from 'libs/undohistory/navigation-history';
import type { ActionPhase, ProjectEvent, RecordingAction } from 'libs/varn-project/project-events';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModel } from 'libs/varn-project/project-model';
import { SingleViewHost } from 'libs/varn-project/single-view-host';
import { getShownRecording } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import type { PrototypeRegion } from 'libs/varn-regions/prototype-region';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import type { ComponentType } from 'react';
import { createElement } from 'react';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import type { Recordings } from 'services/device-recording/recordings';
import { recordingsOf } from 'services/device-recording/recordings-of';
import { z } from 'zod';
import { PrototypeRegions, PrototypeRegionsSchema } from './prototype-regions';
import { allRegionsOf } from './regions-of-recordings';
import { RegionsView } from './regions-view';
import { kRegionsViewPropertiesId, kRegionsViewService, kRegionsViewViewId } from './regions-view-interfaces';
import { RegionsViewModel } from './regions-view-model';
import { RegionsViewStore } from './regions-view-store';
import { SwitchToRegionInChartViewAction } from './switch-to-region-action';

/** In place of a region's id. */
const kNoRegion = 'not set';

/** Stored: never change it. */
const kTypeId = 'RegionsProjectModel';

/** Stored numbers: never change one. */
export enum RegionsProjectModelVersions {
  RemoveObjectOrRef = 2,
}

/**
 * A record with another type id or version makes `parse` throw before a model exists. The search
 * store is not checked here but left to `deserialize`.
 */
const RegionsProjectModelSchema = z.object({
  prototypes: PrototypeRegionsSchema,
  _regionsViewStore: z.unknown(),
  _typeId_: z.literal(kTypeId),
  version: z.literal(RegionsProjectModelVersions.RemoveObjectOrRef),
});

/**
 * What all recordings of a project have in common about regions: their types, and the search for them. The view of the regions
 * that are found has no place in menus or the toolbar yet: it is shown by `setViewVisible`.
 */
export class RegionsProjectModel extends SingleViewHost implements ProjectModel {
  readonly _typeId_ = kTypeId;
  readonly name = kRegionsViewService;
  readonly viewType = kRegionsViewViewId;
  readonly canToggleViewVisible = true;
  prototypes = new PrototypeRegions(this);
  /**
   * Knows no recordings yet: `onCreate` replaces it, or `onZorbelLoadComplete` completes the one
   * that `read` put here.
   */
  regionsViewStore = new RegionsViewStore();
  /** By the recordings that came in since the project was opened. */
  private readonly typesBroughtAlong = new Map<string, readonly PrototypeRegion[]>();

  constructor(readonly project: FullProject) {
    super();
  }

  static read(project: FullProject, record: unknown, deserialize: Deserialize): RegionsProjectModel {
    const { prototypes, _regionsViewStore } = RegionsProjectModelSchema.parse(record);
    const model = new RegionsProjectModel(project);
    // The types need the model as their owner, so the model is made first, with defaults that are
    // then replaced.
    model.prototypes = PrototypeRegions.read(prototypes, model);
    model.regionsViewStore = deserialize<RegionsViewStore>(_regionsViewStore);
    return model;
  }
  write(serialize: Serialize): z.infer<typeof RegionsProjectModelSchema> {
    return {
      prototypes: this.prototypes.write(),
      _regionsViewStore: serialize(this.regionsViewStore),
      _typeId_: kTypeId,
      version: RegionsProjectModelVersions.RemoveObjectOrRef,
    };
  }

  override onCreate(project: FullProject): void {
    super.onCreate(project);
    this.regionsViewStore = new RegionsViewStore(this.recordings);
  }
  onZorbelLoadComplete(): void {
    this.regionsViewStore.setDependencies(this.recordings);
  }

  dispose(): void {
    this.regionsView?.dispose();
  }

  /** A recording that comes in brings along the types of its regions and what is left out. An undo takes them away again. */
  onAction({ type, recording }: RecordingAction, phase: ActionPhase): void {
    // Deleting a recording leaves its types in the project, whatever the phase of the action.
    if (type === 'DeleteRecordingAction') return;
    const { id, dataset } = recording as Pick<Recording, 'id' | 'dataset'>;
    const regions = getDatasetRegions(dataset);
    if (phase.type !== 'undo') {
      // Compared by identity, so a type that was joined to one already here does not count as
      // brought, and an undo leaves it. If the project has its own 'Rest', a recording with 'Work'
      // and 'Rest' brings just 'Work'.
      const before = new Set(this.prototypes.items);
      const hasOtherTypes = regions.takeOverTypes(type => this.prototypes.takeOver(type));
      const brought = this.prototypes.items.filter(type => !before.has(type));
      // A redo has to set this again, as the undo deletes the entry.
      this.typesBroughtAlong.set(id, brought);
      const holder = this.recordings.recordingHolders.find(({ recordingId }) => recordingId === id);
      if (hasOtherTypes) holder?.storage?.noteChange(); // its file has them as they came
      regions.takeOverLeftOut();
      return;
    }
    for (const brought of this.typesBroughtAlong.get(id) ?? []) this.prototypes.remove(brought);
    this.typesBroughtAlong.delete(id);
    regions.forgetLeftOut();
  }

  // The view

  onEvent({ type, handled }: ProjectEvent): void {
    // When the active item is gone and no one else has handled the event, the properties of this
    // view take its place.
    if (type === 'ActiveItemDidClose' && this.viewVisible && !handled) this.showProperties();
  }
  override onViewBecameVisible(makeActive = true): void {
    if (makeActive) this.showProperties();
  }
  private showProperties(): void {
    getUIStore()?.persistentStore?.activeProperties.set(kRegionsViewPropertiesId);
  }
  get regionsView(): RegionsViewModel | undefined {
    return this.view as RegionsViewModel | undefined;
  }
  createViewModel(): RegionsViewModel {
    // A view model that is already there is used again, so its panes are not built twice.
    return this.regionsView ?? new RegionsViewModel(this.project, this.regionsViewStore.regionsSearch);
  }
  createViewComponent(): ComponentType {
    return () => createElement(RegionsView, { host: this });
  }
  /** Its panes go with it. */
  override closeView(): void {
    // Taken before `super.closeView()`, so that disposing it does not depend on what that call
    // does to `view`.
    const { regionsView } = this;
    super.closeView();
    regionsView?.dispose();
  }
  get tagSuggestions(): readonly Tag[] {
    // Covers the opened recordings, with the type of a region counted among its tags.
    const tags = allRegionsOf(this.recordings).flatMap(({ tagsIncludingType }) => tagsIncludingType);
    return distinctTags(tags);
  }

  // From a region to the chart

  @navigationUserAction() uaSwitchToRegionInChartView(subjectSet: SubjectSet, regionId = kNoRegion) {
    return new SwitchToRegionInChartViewAction(this, subjectSet, regionId);
  }
  /**
   * The chart moves to the subject first, even if the recording is not opened, in which case
   * nothing more happens. A region id that the recording lacks clears its active region and leaves
   * the range of the chart alone; this also keeps `getRegionRange` from being asked for an unknown
   * id.
   */
  switchToSubjectRegion(subjectSet: SubjectSet, activeRegionId: string): void {
    const chart = getChartViewAccess(this.project);
    chart?.navigateToSubjectSet(subjectSet);
    const recording = this.recordings.openedRecordings.find(({ id }) => id === subjectSet.recordingId);
    if (!recording) return;
    const regions = getDatasetRegions(recording.dataset);
    const hasRegion = regions.hasRegion(activeRegionId);
    regions.setActiveRegion(hasRegion ? activeRegionId : undefined);
    if (!hasRegion) return;
    const { left, right } = regions.getRegionRange(activeRegionId);
    chart?.chartView?.main.scrollable?.zoomAndScrollToRange(left, right);
  }

  get recordings(): Recordings {
    return recordingsOf(this.project);
  }

  /** The active region of the recording that the chart shows. */
  get activeEditRegion(): ReadonlyRegion | undefined {
    const { dataset } = getShownRecording(this.project) ?? {};
    return dataset && getDatasetRegions(dataset).currentRegion;
  }
  get activeEditRegionOrThrow(): ReadonlyRegion {
    if (this.activeEditRegion) return this.activeEditRegion;
    throw new Error('activeEditRegionOrThrow called when there is no active region.');
  }
}

// `read` is handed over without its class, which works because it names `RegionsProjectModel`
// instead of using `this`. `write` does use `this`, so it is wrapped in a function that calls it
// on the model.
registerProjectPlugin<FullProject, RegionsProjectModel>(kTypeId, {
  read: RegionsProjectModel.read,
  write: (model, serialize) => model.write(serialize),
});
