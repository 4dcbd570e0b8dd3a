/** Undoable changes of one annotation. Those of one kind that follow each other are one step; those of tags are not. */
import { SysTimeMode } from 'engine/protocol/enums';
import { SignalId, SignalIdSchema, type StoredSignalId } from 'libs/chart-dataset/signal-id';
import { kAllSignalsText, SignalSet } from 'libs/chart-dataset/signal-set';
import { type TickPositionRecord, writeTickPosition } from 'libs/chart-dataset/types';
import { DatasetCAFEventIds } from 'libs/events/dataset-events';
import { kCommonTxtUnknownSignal } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { userActionClass } from 'libs/undohistory/index';
import { TickPositionSchema } from 'libs/zorbel-sys/zorbel-types';
import { z } from 'zod';
import type { Annotation } from './annotation';
import { AnnotationAction, handleAnnotationError } from './annotation-action';
import { kUntitledText } from './annotation-texts';

interface OnAnnotation {
  annotationId: string;
}

/** Takes over what a newer action of its class on the same annotation has set. */
abstract class MergingAnnotationAction<Inputs extends OnAnnotation> extends AnnotationAction<Inputs> {
  /**
   * Must copy the new values only and leave the original ones alone, as undo goes back to them.
   * With colour 1 changed to 4 and then to 6, the first action keeps original 1 and takes over 6,
   * so one undo leads from 6 to 1.
   */
  protected abstract takeOver(newer: this): void;

  override get collapseRepeatedActions() {
    return {
      // Called on the older action, which stays and takes over from the newer. The recording is
      // compared as well as the annotation, since an id is only given out within one dataset. With
      // no recording on either side both ids are undefined and count as equal.
      actionCanBeCollapsed: (newer: this) =>
        newer.annotationId === this.annotationId && newer.recording?.id === this.recording?.id,
      updateToLatestState: (newer: this) => this.takeOver(newer),
    };
  }
}

export const SetAnnotationNameActionSchema = z.object({
  annotationId: z.string(),
  name: z.string(),
  originalName: z.string(),
});

@userActionClass('bfa9d50f-d86f-449e-aeeb-279b881f3a41', 'Set annotation name')
export class SetAnnotationNameAction extends MergingAnnotationAction<OnAnnotation & { name?: string }> {
  static schema = SetAnnotationNameActionSchema;
  name = '';
  originalName = '';

  /**
   * A name left out is stored as an empty string. The id is set first because this.annotation
   * needs it, and the old name is read here, before do replaces it.
   */
  override storeInputs({ annotationId, name = '' }: OnAnnotation & { name?: string }): void {
    this.annotationId = annotationId;
    this.name = name;
    this.originalName = this.annotation.name;
  }
  getDescriptions() {
    const { originalName, name } = this;
    return {
      short: localise('annotation-actions.setname.shortdesc', 'Set annotation name'),
      long: localise(
        'annotation-actions.setname.longdesc',
        'from ${0} to ${1}',
        originalName || kUntitledText,
        name || kUntitledText,
      ),
    };
  }
  /**
   * The event goes out after the name is set, so that listeners who read the annotation find the
   * new one.
   */
  do(): void {
    handleAnnotationError(() => this.annotation.setName(this.name));
    this.tellOfName();
  }
  /**
   * Does nothing, and sends no event, when the annotation is no longer there.
   */
  undo(): void {
    this.annotationIfAny?.setName(this.originalName);
    if (this.annotationIfAny) this.tellOfName();
  }
  /** For tables that show the names of annotations. */
  private tellOfName(): void {
    this.dataset.notifyCAF(DatasetCAFEventIds.kAnnotationRename, this.annotationIfAny);
  }
  protected takeOver({ name }: this): void {
    this.name = name;
  }
}

/**
 * Looks the tag up by name at the moment of deletion, because positions shift as tags go and come
 * back. The first tag of that name is the one taken. Without an annotation the optional call stops
 * before its argument is worked out, so tags isn't read from undefined.
 */
const deleteTagNamed = (annotation: Annotation | undefined, name: string): void =>
  annotation?.deleteTag(annotation.tags.findIndex(tag => tag.name === name));

export const AddAnnotationTagSchema = z.object({ annotationId: z.string(), tag: z.string() });

@userActionClass('a9fa4628-462d-4b49-bdcd-da2db3ac0472', 'Add annotation tag')
export class AddAnnotationTagAction extends AnnotationAction<OnAnnotation & { tag: string }> {
  static schema = AddAnnotationTagSchema;
  /**
   * Has the same name as the input, as this class relies on the inherited storeInputs to fill it.
   */
  tag = '';

