/*
 * Keeps the editable state of a region and offers two ways to change it. Plain setters write to
 * the observable state at once, while the `ua` methods gather the region's id with old and new
 * values into inputs for an undoable action. Copying in either direction goes through one list of
 * members, and the two edges are changed in place rather than replaced. A region that was read
 * from a record has no dataset at first: `setDependencies` or `syncWithDataset` has to supply it
 * before the undoable changes or the metadata lookup are used.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { requireRecordingOfDataset } from 'libs/chart-dataset/recording-lookup';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalId, SignalIdSchema } from 'libs/chart-dataset/signal-id';
import { kAllSignalsText, kCustomSignalSetText, SignalSet } from 'libs/chart-dataset/signal-set';
import { SubjectDescriptor, SubjectDescriptorSchema } from 'libs/chart-dataset/subject-descriptor';
import { type Tag, tagsAreEqual } from 'libs/chart-dataset/tags';
import { makeTickPosition, type TickPositionRecord, writeTickPosition } from 'libs/chart-dataset/types';
import type { Unit } from 'libs/chart-dataset/unit';
import { localise } from 'libs/localisation/localise';
import type { Metadata } from 'libs/persistence/metadata-key-cache';
import { ActionType, recordingAction, userAction } from 'libs/undohistory/index';
import { getAnnotations } from 'libs/varn-annotations/annotations-access';
import { action, observable, observableRef, runInAction } from 'mobx';
import { z } from 'zod';
import { getDatasetRegions } from './dataset-regions-access';
import { ReadonlyRegion, type RegionState } from './readonly-region';
import {
  AddRegionTagAction,
  DeleteRegionTagAction,
  MoveRegionAction,
  SetRegionLeftSecondsAction,
  SetRegionLeftTickPosAction,
  SetRegionRightSecondsAction,
  SetRegionRightTickPosAction,
  SetRegionTypeAction,
} from './region-edit-actions';
import { RegionVersions, type StoredRegion } from './region-persist';
import { getRegionPrototype } from './region-prototype-access';
import { kNewType, kNoType } from './regions-interfaces';

/** One end of a region, which is moved in place. A plain record: others copy and compare it by its members. */
const makeEdge = (position: TickPositionRecord): TickPositionRecord => observable(writeTickPosition(position));
/**
 * Writes into the existing record, so whoever holds the edge sees it move. Block and offset are
 * set one after the other: outside an action, an observer could see the new block with the old
 * offset.
 */
const moveEdge = (edge: TickPositionRecord, position: TickPositionRecord): void => {
  Object.assign(edge, writeTickPosition(position));
};

/** All that a region is made of, also of one that another region gives out. The one list that copies go by. */
const partsOf = (region: RegionState): RegionState & Record<keyof RegionState, unknown> => ({
  id: region.id,
  typeId: region.typeId,
  leftTickPos: region.leftTickPos,
  rightTickPos: region.rightTickPos,
  tags: region.tags,
  signalSet: region.signalSet,
  annotationId: region.annotationId,
});

/**
 * The id and the annotation id are not observable, so changing just these reruns no reaction. Tags
 * and signal set are observed by reference: give `tags` a new array, since a push into the old one
 * goes unnoticed.
 */
export class RegionPersistState implements RegionState, Record<keyof RegionState, unknown> {
  id!: string;
  readonly leftTickPos: TickPositionRecord;
  readonly rightTickPos: TickPositionRecord;
  @observable accessor typeId: string | undefined;
  @observableRef accessor tags: readonly Tag[] = [];
  @observableRef accessor signalSet!: SignalSet;
  annotationId: string | undefined;

  /**
   * Takes over the given signal set itself. A caller that copies another region must replace it
   * afterwards, as `clone` does, or both regions change together.
   */
  constructor(region: RegionState) {
    const { leftTickPos, rightTickPos, ...others } = partsOf(region);
    this.leftTickPos = makeEdge(leftTickPos);
    this.rightTickPos = makeEdge(rightTickPos);
    Object.assign(this, others);
  }

  /** Its edges stay the same objects. */
  set(region: RegionState): void {
    const { leftTickPos, rightTickPos, ...others } = partsOf(region);
    moveEdge(this.leftTickPos, leftTickPos);
    moveEdge(this.rightTickPos, rightTickPos);
    // The later source wins, so the copied signal set replaces the one in `others`. Members that
    // the other region lacks arrive as undefined and clear the old values, such as a former
    // annotation id.
    Object.assign(this, others, { signalSet: SignalSet.fromOther(region.signalSet) });
  }
}

/**
 * When both old members are absent, the region was on all signals before; undo and description
 * rely on that.
 */
const SetSignalsSchema = z.object({
  regionId: z.string(),
  oldSubject: SubjectDescriptorSchema.optional(),
  oldSpecificIds: z.array(SignalIdSchema).optional(),
  /** Absent for all signals. */
  signalList: z.array(SignalIdSchema).optional(),
});

