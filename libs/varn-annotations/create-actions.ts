/**
 * Undoable coming and going of annotations. The engine's number is taken when the action is made, so that a redo, or a replay
 * in another session, makes the same annotation. One that is there already is left alone.
 */
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SignalSetSchema, type StoredSignalSet } from 'libs/chart-dataset/signal-set-persist';
import { TickPosition, type TickPositionRecord, writeTickPosition } from 'libs/chart-dataset/types';
import { localise } from 'libs/localisation/localise';
import { ActionType, userActionClass } from 'libs/undohistory/index';
import { TickPositionSchema } from 'libs/zorbel-sys/zorbel-types';
import { runInAction } from 'mobx';
import { z } from 'zod';
import type { Annotation } from './annotation';
import { AnnotationAction } from './annotation-action';
import {
  getChannelIdForNew,
  getSubjectForNew,
  kAnnotationOnAllChannels,
  readAnnotationSys,
  type StoredAnnotation,
  StoredAnnotationSchema,
  writeAnnotationSys,
} from './annotation-record';
import { kUntitledText } from './annotation-texts';

/**
 * Written once when the module loads and used as the starting value of each action, until
 * storeInputs puts another stored set in its place.
 */
const kNoSignalSet = new SignalSet().write();

/**
 * Keeps the choice of signals in its stored form, which the schemas of the actions can check, and
 * builds a live set from it when one is asked for.
 */
abstract class ActionWithSignals<Inputs extends object> extends AnnotationAction<Inputs> {
  signalSet: StoredSignalSet = kNoSignalSet;

  /** Those of the recording as it is now. */
  protected get signals(): SignalSet {
    // The stored form is read again on each access and then matched to the dataset, so a method
    // that needs several facts takes the set once, as getDescriptions does below.
    const signals = SignalSet.read(this.signalSet);
    signals.syncWithDataset(this.dataset);
    return signals;
  }
}

/**
 * Live objects from the caller. storeInputs turns both into plain records, so the action doesn't
 * hold on to the caller's set or position.
 */
export interface CreateAnnotationInputs {
  signalSet: SignalSet;
  tickPosition: TickPositionRecord;
}

/**
 * Its keys are the names of the fields that storeInputs fills. Actions that record more extend it,
 * and a field added to one of them needs its key there too.
 */
const createSchema = z.object({
  tickPosition: TickPositionSchema,
  signalSet: SignalSetSchema,
  annotationId: z.string(),
});

/**
 * Records id, place and signals in storeInputs, from which create and undo then work. Subclasses
 * add what else they record, and decide in do what happens to the annotation that create returns.
 */
abstract class CreateAnnotationAction<Inputs extends CreateAnnotationInputs> extends ActionWithSignals<Inputs> {
  tickPosition: TickPositionRecord = { blockIndex: 0, offsetInBlock: 0 };

  override storeInputs({ signalSet, tickPosition }: Inputs): void {
    this.signalSet = signalSet.write();
    this.tickPosition = writeTickPosition(tickPosition);
    // Held as text, the form the schema asks for and in which contains, createAt and
    // deleteAnnotation are given it.
    this.annotationId = String(this.dataset.datasetSys.getNextAnnotationId());
  }

  /**
   * Taken from the action's own record, since there is no annotation to ask before do has run or
   * after an undo.
   */
  protected override get place(): TickPositionRecord {
    return this.tickPosition;
  }
  override get changedPlace(): TickPositionRecord {
    return this.tickPosition;
  }
  /**
   * Returns undefined when the id is already in the list, so callers must be ready to have nothing
   * to work on. A name or colour left out goes to createAt as undefined.
   */
  protected create(name?: string, colorIndex?: number): Annotation | undefined {
    const { annotations, annotationId: id } = this;
    if (annotations.contains(id)) return undefined;
    const position = TickPosition.from(this.tickPosition);
    const annotation = annotations.createAt(id, position, this.signals, false, name, colorIndex);
    // Callers go on with the object that add returns, not with the one handed to it.
    return annotations.add(annotation, true);
  }
  /**
   * Goes by id and not by a kept reference, so it also removes an annotation that a redo has made
   * anew.
   */
  undo(): void {
    this.annotations.deleteAnnotation(this.annotationId);
  }
}

@userActionClass('432e60c9-d811-4251-9175-287e971c3b04', 'Create annotation')
export class CreateAnnotationFromSelectionAction extends CreateAnnotationAction<CreateAnnotationInputs> {
  static schema = createSchema;

  getDescriptions() {
    const { signals, dataset } = this;
    // An annotation for one channel is described by the name of its signals. One on all channels
    // is described by its subject, and only when that is undefined too does the text say "across
    // all channels".
    const isOnAll = getChannelIdForNew(signals, dataset) === kAnnotationOnAllChannels;
    const place = isOnAll ? getSubjectForNew(signals, dataset) : signals.displayName;
    return {
      short: localise('annotations-actions.createfromsel.shortdesc', 'Create annotation'),
      long:
        place === undefined
          ? localise('annotations-actions.createfromsel.longdesc', 'across all channels')
          : localise('annotations-actions.createfromsel.longdesc1', 'in ${0}', place),
    };
  }
  /**
   * Only an annotation made by this very call becomes the active one. When the id was there
   * already, the active annotation stays as it is.
   */
  do(): void {
    const annotation = this.create();
    if (annotation) this.annotations.setActive(annotation);
  }
}

/** What a preset gives to each of its annotations. */
export interface PresetAnnotationData {
  annotationName: string;
  /**
   * Handed to setColor, as is the colorIndex of SetAnnotationColorAction.
   */
  color: number;
  /** An option of the choice of signals. */
  signalName: string;
  tags: readonly { readonly name: string }[];
}