  getDescriptions() {
    const name = this.annotation.name || kUntitledText;
    return {
      short: localise('annotation-actions.addtag.shortdesc', 'Add annotation tag to ${0}', name),
      long: this.tag,
    };
  }
  do(): void {
    handleAnnotationError(() => this.annotation.addTag(this.tag));
  }
  /**
   * Finds the tag by name, so tags added or removed in between don't matter.
   */
  undo(): void {
    deleteTagNamed(this.annotationIfAny, this.tag);
  }
}

export const DeleteAnnotationTagSchema = z.object({
  annotationId: z.string(),
  index: z.number(),
  deletedTag: z.string(),
});

@userActionClass('7b8f9db4-7974-47a2-b327-c03ad5724323', 'Delete annotation tag')
export class DeleteAnnotationTagAction extends AnnotationAction<OnAnnotation & { index: number; deletedTag: string }> {
  static schema = DeleteAnnotationTagSchema;
  /** When the action was made. An undo brings the tag back at the end of the list. */
  index = -1;
  /**
   * What do and undo both go by.
   */
  deletedTag = '';

  getDescriptions() {
    const name = this.annotation.name || kUntitledText;
    return {
      short: localise('annotation-actions.deletetag.shortdesc', 'Delete annotation tag from ${0}', name),
      long: this.deletedTag,
    };
  }
  do(): void {
    // By name, so that a redo finds the tag where the undo has put it. From a, b, c the deletion
    // of b leaves a, c; the undo gives a, c, b; the redo then finds b at position 2, while the
    // recorded index 1 would now be c.
    handleAnnotationError(() => deleteTagNamed(this.annotation, this.deletedTag));
  }
  undo(): void {
    this.annotationIfAny?.addTag(this.deletedTag);
  }
}

export const SetAnnotationColorSchema = z.object({
  annotationId: z.string(),
  colorIndex: z.number(),
  originalColorIndex: z.number(),
});

@userActionClass('c60595fe-c540-41ec-9b60-238dee53e83b', 'Set annotation color')
export class SetAnnotationColorAction extends MergingAnnotationAction<OnAnnotation & { colorIndex: number }> {
  static schema = SetAnnotationColorSchema;
  colorIndex = 0;
  originalColorIndex = 0;

  /**
   * The inherited part runs first, since this.annotation needs the id. The colour is read now
   * because do will overwrite it.
   */
  override storeInputs(inputs: OnAnnotation & { colorIndex: number }): void {
    super.storeInputs(inputs);
    this.originalColorIndex = this.annotation.colorIndex;
  }
  getDescriptions() {
    return {
      short: localise('annotation-actions.setcolor.shortdesc', 'Set annotation color'),
      long: this.annotation.name,
    };
  }
  do(): void {
    handleAnnotationError(() => this.annotation.setColor(this.colorIndex));
  }
  undo(): void {
    this.annotation.setColor(this.originalColorIndex);
  }
  protected takeOver({ colorIndex }: this): void {
    this.colorIndex = colorIndex;
  }
}

/**
 * Blocks are counted from 0 in the record and from 1 in the text, so 2.5 seconds at blockIndex 0
 * reads "2.5 seconds into block 1".
 */
const describePosition = (seconds: number, blockIndex: number): string =>
  localise('annotation-actions.setseconds.longdesc', '${0} seconds into block ${1}', seconds, blockIndex + 1);

export const SetAnnotationSecondsSchema = z.object({
  annotationId: z.string(),
  blockIndex: z.number(),
  secondsFromStartOfBlock: z.number(),
  originalBlockIndex: z.number(),
  originalSecondsFromStartOfBlock: z.number(),
});

interface SecondsInputs extends OnAnnotation {
  blockIndex: number;
  secondsFromStartOfBlock: number;
}

/**
 * Records a place as a block and the seconds from its start, the two values setSeconds takes,
 * whereas SetAnnotationTickPosAction records ticks.
 */
@userActionClass('b125d0e2-105c-4b3d-b164-3793f8b986bd', 'Set annotation time')
export class SetAnnotationSecondsAction extends MergingAnnotationAction<SecondsInputs> {
  static schema = SetAnnotationSecondsSchema;
  blockIndex = 0;
  secondsFromStartOfBlock = 0;
  originalBlockIndex = 0;
  originalSecondsFromStartOfBlock = 0;