type SetSignalsInputs = z.infer<typeof SetSignalsSchema>;

/**
 * A region that the user made. It stands in the collection of its dataset, or alone as a copy: one that an undo keeps, one that
 * is being dragged. The plain changes are for actions; what is in a collection is moved by its `updateRegionPosition`.
 */
export class Region extends ReadonlyRegion {
  /**
   * With `declare` no field is emitted here. A real field would be initialised after the base
   * constructor has run and could wipe the state it had set.
   */
  declare protected readonly state: RegionPersistState;
  private datasetRegionsIsDisposing = false;

  static create(
    id: string,
    dataset?: Dataset,
    typeId: string = kNoType,
    leftTickPos: TickPositionRecord = makeTickPosition(),
    rightTickPos: TickPositionRecord = makeTickPosition(),
    signalSet: SignalSet = SignalSet.create(dataset),
    tags: readonly Tag[] = [],
  ): Region {
    // A signal set passed in is kept, not copied, and the next line ties it to the dataset.
    // Without a dataset the region stays unattached until its owner calls `setDependencies`.
    const region = new Region(new RegionPersistState({ id, typeId, leftTickPos, rightTickPos, tags, signalSet }));
    if (dataset) region.setDependencies(dataset);
    return region;
  }

  /** Its owner gives it the dataset. */
  static read(record: StoredRegion): Region {
    // Just the first version has a `state` key. In the flat form `version` comes along in
    // `stored`, but `partsOf` leaves it out of the new state.
    const stored = 'state' in record ? record.state : record;
    return new Region(new RegionPersistState({ ...stored, signalSet: SignalSet.read(stored.signalSet) }));
  }
  write(): StoredRegion {
    // The two optional members are taken out so that they can be omitted when undefined instead of
    // standing in the record as empty keys. The result is in the latest form, so a region read
    // from version 1 is upgraded when it is next written.
    const { id, typeId, annotationId, ...parts } = partsOf(this.state);
    return {
      id,
      ...(typeId !== undefined && { typeId }),
      leftTickPos: writeTickPosition(parts.leftTickPos),
      rightTickPos: writeTickPosition(parts.rightTickPos),
      tags: [...parts.tags],
      signalSet: parts.signalSet.write(),
      ...(annotationId !== undefined && { annotationId }),
      version: RegionVersions.Latest,
    };
  }

  @action setDependencies(dataset: Dataset): void {
    this.datasetRef = dataset;
    this.signalSet.setDependencies(dataset);
  }
  /** For a region that was stored, generated, or kept while it was deleted: its signals become those of the dataset. */
  @action syncWithDataset(dataset: Dataset): void {
    const { signalSet } = this;
    this.datasetRef = dataset;
    // This has to come before the signals are read below, which should be those of the new
    // dataset. If none are found, the set keeps its subject and is not turned into an empty list.
    signalSet.syncWithDataset(dataset);
    // A region stays with its signals, whatever becomes of the subject's name.
    if (signalSet.subject && signalSet.signals.length > 0) signalSet.setFromSignalList(signalSet.signals);
  }

  clone({ dataset }: { dataset?: Dataset } = {}): Region {
    const copy = new Region(new RegionPersistState(this));
    // Until this line the copy shares the signal set of the original. It must come before
    // `setDependencies`, which would otherwise attach the original's set to the copy's dataset.
    // The copy keeps the same id.
    copy.state.signalSet = SignalSet.fromOther(this.signalSet);
    const ofDataset = dataset ?? this.datasetRef;
    if (ofDataset) copy.setDependencies(ofDataset);
    return copy;
  }

  /** Makes this region a copy of the other. */
  @action set(other: ReadonlyRegion): void {
    // The id is copied too. The state gets a fresh signal set here, which is why the dataset is
    // passed on afterwards; if the other region has none, this one keeps its own `datasetRef`.
    this.state.set(other);
    if (other.hasDataset) this.setDependencies(other.dataset);
  }

  override get editable(): Region {
    return this;
  }

  /** Views that are still drawing must not ask for the units of signals that are going away. */
  setDatasetRegionsIsDisposing(isDisposing: boolean): void {
    this.datasetRegionsIsDisposing = isDisposing;
  }
  override getUnitsForSignal(signalName: string, subjectName: string): Unit | undefined {
    return this.datasetRegionsIsDisposing ? undefined : super.getUnitsForSignal(signalName, subjectName);
  }