/**
 * The signal option is left out because the choice has already been turned into signalSet by the
 * time the action is made.
 */
interface PresetInputs extends CreateAnnotationInputs {
  data: Omit<PresetAnnotationData, 'signalName'>;
}

/**
 * Copies the values of the preset into its own fields, so a redo uses those of the moment the
 * action was made, even if the preset has changed since.
 */
@userActionClass('a47c004f-cf55-44af-ac4d-e44a019bdc50', 'Create preset annotation')
export class CreateAnnotationPresetAction extends CreateAnnotationAction<PresetInputs> {
  static schema = createSchema.extend({
    annotationName: z.string(),
    color: z.number(),
    tagNames: z.array(z.string()),
  });
  annotationName = '';
  color = 0;
  tagNames: string[] = [];

  override storeInputs(inputs: PresetInputs): void {
    super.storeInputs(inputs);
    const { annotationName, color, tags } = inputs.data;
    this.annotationName = annotationName;
    this.color = color;
    // Only the names are kept, in a new array, so later changes to the preset's list don't reach
    // the action.
    this.tagNames = tags.map(({ name }) => name);
  }
  override getActionType(): ActionType {
    return ActionType.AnnotationPreset;
  }
  getDescriptions() {
    // An empty name is shown as kUntitledText here, but stays empty in the record and in the
    // annotation.
    const name = this.annotationName || kUntitledText;
    return {
      short: localise('annotations-actions.createannotationpresetaction.shortdesc', ' Preset annotation: ${0}', name),
      long: localise(
        'annotations-actions.createannotationpresetaction.longdesc',
        'to ${0}',
        this.signals.displayName || '',
      ),
    };
  }
  do(): void {
    // One MobX action around all steps, so observers react once to the finished annotation and not
    // to each tag. If create returns undefined, colour and tags are skipped as well, and an
    // annotation that was there already doesn't get its tags a second time.
    runInAction(() => {
      const annotation = this.create(this.annotationName);
      annotation?.setColor(this.color);
      for (const tag of this.tagNames) annotation?.addTag(tag);
    });
  }
}

interface AtEndInputs extends CreateAnnotationInputs {
  annotationName?: string | undefined;
  annotationColorIndex?: number | undefined;
}

/**
 * Gives name and colour index to create in one go and, unlike the action for a selection, doesn't
 * make the new annotation active.
 */
@userActionClass('81c8a425-3960-4874-a6e1-73dad74bc422', 'Create quick annotation')
export class CreateAnnotationAtEndAction extends CreateAnnotationAction<AtEndInputs> {
  static schema = createSchema.extend({
    annotationName: z.string().optional(),
    annotationColorIndex: z.number().optional(),
  });
  annotationName: string | undefined;
  annotationColorIndex: number | undefined;

  override storeInputs(inputs: AtEndInputs): void {
    super.storeInputs(inputs);
    this.annotationName = inputs.annotationName;
    this.annotationColorIndex = inputs.annotationColorIndex;
  }
  getDescriptions() {
    const name = this.annotationName || kUntitledText;
    return {
      short: localise('annotations-actions.createatend.shortdesc', 'Create quick annotation: ${0}', name),
      long: localise('annotations-actions.createatend.longdesc', 'to ${0}', this.signals.displayName || ''),
    };
  }
  do(): void {
    this.create(this.annotationName, this.annotationColorIndex);
  }
}

interface DeleteInputs {
  annotationId: string;
  signalSet: SignalSet;
}

/**
 * Takes a full record of the annotation before it goes, which is all that undo has to rebuild it
 * from.
 */
@userActionClass('26493c25-17fd-4e01-9527-47681414652e', 'Delete annotation')
export class DeleteAnnotationAction extends ActionWithSignals<DeleteInputs> {
  static schema = z.object({
    signalSet: SignalSetSchema,
    annotationId: z.string(),
    annotationSys: StoredAnnotationSchema,
  });
  annotationSys: StoredAnnotation | undefined;

  override storeInputs({ annotationId, signalSet }: DeleteInputs): void {
    // Set before this.annotation is read below, as that is the annotation with this id.
    this.annotationId = annotationId;
    this.signalSet = signalSet.write();
    this.annotationSys = writeAnnotationSys(this.annotation.sys);
  }
  override get changedPlace(): TickPositionRecord {
    return this.stored;
  }
  /**
   * Gives the record without the undefined that the field starts with, and throws if it is used
   * before storeInputs or a replay has filled it.
   */
  private get stored(): StoredAnnotation {
    if (this.annotationSys) return this.annotationSys;
    throw new Error('The action has no annotation yet');
  }

  /**
   * Reads the record and not the list, so the text can still be made once the annotation is gone.
   * A name "Spike" with tags "a" and "b" gives "Spike: a, b"; without tags it is just "Spike".
   */
  getDescriptions() {
    const { name, metadata } = this.stored;
    const tags = metadata.tags.map(tag => tag.name).join(', ');
    return {
      short: localise('annotations-actions.delete.shortdesc', 'Remove annotation'),
      long: [name || kUntitledText, ...(tags ? [tags] : [])].join(': '),
    };
  }
  do(): void {
    this.annotations.deleteAnnotation(this.annotationId);
  }
  undo(): void {
    const { annotations, annotationId, stored } = this;
    const annotation = annotations.createAt(annotationId, TickPosition.from(stored), this.signals, false, stored.name);
    // The rest of the record is put back before add, so the list takes up a complete annotation.
    // The id is set from the action's text, "12" becoming 12, so that both agree.
    annotation.initSys({ ...readAnnotationSys(stored), id: Number(annotationId) });
    annotations.add(annotation, true);
    // The restored annotation becomes the active one, whichever was active before.
    annotations.setActive(annotation);
  }
}