  override storeInputs(inputs: SecondsInputs): void {
    super.storeInputs(inputs);
    // Block and seconds come from two properties of the annotation but form one place, so both are
    // read here together, before do moves it.
    const { tickPos, secondsFromStartOfBlock } = this.annotation;
    this.originalBlockIndex = tickPos.blockIndex;
    this.originalSecondsFromStartOfBlock = secondsFromStartOfBlock;
  }
  getDescriptions() {
    return {
      short: localise('annotation-actions.setseconds.shortdesc', 'Set annotation position'),
      long: describePosition(this.secondsFromStartOfBlock, this.blockIndex),
    };
  }
  do(): void {
    handleAnnotationError(() => this.annotation.setSeconds(this.blockIndex, this.secondsFromStartOfBlock));
  }
  /**
   * Goes back through setSeconds with the same kind of values as do, without a detour over ticks.
   */
  undo(): void {
    this.annotation.setSeconds(this.originalBlockIndex, this.originalSecondsFromStartOfBlock);
  }
  /**
   * Both values have to change together, as seconds mean nothing without their block. After 2.5
   * seconds in block 0, a move to 1 second in block 1 that took over the seconds only would end at
   * 1 second in block 0.
   */
  protected takeOver({ blockIndex, secondsFromStartOfBlock }: this): void {
    this.blockIndex = blockIndex;
    this.secondsFromStartOfBlock = secondsFromStartOfBlock;
  }
}

export const SetAnnotationTickPosSchema = z.object({
  annotationId: z.string(),
  position: TickPositionSchema,
  originalPosition: TickPositionSchema,
});

/**
 * Records a move as a tick position, a block and an offset in it, and keeps the former position in
 * the same form for undo.
 */
@userActionClass('f1a31cd8-c065-4f1d-93e5-b36a5e0e1747', 'Move annotation')
export class SetAnnotationTickPosAction extends MergingAnnotationAction<
  OnAnnotation & { position: TickPositionRecord }
> {
  static schema = SetAnnotationTickPosSchema;
  position: TickPositionRecord = { blockIndex: 0, offsetInBlock: 0 };
  originalPosition: TickPositionRecord = { blockIndex: 0, offsetInBlock: 0 };

  override storeInputs({ annotationId, position }: OnAnnotation & { position: TickPositionRecord }): void {
    this.annotationId = annotationId;
    // Both positions are stored as written records and not as the objects they came from. The
    // original has to be read before do moves the annotation.
    this.position = writeTickPosition(position);
    this.originalPosition = writeTickPosition(this.annotation.tickPos);
  }
  getDescriptions() {
    const { blockIndex, offsetInBlock } = this.position;
    // The offset may have a fraction, so the conversion is given the nearest whole tick. Only the
    // text is affected: do uses the position as recorded.
    const tick = Math.round(offsetInBlock);
    // Worked out from the recorded position, not from where the annotation stands, so the text is
    // the same before and after do and undo. The annotation is only asked to convert.
    const seconds = this.annotation.convertPositionToSeconds(blockIndex, tick, SysTimeMode.kFromStartOfBlock);
    return {
      short: localise('annotation-actions.settickpos.shortdesc', 'Adjust annotation position'),
      long: localise(
        'annotation-actions.settickpos.longdesc',
        '${0} seconds into block ${1}',
        Number(seconds.toFixed(5)),
        blockIndex + 1,
      ),
    };
  }
  do(): void {
    handleAnnotationError(() => {
      const { annotation } = this;
      // The position is set before pushSys, here as in undo, so that what is pushed holds the new
      // place.
      annotation.setTickPos(this.position);
      annotation.pushSys();
    });
  }
  /** It may have stood at the very end, which no move reaches. */
  undo(): void {
    const { annotation } = this;
    annotation.placeAt(this.originalPosition);
    annotation.pushSys();
  }
  protected takeOver({ position }: this): void {
    this.position = position;
  }
}

export const SetAnnotationSignalsSchema = z.object({
  annotationId: z.string(),
  signalIds: z.array(SignalIdSchema),
  originalSignalIds: z.array(SignalIdSchema),
  subjectName: z.string().optional(),
  originalSubjectName: z.string().optional(),
  /** All signals stay all when others come: the list is that of the moment. */
  isAll: z.boolean().optional(),
  originalIsAll: z.boolean().optional(),
});

/**
 * One choice of signals in plain values. The new and the original choice both take this form, so
 * describe and apply serve do and undo alike.
 */
interface ChosenSignals {
  ids: readonly StoredSignalId[];
  subjectName: string | undefined;
  isAll: boolean;
}

/**
 * The subject is reduced to its name and the ids to their stored form, as live objects belong to
 * the dataset; apply finds them there again.
 */
const chosenSignals = ({ ids, subject, isAll }: SignalSet): ChosenSignals => ({
  ids: ids.map(id => id.write()),
  subjectName: subject?.name,
  isAll,
});

