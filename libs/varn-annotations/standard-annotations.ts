/*
 * Keeps one `Annotation` object for each annotation record of the engine and offers lookup, range
 * queries, changes and user actions on them. `init` matches the persisted map with the engine's
 * records, and after that `add` and `deleteAnnotation` change both sides, while
 * `updateExistingCachedAnnotations` drops what the engine no longer has. Queries by range ask the
 * engine for ids and turn these into the objects held here. A dataset has to be set before most of
 * this works, and the metadata keys of annotations are added and removed along with them. The
 * methods for user actions check their input and leave the change itself to an action object.
 */
import type { AnnotationRecord } from 'engine/protocol/types';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type * as DatasetParts from 'libs/chart-dataset/dataset-parts';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { distinctTags, makeTag, type Tag } from 'libs/chart-dataset/tags';
import {
  makeTickPosition,
  type TickPosition,
  TickPositionHelpers,
  type TickPositionRecord,
} from 'libs/chart-dataset/types';
import { getDefaultColorIndex } from 'libs/color/colors';
import { localise } from 'libs/localisation/localise';
import { objectNoRefs, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { flattenMetadata } from 'libs/persistence/metadata-key-cache';
import type { PropSchema } from 'libs/serialiser/model-schema';
import { map } from 'libs/serialiser/prop-types';
import { runUserAction } from 'libs/undohistory/index';
import type { AnnotationStore } from 'libs/varn-channels/annotations/annotation-store';
import type { Channels } from 'libs/varn-channels/channels';
import { isProductionBuild } from 'libs/varn-config/index';
import { kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { lookupRecordingFromDataset } from 'libs/varn-recordings/dataset-recording-migration';
import type { Recording } from 'libs/varn-recordings/recording';
import type { Selection } from 'libs/varn-selection/selection';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { kAnnotationPropertiesId } from 'libs/varn-state/ui-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { action, computed, observable } from 'mobx';
import { Annotation } from './annotation';
import { kNoRecordingErrorText } from './annotation-texts';
import {
  CreateAnnotationAtEndAction,
  CreateAnnotationFromSelectionAction,
  CreateAnnotationPresetAction,
  DeleteAnnotationAction,
  type PresetAnnotationData,
} from './create-actions';

/** Names annotations in the recording's list of metadata keys. */
const kMetadataEntity = 'annotation';

const annotationMap = map(objectNoRefs());

/** Without those on a block that is not kept. */
const lastingAnnotations: PropSchema = {
  ...annotationMap,
  // Filters a copy, so the live map keeps the annotations on monitored data and they are missing
  // just from what is written. Reading goes through the unchanged members of `annotationMap`.
  serializer: (items, ...rest) =>
    annotationMap.serializer(
      new Map([...(items as Map<string, Annotation>)].filter(([, { isOnMonitoredData }]) => !isOnMonitoredData)),
      ...rest,
    ),
};

/**
 * The persisted part of `StandardAnnotations`, which reads and writes its items through this
 * object. The map is shallow: entries that come or go are observed, but the annotations in it are
 * held as they are.
 */
@persistableClass('DatasetAnnotationsState')
export class DatasetAnnotationsState extends Persistable {
  /** By the engine's numbers, as decimal texts. */
  @varnSerializable(lastingAnnotations, { dataType: 'data' })
  accessor items = observable.map<string, Annotation>([], { deep: false });
  /**
   * May outlast its annotation, since removing one does not clear it. Readers look the id up in
   * the map and then find nothing.
   */
  @varnSerializable({ dataType: 'data' }) @observable accessor activeAnnotationId: string | undefined;
}

/**
 * The annotations of a dataset. The engine keeps them; here is one object for each, the same for as long as the annotation
 * exists. The active one is that whose properties the sidebar shows.
 */
@persistableClass('StandardAnnotations')
export class StandardAnnotations extends Persistable implements DatasetParts.DatasetAnnotations, AnnotationStore {
  /**
   * Answers undefined where the dataset has no engine part to read annotations from. An `existing`
   * object, with its items, is kept and brought in line by `init` instead of being replaced.
   */
  static create(dataset: Dataset, existing?: StandardAnnotations): StandardAnnotations | undefined {
    if (!dataset.datasetSysSafe) {
      if (!isProductionBuild()) {
        console.warn('Cannot create dataset annotations object. A full dataset + sys is required.');
      }
      return undefined;
    }
    const annotations = existing ?? new StandardAnnotations();
    annotations.init(dataset);
    return annotations;
  }

  @varnSerializable(objectNoRefs(), { dataType: 'data' }) accessor state = new DatasetAnnotationsState();
  /**
   * Not persisted: an object that was just loaded has its state but no dataset until `init` gives
   * it one.
   */
  dataset: Dataset | undefined;
  /**
   * Set by `add` alone, so annotations that `init` finds in the engine do not count as added. It
   * can name one deleted since, for which `mostRecentlyAddedAnnotation` gives undefined.
   */
  lastAddedId: string | undefined;

  constructor(dataset?: Dataset) {
    super();
    if (dataset) this.init(dataset);
  }

  /**
   * For the methods that cannot do without a dataset: they fail here with a clear text, not later
   * on an undefined value.
   */
  private get datasetInUse(): Dataset {
    if (!this.dataset) throw new Error('The annotations are used before they have a dataset');
    return this.dataset;
  }

  // Keeping up with the engine

  /** Again after the engine has brought deleted data back. */
  @action init(dataset: Dataset): void {
    // Has to come first, as `forgetMissing` and the metadata keys reach the dataset through this
    // field.
    this.dataset = dataset;
    const records = dataset.datasetSys.getAllAnnotations();
    // Before the loop adds anything, because the notice counts the items held until now as the
    // expected number. With 3 held and 2 records it says that 3 were expected and 2 loaded.
    this.forgetMissing(records);
    for (const record of records) {
      const id = String(record.id);
      const known = this.items.get(id);
      // A known object is used again, so that whoever holds it keeps seeing the same annotation.
      // It still gets the dataset and the engine's record anew below.
      const annotation = known ?? new Annotation({ annotationId: id, dataset });
      annotation.init(dataset);
      annotation.initSys(record);
      this.items.set(id, annotation);
      // For new objects only: `forget` takes the keys off once, so a second `init` must not add
      // them a second time.
      if (!known) this.addAnnotationMetadataKeys(annotation);
    }
  }

  /** After data has gone, with the annotations in it. */
  @action updateExistingCachedAnnotations(): void {
    // Goes through a copy, since `forget` deletes from the map during the loop.
    for (const [id, annotation] of [...this.items]) {
      const record = this.datasetInUse.datasetSys.getAnnotation(Number(id));
      if (record) annotation.initSys(record);
      else this.forget(annotation);
    }
  }

  /**
   * Drops the items for which the engine has no record, in two steps: quietly those it says are
   * still to come, then the rest with a notice to the user.
   */
  private forgetMissing(records: readonly AnnotationRecord[]): void {
    const known = new Set(records.map(({ id }) => String(id)));
    for (const [id, annotation] of this.items) {
      // Done before `missing` is worked out, so that these neither appear in the notice nor raise
      // its count.
      if (this.datasetInUse.datasetSys.isAnnotationToCome(Number(id))) this.forget(annotation);
    }
    // With items 1, 2 and 3 and records for 1 and 3, this leaves 2, and the notice takes the
    // singular title. An item the engine knows is never touched.
    const missing = [...this.items.keys()].filter(id => !known.has(id));
    if (missing.length === 0) return;
    const details = [
      localise(
        'annotations.init.error.prepend',
        'An annotation in the recording: ${0} was not loaded due to an unexpected error. ',
        this.datasetInUse.metadata.name,
      ),
      localise(
        'annotations.init.error.mismatch',
        'The number of annotations expected in the recording was ${0} but ${1} were loaded. ',
        this.length,
        records.length,
      ),
      localise('annotations.init.error.ids', 'Id(s) of missing annotations: ( ${0} )', missing.join(', ')),
    ];
    const text = localise('annotations.init.dontshowagain', 'Do not show again');
    getNotificationsStore().showNotification(kProjectErrorNotificationId, {
      title:
        missing.length > 1
          ? localise('annotations.init.missing.plural', 'Annotations are missing')
          : localise('annotations.init.missing', 'An annotation is missing'),
      details: details.join(''),
      actions: [{ type: 'fixup', text, performAction: () => {} }],
    });
    // `get` throws for an unknown id, which cannot happen here: the ids were just taken from the
    // map, and each occurs once.
    for (const id of missing) this.forget(this.get(id));
  }
  /** Its metadata keys are counted again when it comes back. */
  private forget(annotation: Annotation): void {
    this.removeAnnotationMetadataKeys(annotation);
    this.items.delete(annotation.id);
  }

  // What there is

  get items() {
    return this.state.items;
  }
  get activeAnnotationId(): string | undefined {
    return this.state.activeAnnotationId;
  }
  set activeAnnotationId(id: string | undefined) {
    this.state.activeAnnotationId = id;
  }
  get length(): number {
    return this.items.size;
  }
  /** By position. */
  @computed get sorted(): readonly Annotation[] {
    // The offset decides only within one block, where the difference of the blocks is 0. Offset
    // 1500 in block 0 thus comes before offset 20 in block 1. The spread makes a new array, so the
    // order of the map stays.
    return [...this.items.values()].sort(({ sys: a }, { sys: b }) => {
      return a.blockIndex - b.blockIndex || a.offsetInBlock - b.offsetInBlock;
    });
  }
  get mostRecentlyAddedAnnotation(): Annotation | undefined {
    return this.lastAddedId === undefined ? undefined : this.items.get(this.lastAddedId);
  }
  /**
   * Depends on the sidebar too: while that shows other properties there is no active annotation,
   * though its id is kept. Once the sidebar shows annotation properties again, the same one is
   * active again.
   */
  @computed get active(): Annotation | undefined {
    const { activeAnnotationId: id } = this;
    if (id === undefined || getUIStore()?.idOfActiveProperties !== kAnnotationPropertiesId) return undefined;
    return this.items.get(id);
  }
  /** Of the annotations, with their names. */
  @computed get allTags(): readonly Tag[] {
    // Names become tags of the kind 'ANNOTATION' beside the annotations' own, so a list made from
    // these offers both.
    const all = [...this.items.values()];
    return distinctTags(all.flatMap(({ tags, displayName }) => [...tags, makeTag(displayName, 'ANNOTATION')] as Tag[]));
  }

  /**
   * For ids that must exist. Where one may be gone, `getNoThrow` answers undefined instead.
   */
  get(id: string): Annotation {
    const annotation = this.items.get(id);
    if (annotation) return annotation;
    throw new Error(localise('annotations.getannotation.error', 'No annotation exists with id: ${0}', id));
  }
  getNoThrow(id: string): Annotation | undefined {
    return this.items.get(id);
  }
  /**
   * Takes the engine's number as well as its text: 7 and '7' find the same item.
   */
  contains(id: string | number): boolean {
    return this.items.has(String(id));
  }
  /**
   * Counts in the order in which items entered the map, which need not be that of time; `sorted`
   * has that one. An index past the end gives undefined.
   */
  at(index: number): Annotation | undefined {
    return [...this.items.values()][index];
  }

  /** In the order of time. The active one comes after those at the same place, so that it is drawn over them. */
  getAnnotationsInRange(start: TickPositionRecord, end: TickPositionRecord): Annotation[] {
    if (!this.isInData(start, end)) return [];
    // Fractions are widened outwards to whole ticks and negative offsets raised to 0: a range from
    // -3.5 to 20.2 asks the engine for 0 to 21.
    const ids = this.datasetInUse.datasetSys.getAnnotationIdsInRange(
      start.blockIndex,
      Math.max(0, Math.floor(start.offsetInBlock)),
      end.blockIndex,
      Math.max(0, Math.ceil(end.offsetInBlock)),
    );
    // Ids for which there is no object here are left out, not reported.
    const found = ids.flatMap(id => this.items.get(String(id)) ?? []);
    const { active } = this;
    if (!active) return found;
    const others = found.filter(annotation => annotation !== active);
    const { tickPos } = active;
    // Compares with the range as it was asked for, not the widened one. With a start of 10.4 the
    // engine is asked from tick 10 and may find an active annotation there, which this leaves out.
    if (TickPositionHelpers.isLessThan(tickPos, start) || TickPositionHelpers.isGreaterThan(tickPos, end)) {
      return others;
    }
    const next = others.findIndex(other => other.tickPos.isGreaterThanOrEqualTo(tickPos));
    const isLast = next < 0 || others[next].tickPos.isEqualTo(tickPos);
    return others.toSpliced(isLast ? others.length : next, 0, active);
  }

  getRightMostAnnotationInRange(start: TickPositionRecord, end: TickPositionRecord): Annotation | undefined {
    if (!this.isInData(start, end)) return undefined;
    const id = this.datasetInUse.datasetSys.getRightMostAnnotationIdInRange(
      start.blockIndex,
      start.offsetInBlock,
      end.blockIndex,
      end.offsetInBlock,
    );
    // The engine's -1 means that it found none. An id without an object here gives undefined as
    // well.
    return id === -1 ? undefined : this.items.get(String(id));
  }

  /** Charts that are not laid out yet ask for blocks below the first. */
  private isInData(start: TickPositionRecord, end: TickPositionRecord): boolean {
    return this.datasetInUse.getNumberOfBlocks() > 0 && start.blockIndex >= 0 && end.blockIndex >= 0;
  }

  // Changes

  /** Not in the collection yet. */
  create(
    id: string,
    tickPos: TickPosition,
    signalSet = SignalSet.create(this.datasetInUse),
    pushToZorbel = false,
    name = '',
    colorIndex = getDefaultColorIndex(),
  ): Annotation {
    const dataset = this.datasetInUse;
    return new Annotation({ annotationId: id, dataset, tickPos, signalSet, pushToZorbel, name, tags: [], colorIndex });
  }
  /**
   * The same as `create`, whose parameters and defaults it takes over, so a change there holds
   * here too.
   */
  createAt(...args: Parameters<StandardAnnotations['create']>): Annotation {
    return this.create(...args);
  }

  /** The engine may number it anew. One that is there already is not added again. */
  @action add(annotation: Annotation, pushToZorbel = false): Annotation {
    // Goes by the id that the annotation came with, before the engine can give another. In this
    // case the engine is not called and `lastAddedId` stays.
    if (this.contains(annotation.id)) return annotation;
    if (pushToZorbel) {
      const given = this.datasetInUse.datasetSys.addAnnotation(annotation.sys, annotation.sys.id);
      // The new number must be set before the annotation enters the map. If it came as 7 and the
      // engine answers 12, it is stored under '12' and `lastAddedId` is '12'; the other way round,
      // the key would no longer fit its id.
      if (typeof given === 'number') annotation.setId(given);
    }
    this.items.set(annotation.id, annotation);
    this.lastAddedId = annotation.id;
    this.addAnnotationMetadataKeys(annotation);
    return annotation;
  }

  /**
   * Adds one entry for each key of the flattened metadata, and nothing where the annotation has no
   * metadata or the dataset no access to them. Each call needs its counterpart on removal.
   */
  addAnnotationMetadataKeys({ metadata }: Annotation): void {
    const { metadataAccess } = this.datasetInUse;
    if (!metadata || !metadataAccess) return;
    for (const key of flattenMetadata(metadata)) metadataAccess.addKey(kMetadataEntity, key);
  }
  /**
   * Works from the metadata as they are at removal. Whoever changes them in between has to keep
   * the list of keys in step.
   */
  private removeAnnotationMetadataKeys({ metadata }: Annotation): void {
    const { metadataAccess } = this.datasetInUse;
    if (!metadata || !metadataAccess) return;
    for (const key of flattenMetadata(metadata)) metadataAccess.removeKey(kMetadataEntity, key);
  }

  /** Without one the sidebar goes back to the properties of the chart, unless something else is to be shown. */
  @action setActive(annotation: Annotation | undefined, fallbackToRecordingProperties = true): void {
    const uiStore = getUIStore();
    if (annotation) {
      // The id alone does not make the annotation active: `active` answers it once the sidebar
      // shows annotation properties, which the last of these steps asks for. Without a UI store
      // only the id is set.
      this.activeAnnotationId = annotation.id;
      uiStore?.persistentStore?.activeProperties.setActiveRecording(this.datasetInUse.id);
      uiStore?.showAnnotationPropertiesInSidebar?.();
    } else if (fallbackToRecordingProperties) {
      // The id is left as it was; it is the change of the sidebar that ends the active state.
      // Without an annotation and with the fallback turned off, the whole call does nothing.
      uiStore?.showActiveChartViewPropertiesInSidebar?.();
    }
  }

  /** Of all annotations of the subject, or of some. Without a name they are on all signals. Answers which they are. */
  @action renameSubject(from: string, to: string, ids?: readonly string[]): string[] {
    // Ids that have no annotation any more are skipped, so a list kept for undo may be out of
    // date.
    const renamed = ids ? ids.flatMap(id => this.items.get(id) ?? []) : [...this.items.values()];
    const subject = to ? new SubjectDescriptor(to) : undefined;
    return renamed.flatMap(annotation => {
      // No subject counts as the empty name, so a `from` of '' picks the annotations without one.
      // Those with another subject are left alone and do not appear in the answer.
      if ((annotation.sys.properties.subject ?? '') !== from) return [];
      annotation.setSignalSet(SignalSet.create(this.datasetInUse, subject));
      return annotation.id;
    });
  }

  /** One beside it becomes active. */
  @action deleteAnnotation(id: string): void {
    const annotation = this.items.get(id);
    if (!annotation) {
      // It may be hidden with deleted data, and would come back with them.
      this.datasetInUse.datasetSys.deleteAnnotation(Number(id));
      console.warn(
        localise(
          'annotations.delete.noexistingannotation.error',
          'Can only be called for existing annotations. There is no existing annotation with id: ${0}',
          id,
        ),
      );
      return;
    }
    const { datasetSys } = this.datasetInUse;
    // Looked up before the deletion, since the record cannot be found afterwards.
    const place = datasetSys.getAllAnnotations().findIndex(record => String(record.id) === id);
    datasetSys.deleteAnnotation(Number(id));
    this.forget(annotation);
    // The engine did not list it, so it has no neighbours, and the sidebar stays as it is.
    if (place < 0) return;
    const left = datasetSys.getAllAnnotations();
    const neighbour = left[place < left.length - 1 ? place + 1 : place - 1];
    // While sampling, the engine may have some that are not known here yet.
    this.setActive(left.length > 1 ? this.items.get(String(neighbour?.id)) : undefined);
  }

  // Actions of the user

  private get recording(): Recording {
    // Looked up at each use, not kept. The methods below read it before they start an action, so a
    // dataset without a recording fails with nothing changed.
    const recording = this.dataset && lookupRecordingFromDataset(this.dataset);
    if (!recording) throw new Error(kNoRecordingErrorText);
    return recording;
  }

  uaCreateFromSelection({ shownSelection: selection }: Pick<Channels, 'shownSelection'>): unknown {
    const { recording } = this;
    if (!selection) {
      throw new Error(
        localise(
          'annotations.create.noselection.error',
          'Cannot create annotation because there is not a valid selection.',
        ),
      );
    }
    // Worked out before the action starts, from the selection as it is at the call.
    const inputs = { signalSet: selection.signalSet, tickPosition: annotationTickPosFromSelection(selection) };
    return runUserAction(() => new CreateAnnotationFromSelectionAction({ recording, inputs }));
  }
  /**
   * Name and colour may be missing; they are then handed on as undefined, for the action to deal
   * with.
   */
  uaCreateAtEnd(
    tickPosition: TickPositionRecord,
    signalSet: SignalSet,
    annotationName?: string,
    annotationColorIndex?: number,
  ): unknown {
    const { recording } = this;
    const inputs = { tickPosition, signalSet, annotationName, annotationColorIndex };
    return runUserAction(() => new CreateAnnotationAtEndAction({ recording, inputs }));
  }
  uaCreateAnnotationPreset(
    tickPosition: TickPositionRecord,
    signalSet: SignalSet,
    data: Omit<PresetAnnotationData, 'signalName'>,
  ): unknown {
    const { recording } = this;
    return runUserAction(
      () => new CreateAnnotationPresetAction({ recording, inputs: { tickPosition, signalSet, data } }),
    );
  }
  /**
   * Takes just the id and the signals out of the annotation, so the action does not hold the
   * object itself.
   */
  uaDelete({ id: annotationId, signalSet }: Annotation): unknown {
    const { recording } = this;
    return runUserAction(() => new DeleteAnnotationAction({ recording, inputs: { annotationId, signalSet } }));
  }
}

/** Where an annotation made for a selection stands: at its earlier end. */
export const annotationTickPosFromSelection = ({ leftTickPos }: Pick<Selection, 'leftTickPos'>): TickPosition =>
  makeTickPosition(leftTickPos.blockIndex, leftTickPos.offsetInBlock);
