/*
 * Wraps one annotation record of the engine for display, editing and storing. The getters work out
 * place, colour, tags and signals from that record; the setters change its fields, and `pushSys`
 * hands the whole record over. What the user does takes a longer way: a `ua` method builds an
 * action from the annotation's id and the new value, and the action enters the recording's
 * history. `sys` and `dataset` throw until both are there; a constructor that is given a dataset
 * sees to that itself.
 */
import { BlockSecondsToQelPositionSysFlags, MetaDataColors, QelCommentFlags, SysTimeMode } from 'engine/protocol/enums';
import type { AnnotationRecord } from 'engine/protocol/types';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type * as DatasetParts from 'libs/chart-dataset/dataset-parts';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { makeTickPosition, TickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';
import { getColorSelectorColorFromIndex, kDefaultColorSelectorIndex } from 'libs/color/colors';
import type { RGB } from 'libs/color/utility';
import { localise } from 'libs/localisation/localise';
import { Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { object } from 'libs/serialiser/prop-types';
import { runUserAction, userAction } from 'libs/undohistory/index';
import { formatTimeForTickPos } from 'libs/utility/time';
import type { LaneAnnotation } from 'libs/varn-channels/annotations/annotation-store';
import { getTickPosLimitedToRecordedData, tickPosInMonitoringBlock } from 'libs/varn-channels/recorded-data';
import { lookupRecordingFromDataset } from 'libs/varn-recordings/dataset-recording-migration';
import type { Recording } from 'libs/varn-recordings/recording';
import { action, computed, observable, observableRef } from 'mobx';
import {
  type AnnotationProperties,
  AnnotationSysSchema,
  getChannelIdForNew,
  getSubjectForNew,
  kAnnotationOnAllChannels,
} from './annotation-record';
import { getSignalSetFromAnnotationDropdownOption } from './annotation-signal-options';
import { recordingNotFoundErrorText } from './annotation-texts';
import {
  AddAnnotationTagAction,
  DeleteAnnotationTagAction,
  SetAnnotationColorAction,
  SetAnnotationNameAction,
  SetAnnotationSecondsAction,
  SetAnnotationSignalsAction,
  SetAnnotationTickPosAction,
} from './edit-actions';

type AnnotationTag = AnnotationProperties['tags'][number];

export interface AnnotationOptions {
  /** The engine's number, as a decimal text. */
  annotationId?: string;
  /**
   * True adds the record to the engine while the object is built; otherwise the engine hears
   * nothing of it.
   */
  pushToZorbel?: boolean;
  dataset?: Dataset;
  tickPos?: TickPositionRecord;
  signalSet?: SignalSet;
  name?: string;
  tags?: readonly AnnotationTag[];
  colorIndex?: number;
  flags?: number;
}

/**
 * Leave an option out rather than pass undefined: the spread in `create` would copy the undefined
 * over the default.
 */
export const kDefaultOptions = {
  pushToZorbel: false,
  tickPos: makeTickPosition(),
  name: '',
  tags: [] as readonly AnnotationTag[],
  colorIndex: kDefaultColorSelectorIndex,
  flags: QelCommentFlags.kCommentFlagDefaultForStdComment,
};

type ConvertPositionToSeconds = (blockIndex: number, tickIndex: number, timeMode: SysTimeMode) => number;
type ConvertBlockSecondsToPosition = (blockIndex: number, seconds: number) => TickPositionRecord;

/**
 * A named, coloured, tagged mark at one point of a recording, on all its signals, one of them, or those of one subject. It is
 * a copy of the engine's record: every change but `setTickPos` and `setId` is given to the engine at once. The `ua` methods
 * can be undone.
 */
@persistableClass('Annotation')
export class Annotation extends Persistable implements DatasetParts.Annotation, LaneAnnotation {
  /**
   * Deeply observable, so that the setters can write single fields in place and the computed
   * values still follow. The schema names neither `flags` nor the `source` and `metadata` of the
   * properties, so these are not in what is stored.
   */
  @varnSerializable(object(AnnotationSysSchema), { dataType: 'data' })
  @observable
  accessor sysMaybe: AnnotationRecord | undefined;
  /**
   * Watched by reference alone, and not stored: after loading, `init` has to give it again.
   */
  @observableRef accessor datasetMaybe: Dataset | undefined;
  @varnSerializable({ dataType: 'data' }) accessor createdDate: string | undefined;
  convertPositionToSeconds: ConvertPositionToSeconds;
  convertBlockSecondsToPosition: ConvertBlockSecondsToPosition;

  /** Without a dataset there is no record either, until `init` and `initSys` bring both. */
  constructor(
    options: AnnotationOptions = {},
    convertPositionToSeconds: ConvertPositionToSeconds = () => 0,
    convertBlockSecondsToPosition: ConvertBlockSecondsToPosition = () => makeTickPosition(),
  ) {
    super();
    // These hold until `init` runs. With a dataset in the options that is before the constructor
    // returns, so converters passed beside a dataset are replaced by the dataset's own.
    this.convertPositionToSeconds = convertPositionToSeconds;
    this.convertBlockSecondsToPosition = convertBlockSecondsToPosition;
    if (options.dataset) this.create(options, options.dataset);
  }

  /**
   * Being one MobX action, it shows observers the record and the dataset together and no state in
   * between.
   */
  @action private create(options: AnnotationOptions, dataset: Dataset): void {
    const { annotationId, signalSet, ...given } = options;
    const { tickPos, name, tags, colorIndex, flags, pushToZorbel } = { ...kDefaultOptions, ...given };
    const subject = getSubjectForNew(signalSet, dataset);
    // The -1 is not the id: the real one goes to the engine as an argument of its own and is put
    // into the copy kept here.
    const record: AnnotationRecord = {
      id: -1,
      blockIndex: tickPos.blockIndex,
      offsetInBlock: tickPos.offsetInBlock,
      channelId: this.getIdStringForCreate(signalSet, dataset),
      name,
      properties: { tags: tags.map(tag => ({ ...tag })), colorIndex, ...(subject && { subject }) },
      flags,
    };
    // The text has to be a decimal number: "12" becomes 12.
    const id = Number.parseInt(annotationId ?? '', 10);
    if (pushToZorbel) dataset.datasetSys.addAnnotation(record, id);
    this.sysMaybe = { ...record, id };
    // In UTC, as ISO text. `clone` comes through here too, so a copy carries the time of the
    // copying.
    this.createdDate = new Date().toISOString();
    this.init(dataset);
  }

  /** The `channelId` of a new record. */
  getIdStringForCreate(signalSet: SignalSet | undefined, dataset: Dataset): string {
    return getChannelIdForNew(signalSet, dataset);
  }

  @action init(dataset: Dataset): void {
    this.datasetMaybe = dataset;
    // Both conversions are bound to this dataset's engine object, so a later `init` with another
    // dataset moves them along with `datasetMaybe`.
    this.convertPositionToSeconds = (blockIndex, tickIndex, timeMode) =>
      dataset.datasetSys.QelPositionToSeconds(blockIndex, tickIndex, timeMode);
    this.convertBlockSecondsToPosition = (blockIndex, seconds) =>
      dataset.datasetSys.BlockSecondsToQelPositionSys(
        BlockSecondsToQelPositionSysFlags.kLimitToRecordEnd,
        blockIndex,
        seconds,
      );
  }

  /** The engine may give the properties as JSON text. */
  @action initSys(record: AnnotationRecord): void {
    // The declared type promises an object; the cast to unknown is what lets the test for a text
    // below compile.
    const { properties } = record as { properties: unknown };
    this.sysMaybe =
      typeof properties === 'string' ? { ...record, properties: parseProperties(properties) } : { ...record };
  }

  /** A complete copy has the same id. Neither is in any collection, nor known to the engine. */
  @action clone(completeCopy = false): Annotation {
    const { dataset, sys } = this;
    // An ordinary copy draws a fresh id from the engine, so that it can be added beside the
    // original. A complete copy of annotation 7 is 7 again.
    const id = completeCopy ? sys.id : dataset.datasetSys.getNextAnnotationId();
    // The constructor sets the dataset here and fills the rest with defaults; the next line
    // replaces that record by the original's. As `pushToZorbel` is left out, the engine is not
    // told.
    const copy = new Annotation({ annotationId: String(id), dataset, flags: sys.flags });
    copy.sysMaybe = { ...sys, id };
    copy.convertPositionToSeconds = this.convertPositionToSeconds;
    copy.convertBlockSecondsToPosition = this.convertBlockSecondsToPosition;
    return copy;
  }

  dispose(): void {}

  // What it is

  get sys(): AnnotationRecord {
    if (!this.sysMaybe) throw new Error('Annotation.sys has not been initialized');
    return this.sysMaybe;
  }
  get dataset(): Dataset {
    if (!this.datasetMaybe) throw new Error('Annotation.dataset has not been initialized');
    return this.datasetMaybe;
  }
  get isValid(): boolean {
    // Asks for the dataset alone; the record may still be missing.
    return this.datasetMaybe !== undefined;
  }
  get id(): string {
    return String(this.sys.id);
  }
  get name(): string {
    return this.sys.name;
  }
  get displayName(): string {
    return this.name;
  }
  get source(): 'user' | 'stimulator' {
    // A record that names no source counts as the user's.
    return this.sys.properties.source ?? 'user';
  }
  get tags(): readonly AnnotationTag[] {
    return this.sys.properties.tags;
  }
  get metadata(): AnnotationProperties['metadata'] {
    // Reads `sysMaybe` and not `sys`, so that it can be asked before there is a record.
    return this.sysMaybe?.properties.metadata;
  }
  get colorIndex(): number {
    // A record without a colour shows as gray. A new annotation gets `kDefaultColorSelectorIndex`
    // from the options instead.
    return this.sys.properties.colorIndex ?? MetaDataColors.kGray;
  }
  get displayColor(): RGB {
    return getColorSelectorColorFromIndex(this.colorIndex);
  }
  /** It goes with its block, which is not kept. */
  get isOnMonitoredData(): boolean {
    // False without a dataset. Once there is one, the record must be there too, since `sys`
    // throws.
    return this.datasetMaybe !== undefined && tickPosInMonitoringBlock(this.sys, this.datasetMaybe);
  }
  get canBeMoved(): boolean {
    return this.source !== 'stimulator';
  }
  get canBeDeleted(): boolean {
    return this.source !== 'stimulator';
  }

  @computed get tickPos(): TickPosition {
    const { blockIndex, offsetInBlock } = this.sys;
    return makeTickPosition(blockIndex, offsetInBlock);
  }
  get secondsFromStartOfBlock(): number {
    const { blockIndex, offsetInBlock } = this.sys;
    // `placeAt` does not round, so the offset may lie between two ticks, while the engine is asked
    // about a whole one: 10.4 is taken as 10, and 10.5 as 11.
    return this.convertPositionToSeconds(blockIndex, Math.round(offsetInBlock), SysTimeMode.kFromStartOfBlock);
  }
  formattedTime(timeMode?: SysTimeMode): string {
    const { datasetMaybe: dataset, tickPos } = this;
    if (dataset) return formatTimeForTickPos(dataset, tickPos, timeMode || SysTimeMode.kTimeOfDay);
    // The brackets come in as arguments, which keeps them out of the text to translate. It reads
    // "<missing annotation sys>".
    return localise('annotation.formattime.noannotation', '${0}missing annotation sys${1}', '<', '>');
  }

  /** One whose signal or subject has gone is on all signals, until that comes back. */
  @computed get signalSet(): SignalSet {
    const { dataset, sys } = this;
    const { subject } = sys.properties;
    if (sys.channelId === kAnnotationOnAllChannels) {
      // The record holds just the subject's name. The first signal whose subject matches leads to
      // the subject itself; when no signal matches, undefined makes the set one of all signals.
      const signal = subject ? dataset.signals.all.find(one => one.subject.nameMatches(subject)) : undefined;
      return SignalSet.create(dataset, signal?.subject);
    }
    const signal = dataset.signals.findByZorbelId(sys.channelId);
    // A signal that is not found passes undefined on, which again means all signals. The record is
    // left as it is, so the id works once more when the signal returns.
    return SignalSet.create(dataset, signal && [signal.id]);
  }
  containsSignal(id: SignalId): boolean {
    return this.signalSet.has(id);
  }

  /** The order of the tags does not count, nor their types. */
  matches(name: string, colorIndex: number, tags: readonly { readonly name: string }[]): boolean {
    // Equal lengths are needed for the comparison below, which walks through one list only:
    // without them ["a"] would match ["a", "b"].
    if (this.displayName !== name || this.colorIndex !== colorIndex || this.tags.length !== tags.length) return false;
    // `map` gives a new array, so sorting it does not reorder the caller's tags. ["b", "a"] and
    // ["a", "b"] both become ["a", "b"].
    const names = tags.map(tag => tag.name).sort();
    return this.tags
      .map(tag => tag.name)
      .sort()
      .every((tagName, index) => tagName === names[index]);
  }

  // Changes

  pushSys(): void {
    // The whole record goes over, so several fields can be changed before one call, as
    // `setSignalSet` does.
    this.dataset.datasetSys.updateAnnotation(this.sys);
  }
  @action setId(id: number): void {
    this.sys.id = id;
  }
  @action setName(name: string): void {
    this.sys.name = name;
    this.pushSys();
  }
  @action addTag(name: string): void {
    const { properties } = this.sys;
    // A name that is there already leaves the tags alone. Otherwise a new list takes the place of
    // the old one, with the tag at its end.
    if (!this.hasTag(name)) properties.tags = [...properties.tags, { name, type: 'GENERAL' }];
    this.pushSys();
  }
  @action deleteTag(index: number): void {
    const { properties } = this.sys;
    // Goes by place and not by name; an index outside the list removes nothing.
    properties.tags = properties.tags.filter((_, place) => place !== index);
    this.pushSys();
  }
  @action setColor(colorIndex: number): void {
    this.sys.properties.colorIndex = colorIndex;
    this.pushSys();
  }
  @action setSignalSet(signalSet: SignalSet): void {
    const { sys } = this;
    const { subject, asZorbelChannelId = kAnnotationOnAllChannels } = signalSet;
    // The channel field can name one signal or "ALL". A subject is therefore stored as "ALL" with
    // its name among the properties, the form that the `signalSet` getter reads back.
    sys.channelId = subject ? kAnnotationOnAllChannels : asZorbelChannelId;
    // The former subject has to go first: after a change from "carl" to all signals the channel is
    // "ALL" both times, and a subject left behind would still limit the annotation to carl.
    const { subject: _, ...properties } = sys.properties;
    sys.properties = subject ? { ...properties, subject: subject.name } : properties;
    this.pushSys();
  }
  /** Not beyond the recorded end. */
  @action setSeconds(blockIndex: number, seconds: number, updateZorbel = true): void {
    // Seconds become a tick first, and the limit applies to the result. With `updateZorbel` false
    // the move stays in this object until something calls `pushSys`.
    this.placeAt(this.limitToOwnData(this.convertBlockSecondsToPosition(blockIndex, seconds)));
    if (updateZorbel) this.pushSys();
  }
  /** On the nearest tick of the data. The engine is not told, so that an annotation can follow the pointer. */
  setTickPos(position: TickPositionRecord): void {
    const { blockLengths } = this.dataset;
    // Without blocks there is no place to choose, and the last index below would be -1.
    if (blockLengths.length === 0) return;
    const { blockIndex, offsetInBlock } = this.limitToOwnData(position);
    // The block is settled before the offset, whose limit depends on that block's length. In a
    // block of 2000 ticks the offset 9999 becomes 1999 and -5 becomes 0; a block of length 0 also
    // gives 0, because the outer `Math.max` has the last word.
    const block = Math.max(0, Math.min(blockIndex, blockLengths.length - 1));
    this.placeAt({ blockIndex: block, offsetInBlock: Math.max(0, Math.min(offsetInBlock, blockLengths[block] - 1)) });
  }
  /** From recorded data to what is only monitored it would be lost; the other way, nobody would write it down. */
  private limitToOwnData(position: TickPositionRecord): TickPositionRecord {
    const { dataset, sys } = this;
    if (!this.isOnMonitoredData) return getTickPosLimitedToRecordedData(position, dataset);
    // A monitored annotation asked to go to an earlier block stops at the start of its own: from
    // block 2, the target 1:50 becomes 2:0.
    return position.blockIndex < sys.blockIndex ? makeTickPosition(sys.blockIndex, 0) : position;
  }
  /** As it is, for a place where the annotation has been. */
  @action placeAt({ blockIndex, offsetInBlock }: TickPositionRecord): void {
    // Neither limits the place nor tells the engine; a caller who wants the engine to know follows
    // with `pushSys`.
    Object.assign(this.sys, { blockIndex, offsetInBlock });
  }

  private hasTag(name: string): boolean {
    return this.tags.some(tag => tag.name === name);
  }

  // Actions of the user

  private requireRecording(): Recording {
    // The history belongs to a recording, so an action cannot be made for a dataset that the
    // project has no recording for.
    const { dataset } = this;
    const recording = lookupRecordingFromDataset(dataset);
    if (!recording) throw new Error(recordingNotFoundErrorText(dataset.id));
    return recording;
  }

  /**
   * The method only builds the action; the decorator sees to it that it is run and can be undone.
   */
  @userAction uaSetName(name: string) {
    return new SetAnnotationNameAction({
      recording: this.requireRecording(),
      inputs: { annotationId: this.id, name },
    });
  }
  /** A tag that is there already is none to add: the undo would take it away. */
  uaAddTag(tag: string): unknown {
    const recording = this.requireRecording();
    if (this.hasTag(tag)) return undefined;
    // Run by hand and not through the decorator, because the return above has no action to give
    // and should leave no step in the history.
    return runUserAction(() => new AddAnnotationTagAction({ recording, inputs: { annotationId: this.id, tag } }));
  }
  @userAction uaDeleteTag(index: number) {
    // The name is kept in the inputs because the index says nothing once the tag is gone. An index
    // outside the list throws here, before there is an action.
    const { name: deletedTag } = this.tags[index];
    return new DeleteAnnotationTagAction({
      recording: this.requireRecording(),
      inputs: { annotationId: this.id, index, deletedTag },
    });
  }
  @userAction uaSetColorIndex(colorIndex: number) {
    return new SetAnnotationColorAction({
      recording: this.requireRecording(),
      inputs: { annotationId: this.id, colorIndex },
    });
  }
  /**
   * The block counts from 0, although the history text counts from 1: index 0 reads as "into block
   * 1".
   */
  @userAction uaSetSeconds(blockIndex: number, secondsFromStartOfBlock: number) {
    return new SetAnnotationSecondsAction({
      recording: this.requireRecording(),
      inputs: { annotationId: this.id, blockIndex, secondsFromStartOfBlock },
    });
  }
  uaSetTickPos(position: TickPositionRecord): unknown {
    // A refused move is silent: no error and no step in the history.
    if (!this.canBeMoved) return undefined;
    const recording = this.requireRecording();
    const inputs = { annotationId: this.id, position: TickPosition.from(position) };
    return runUserAction(() => new SetAnnotationTickPosAction({ recording, inputs }));
  }
  @userAction uaSetSignalSet(signalSet: SignalSet) {
    return new SetAnnotationSignalsAction({
      recording: this.requireRecording(),
      inputs: { annotationId: this.id, signalSet },
    });
  }

  /** An action for each thing that differs. */
  update({ name, signalName, colorIndex }: { name: string; signalName: string; colorIndex: number }): void {
    // Comparing first keeps the history free of empty steps: if the colour alone differs, there is
    // one action, and the user undoes just that.
    if (name !== this.name) this.uaSetName(name);
    // An option text that the recording does not know gives all signals, so it counts as a change
    // for an annotation on fewer.
    const signalSet = getSignalSetFromAnnotationDropdownOption(this.dataset, signalName);
    if (!signalSet.isEqualTo(this.signalSet)) this.uaSetSignalSet(signalSet);
    if (colorIndex !== this.colorIndex) this.uaSetColorIndex(colorIndex);
  }
}

function parseProperties(text: string): AnnotationProperties {
  // Made anew in each call, so that two annotations never share one list of tags.
  const none: AnnotationProperties = { tags: [], colorIndex: kDefaultColorSelectorIndex };
  if (!text) return none;
  try {
    return JSON.parse(text);
  } catch (error) {
    // Broken JSON costs the properties and not the annotation, which goes on without tags and in
    // the default colour.
    console.warn(`Error parsing sysAnnotation: ${error}`);
    return none;
  }
}