@userActionClass('43cd5439-9a01-4f63-858e-9820015c55ba', 'Set annotation signals')
export class SetAnnotationSignalsAction extends MergingAnnotationAction<OnAnnotation & { signalSet: SignalSet }> {
  static schema = SetAnnotationSignalsSchema;
  signalIds: readonly StoredSignalId[] = [];
  originalSignalIds: readonly StoredSignalId[] = [];
  subjectName: string | undefined;
  originalSubjectName: string | undefined;
  isAll = false;
  originalIsAll = false;

  /**
   * The new and the original choice pass through the same function, so that they are recorded
   * alike. The annotation's own set is read before do replaces it.
   */
  override storeInputs({ annotationId, signalSet }: OnAnnotation & { signalSet: SignalSet }): void {
    this.annotationId = annotationId;
    const chosen = chosenSignals(signalSet);
    const original = chosenSignals(this.annotation.signalSet);
    Object.assign(this, { signalIds: chosen.ids, subjectName: chosen.subjectName, isAll: chosen.isAll });
    this.originalSignalIds = original.ids;
    this.originalSubjectName = original.subjectName;
    this.originalIsAll = original.isAll;
  }

  /**
   * Gathers the flat fields, which are named as in the schema, into the form that describe and
   * apply work with.
   */
  private get chosen(): ChosenSignals {
    return { ids: this.signalIds, subjectName: this.subjectName, isAll: this.isAll };
  }
  private get original(): ChosenSignals {
    return { ids: this.originalSignalIds, subjectName: this.originalSubjectName, isAll: this.originalIsAll };
  }

  getDescriptions() {
    const { name } = this.annotation;
    return {
      short: name
        ? localise('annotation-actions.setsignals.shortdesc', 'Set annotation ${0}', name)
        : localise('annotation-actions.setsignals.shortdesc1', 'Set annotation'),
      long: localise(
        'annotation-actions.setsignals.longdesc',
        'from ${0} to ${1}',
        this.describe(this.original),
        this.describe(this.chosen),
      ),
    };
  }
  /**
   * A subject comes before the ids, whatever their number. Without one, a list of exactly one id
   * is named by its signal, and a list of another length, an empty one too, gives kAllSignalsText.
   */
  private describe({ ids, subjectName }: ChosenSignals): string {
    if (subjectName) return `Subject: ${subjectName}`;
    if (ids.length !== 1) return kAllSignalsText;
    // A signal that the dataset no longer has, or one with an empty name, gets the text for an
    // unknown signal. Nothing is thrown here, unlike in apply, so the history can still show the
    // step.
    return this.dataset.signals.get(SignalId.read(ids[0]))?.displayName || kCommonTxtUnknownSignal;
  }

  do(): void {
    handleAnnotationError(() => this.apply(this.chosen));
  }
  undo(): void {
    this.apply(this.original);
  }
  /**
   * Turns a recorded choice back into a live set for the dataset as it is now, for do and undo
   * alike.
   */
  private apply({ ids, subjectName, isAll }: ChosenSignals): void {
    const { annotation, dataset } = this;
    // Comes first because the recorded ids don't count in this case: a choice of all made with two
    // signals is rebuilt from the dataset, even if that now has three.
    if (isAll) {
      annotation.setSignalSet(SignalSet.create(dataset));
      return;
    }
    // Each stored id is exchanged for the id of the signal found in the dataset. One missing
    // signal throws before setSignalSet is reached, so the annotation keeps the set it had and
    // isn't given part of the choice.
    const ownIds = ids.map(id => {
      const signal = dataset.signals.get(SignalId.read(id));
      if (signal) return signal.id;
      throw new Error(localise('annotation-actions.setsignals.do.error', 'cannot find all signals to set annotation'));
    });
    // Without a recorded name no subject matches. A name that no subject has any more leaves
    // subject undefined as well, and the set is then made from the ids alone, with no error.
    const subject = dataset.subjects.items.find(one => subjectName !== undefined && one.nameMatches(subjectName));
    const signalSet = new SignalSet(ownIds, subject);
    // Done before the set is handed over, so the annotation receives one that is already matched
    // to the dataset.
    signalSet.syncWithDataset(dataset);
    annotation.setSignalSet(signalSet);
  }
  protected takeOver({ signalIds, subjectName, isAll }: this): void {
    // All three belong to one choice and change together. An undefined subjectName is copied as
    // well, which matters when a subject was chosen first and a single signal next: a name left
    // behind would still be described, and looked up, as the subject.
    Object.assign(this, { signalIds, subjectName, isAll });
  }
}