  /**
   * Unless it was made around one, of the closest annotation on its signals that lies before its right end, in the same block. It
   * may lie before the region: one drawn by hand just behind an annotation belongs to it.
   */
  override get metadata(): Metadata | undefined {
    if (this.annotation) return super.metadata;
    const annotations = getAnnotations(this.dataset);
    if (!annotations) return undefined;
    const { blockIndex, offsetInBlock } = this.rightTickPos;
    const blockStart = makeTickPosition(blockIndex, 0);
    // Walks left from the right end, one annotated tick at a time. With the end at 500 and the
    // closest annotation at 480 on other signals, the search goes on from 479 and may find one at
    // 300. An annotation at offset 0 makes `end` -1, which stops the loop.
    for (let end = offsetInBlock; end >= 0; ) {
      const closest = annotations.getRightMostAnnotationInRange(blockStart, makeTickPosition(blockIndex, end));
      if (!closest) return undefined;
      const { tickPos } = closest;
      // Several annotations can share a tick while the search above returns a single one, so all
      // at that tick are checked before moving on.
      const atTick = annotations.getAnnotationsInRange(tickPos, tickPos);
      const found = atTick.findLast(annotation => this.signalSet.intersects(annotation.signalSet.ids));
      // The first match ends the search even if it has no metadata.
      if (found) return found.metadata as Metadata | undefined;
      end = tickPos.offsetInBlock - 1;
    }
    return undefined;
  }

  // Changes

  setId(id: string): void {
    // Needs no action, since the id is not observable.
    this.state.id = id;
  }
  @action setType(typeId: string): void {
    this.state.typeId = typeId;
  }
  @action setSignalSet(signalSet: SignalSet): void {
    this.state.signalSet = signalSet;
  }
  @action setTags(tags: readonly Tag[]): void {
    this.state.tags = tags;
  }
  addTag(name: string): void {
    // The name alone decides: a tag of the same name but another type also prevents the addition.
    if (!this.tags.some(tag => tag.name === name)) this.setTags([...this.tags, { name, type: 'REGION' }]);
  }
  deleteTag(tag: Tag): void {
    // Compares by content, so a tag that comes from stored action inputs matches too, and equal
    // duplicates go together.
    this.setTags(this.tags.filter(other => !tagsAreEqual(other, tag)));
  }

  @action setLeftTickPos(position: TickPositionRecord): void {
    // The action makes block and offset change as one step for observers.
    moveEdge(this.state.leftTickPos, onWholeTick(position));
  }
  @action setRightTickPos(position: TickPositionRecord): void {
    moveEdge(this.state.rightTickPos, onWholeTick(position));
  }
  setLeftSeconds(blockIndex: number, secondsFromStartOfBlock: number): void {
    this.setLeftTickPos(this.convertBlockSecondsToPosition(blockIndex, secondsFromStartOfBlock));
  }
  setRightSeconds(blockIndex: number, secondsFromStartOfBlock: number): void {
    this.setRightTickPos(this.convertBlockSecondsToPosition(blockIndex, secondsFromStartOfBlock));
  }

  // Undoable changes

  private get actionRecording(): RecordingOfDataset {
    return requireRecordingOfDataset(this.dataset);
  }

  @userAction uaAddTag(tag: string) {
    return new AddRegionTagAction({ recording: this.actionRecording, inputs: { regionId: this.id, tag } });
  }
  @userAction uaDeleteTag(deletedTag: Tag) {
    return new DeleteRegionTagAction({ recording: this.actionRecording, inputs: { regionId: this.id, deletedTag } });
  }
  @userAction uaSetLeftSeconds(newBlockIndex: number, newSecondsFromStartOfBlock: number) {
    // The old edge is read now, before the action changes it, and in block and seconds like the
    // new one.
    const inputs = {
      regionId: this.id,
      newBlockIndex,
      newSecondsFromStartOfBlock,
      originalBlockIndex: this.leftTickPos.blockIndex,
      originalSecondsFromStartOfBlock: this.leftSecondsFromStartOfBlock,
    };
    return new SetRegionLeftSecondsAction({ recording: this.actionRecording, inputs });
  }
  @userAction uaSetRightSeconds(newBlockIndex: number, newSecondsFromStartOfBlock: number) {
    const inputs = {
      regionId: this.id,
      newBlockIndex,
      newSecondsFromStartOfBlock,
      originalBlockIndex: this.rightTickPos.blockIndex,
      originalSecondsFromStartOfBlock: this.rightSecondsFromStartOfBlock,
    };
    return new SetRegionRightSecondsAction({ recording: this.actionRecording, inputs });
  }
  @userAction uaSetLeftTickPos(newPosition: TickPositionRecord) {
    const inputs = { regionId: this.id, newPosition, originalPosition: this.leftTickPos };
    return new SetRegionLeftTickPosAction({ recording: this.actionRecording, inputs });
  }
  @userAction uaSetRightTickPos(newPosition: TickPositionRecord) {
    const inputs = { regionId: this.id, newPosition, originalPosition: this.rightTickPos };
    return new SetRegionRightTickPosAction({ recording: this.actionRecording, inputs });
  }
  @userAction uaMoveRegion(newLeftPosition: TickPositionRecord, newRightPosition: TickPositionRecord) {
    const inputs = {
      regionId: this.id,
      newLeftPosition,
      newRightPosition,
      originalLeftPosition: this.leftTickPos,
      originalRightPosition: this.rightTickPos,
    };
    return new MoveRegionAction({ recording: this.actionRecording, inputs });
  }
  @userAction uaSetType(newTypeId: string) {
    // Names are recorded beside the ids because an id whose type has been deleted yields just the
    // default type.
    const inputs = {
      regionId: this.id,
      newTypeId,
      // An undo must not ask for a name again.
      originalTypeId: this.typeId === kNewType ? kNoType : this.typeId,
      newTypeName: getRegionPrototype(newTypeId).type,
      originalTypeName: this.prototype.type,
    };
    return new SetRegionTypeAction({ recording: this.actionRecording, inputs });
  }

  /** Without a list: all signals. */
  @recordingAction({
    actionUuid: '019911ca-7080-714d-bfed-cc1c9f11d5cb',
    actionName: 'Set signals for region',
    actionType: ActionType.Region,
    schema: SetSignalsSchema,
    store(this: Region, signals?: readonly Pick<Signal, 'id'>[]) {
      const { subject, specificIds } = this.signalSet;
      // Without `signals` the list stays undefined and means all signals. An empty array is stored
      // as an empty list, which `do` treats as a list and not as all signals.
      const inputs: SetSignalsInputs = {
        regionId: this.id,
        oldSubject: subject?.write(),
        oldSpecificIds: specificIds?.map(id => id.write()),
        signalList: signals?.map(({ id }) => id.write()),
      };
      return { recording: requireRecordingOfDataset(this.dataset), inputs };
    },
    getTarget: ({ recording, regionId }) => {
      // Looked up by id on each call rather than held, so the change reaches the region that
      // stands in the collection at that time.
      const region = getDatasetRegions(recording.dataset).getRegion(regionId)?.editable;
      if (!region) throw new Error(`Region not found: ${regionId}`);
      return region;
    },
    do: ({ target, signalList }) => {
      if (!signalList) return target.signalSet.setToAllSignals();
      const { signals } = target.dataset;
      // A signal that is gone drops out here, and the count reveals it: with three stored and two
      // found, the next line throws before the region's signals are touched.
      const found = signalList.flatMap(record => signals.get(SignalId.read(record)) ?? []);
      if (found.length < signalList.length) throw new Error('One or more signals not found in dataset');
      target.signalSet.setFromSignalList(found);
    },
    undo: ({ target: { signalSet }, oldSubject, oldSpecificIds }) =>
      runInAction(() => {
        // Subject and ids are restored in one action, so observers never see the old subject with
        // the new ids. If both are undefined, the region is back on all signals.
        signalSet.subject = oldSubject && SubjectDescriptor.read(oldSubject);
        signalSet.specificIds = oldSpecificIds?.map(SignalId.read);
      }),
    getDescriptions: ({ oldSubject, oldSpecificIds, signalList }) => ({
      short: localise('region.set-all-signals.short-description', 'Change region signals'),
      long: describeNewSignals(oldSubject && SubjectDescriptor.read(oldSubject).name, oldSpecificIds, signalList),
    }),
    collapseRepeatedActions: {
      actionCanBeCollapsed: () => true,
      // Just the new list is carried over, so the old subject and ids stay those of the first
      // change. After going from A to B to C, one undo leads back to A.
      updateToLatestState: ({ signalList }) => ({ signalList }),
    },
  })
  uaSetSignals(_signals?: readonly Pick<Signal, 'id'>[]): void {}
}

/**
 * Looks at whether the lists are present, not at their contents, so an empty new list still counts
 * as a custom set. The subject is tested first and against undefined, so one with an empty name is
 * still reported.
 */
function describeNewSignals(oldSubject: string | undefined, oldIds?: object, newList?: object): string {
  const chosen = newList ? `a ${kCustomSignalSetText}` : kAllSignalsText;
  if (oldSubject !== undefined) return ` from subject: ${oldSubject} to ${chosen}`;
  if (!oldIds) return ` from ${kAllSignalsText} to ${chosen}`;
  return newList ? ` adjusted the ${kCustomSignalSetText}` : ` from a ${kCustomSignalSetText} to ${kAllSignalsText}`;
}

/**
 * Rounds to the nearest tick, for positions worked out from seconds or pixels: 10.4 becomes 10 and
 * 10.5 becomes 11. The block is left alone, even if the offset is rounded up at its end.
 */
const onWholeTick = ({ blockIndex, offsetInBlock }: TickPositionRecord): TickPositionRecord => ({
  blockIndex,
  offsetInBlock: Math.round(offsetInBlock),
});
