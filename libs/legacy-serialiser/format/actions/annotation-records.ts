/** Old actions on annotations, as the audit of a project describes them. */
import { SysTimeMode } from 'engine/protocol/enums/time';
import type { TickPosition } from 'engine/protocol/types';
import { createSimpleSchema } from 'libs/serialiser/model-schema';
import { primitive } from 'libs/serialiser/primitive';
import { object } from 'libs/serialiser/prop-types';
import { type BlocksView, current } from '../../current-models';
import { actionRecord, type Field, number, refersTo, tell, text, untitledWhenEmpty } from './action-record';

/**
 * Lists just the members the texts here read. The dataset id finds the blocks view for a drag; the
 * conversion turns a block and an offset into seconds.
 */
interface Annotation {
  dataset: { id: string };
  convertPositionToSeconds(blockIndex: number, offset: number, mode: SysTimeMode): number;
}

interface SignalSet {
  multiple: boolean;
  signals: readonly { displayName: string }[];
  displayName: string;
  syncWithDataset(dataset: object): void;
}

const TickPositionSchema = createSimpleSchema({ blockIndex: primitive(), offsetInBlock: primitive() });
/**
 * Must stand above the records that use it: their field maps are built while the module loads, and
 * a const cannot be read before its own line has run.
 */
export const tickPosition: Field<TickPosition> = { form: () => object(TickPositionSchema) };

export const SetAnnotationNameAction = actionRecord(
  'SetAnnotationNameAction',
  { originalName: text, name: text },
  {
    short: 'Set annotation name',
    long: ({ originalName, name }) => `from ${untitledWhenEmpty(originalName)} to ${untitledWhenEmpty(name)}`,
  },
);

export const AddAnnotationTagAction = actionRecord(
  'AddAnnotationTagAction',
  { name: text, tag: text },
  { short: ({ name }) => `Add annotation tag to ${untitledWhenEmpty(name)}`, long: ({ tag }) => tag },
);

export const DeleteTagAction = actionRecord(
  'DeleteTagAction',
  { name: text, deletedTag: text },
  {
    short: ({ name }) => `Delete annotation tag from ${untitledWhenEmpty(name)}`,
    long: ({ deletedTag }) => deletedTag,
  },
);

export const SetColorAction = actionRecord(
  'SetColorAction',
  { annotationDescription: text },
  { short: 'Set annotation color', long: ({ annotationDescription }) => annotationDescription },
);

/**
 * `secondsIntoBlock` can be handed over here although it is declared further down, because
 * function declarations are hoisted. It takes the record itself, so the two field names must match
 * its parameter.
 */
export const SetAnnotationSecondsAction = actionRecord(
  'SetAnnotationSecondsAction',
  { secondsFromStartOfBlock: number, blockIndex: number },
  { short: 'Set annotation position', long: secondsIntoBlock },
);

export const SetAnnotationTickPosAction = actionRecord(
  'SetAnnotationTickPosAction',
  { actionSubject: refersTo<Annotation>(), position: tickPosition },
  {
    short: 'Adjust annotation position',
    long: ({ actionSubject, position }) => describePosition(actionSubject, position),
  },
);

export const DragScrollAnnotationAction = actionRecord(
  'DragScrollAnnotationAction',
  { actionSubject: refersTo<Annotation>(), autoScroll: text, to: number },
  {
    short: 'Adjust annotation position while scrolling',
    long: ({ actionSubject, autoScroll, to }) => {
      // A record without a target has no position to tell. Leaving here also means that no blocks
      // view is looked up for it.
      if (to === undefined) return '';
      // The view belongs to the dataset of the annotation and is needed to turn the stored pixel
      // into a block and an offset.
      const view = current('getBlocksView')(actionSubject.dataset.id);
      return describePosition(actionSubject, calcAnnotationPos(autoScroll, view, to));
    },
  },
);

export const SetAnnotationSignalsActions = actionRecord(
  'SetAnnotationSignalsActions',
  {
    annotationDescription: text,
    originalSignals: refersTo<SignalSet>(),
    signals: refersTo<SignalSet>(),
    dataset: refersTo<object>(),
  },
  {
    // The inner template adds the space together with the description: 'Spike' gives 'Set
    // annotation Spike', and an empty description gives 'Set annotation' with no trailing space.
    short: ({ annotationDescription }) => `Set annotation${annotationDescription && ` ${annotationDescription}`}`,
    long: ({ originalSignals, signals }) => `from ${describeSignals(originalSignals)} to ${describeSignals(signals)}`,
    // The dataset check comes first, so a record without one throws before either signal set is
    // touched. Both sets are then synced with the same dataset, as the long text describes the old
    // one as well as the new one.
    complete: ({ dataset, signals, originalSignals }) => {
      if (!dataset) throw new Error('The action was stored without its dataset');
      signals.syncWithDataset(dataset);
      originalSignals.syncWithDataset(dataset);
    },
  },
);

export const SetActiveAnnotationAction = actionRecord(
  'SetActiveAnnotationAction',
  {
    actionSubject: refersTo<{ get(id: string): unknown }>(),
    activeAnnotationId: text,
    annotationDescription: text,
  },
  {
    // An id alone is not enough: the subject must still find something under it. An empty id skips
    // the lookup, and both failures read as 'Clear annotation'.
    short: ({ actionSubject, activeAnnotationId }) =>
      activeAnnotationId && actionSubject.get(activeAnnotationId) ? 'Select annotation' : 'Clear annotation',
    long: ({ annotationDescription }) => annotationDescription,
  },
);

export const CreateAnnotationAtEndAction = actionRecord(
  'CreateAnnotationAtEndAction',
  { annotationName: text, channelSet: refersTo<SignalSet>() },
  {
    short: ({ annotationName }) => `Create quick annotation: ${untitledWhenEmpty(annotationName)}`,
    long: ({ channelSet }) => tell`to ${channelSet.displayName}`,
  },
);

interface SubjectsView {
  activeSubjectSet: { dataset: { metadata: { name: string } } };
}

export const NavigateToAnnotationAction = actionRecord(
  'NavigateToAnnotationAction',
  { actionSubject: refersTo<SubjectsView>(), activeAnnotation: refersTo<{ displayName: string } | undefined>() },
  {
    // An undefined annotation is a valid state and means that the selection was cleared. The long
    // text is then empty, and the path down to the dataset name is not followed.
    short: ({ activeAnnotation }) => (activeAnnotation ? 'Navigate to annotation' : 'Clear annotation'),
    long: ({ activeAnnotation, actionSubject }) =>
      activeAnnotation
        ? `${activeAnnotation.displayName} in ${actionSubject.activeSubjectSet.dataset.metadata.name}`
        : '',
  },
);

export const ZoomToClusterAction = actionRecord(
  'ZoomToClusterAction',
  { activeAnnotation: refersTo<object | undefined>(), annotationDescription: text },
  {
    short: ({ activeAnnotation }) => (activeAnnotation ? 'Zoom to show annotation' : ''),
    long: ({ activeAnnotation, annotationDescription }) => (activeAnnotation ? annotationDescription : ''),
  },
);

/** Where an annotation was dragged to while the view scrolled: at the edge towards which it scrolled. */
export function calcAnnotationPos(autoScroll: string, view: BlocksView, pixel: number): TickPosition {
  // `pixel` is taken as the left edge of the view. With a width of 800 and a pixel of 120, 'left'
  // looks up 120, and any other value of `autoScroll` looks up 920, the right edge.
  const { blockIndex, offsetInBlock } = view.virtualPixToTickPos(autoScroll === 'left' ? pixel : pixel + view.width);
  return { blockIndex, offsetInBlock };
}

/**
 * Blocks are stored from 0 and told from 1: 2.5 seconds with `blockIndex` 0 gives '2.5 seconds
 * into block 1'. A missing index counts as 0. Also used by the region records.
 */
export function secondsIntoBlock(record: { secondsFromStartOfBlock?: number; blockIndex?: number }): string {
  return `${record.secondsFromStartOfBlock} seconds into block ${(record.blockIndex ?? 0) + 1}`;
}

function describePosition(annotation: Annotation, { blockIndex, offsetInBlock }: TickPosition): string {
  // Rounds to a whole offset before the conversion, so the seconds belong to that rounded offset
  // and not to the stored fraction.
  const offset = Math.round(offsetInBlock);
  // The mode has to count from the start of the block, since the text that follows says 'into
  // block'.
  const seconds = annotation.convertPositionToSeconds(blockIndex, offset, SysTimeMode.kFromStartOfBlock);
  // `toFixed` limits the seconds to five decimals and `Number` drops the trailing zeros: 1.5
  // becomes '1.50000' and then 1.5 again, while 0.1234567 becomes 0.12346.
  return secondsIntoBlock({ secondsFromStartOfBlock: Number(seconds.toFixed(5)), blockIndex });
}

/**
 * `multiple` decides before the list is looked at. Otherwise the first signal stands for the whole
 * set, and an empty list gives undefined.
 */
function describeSignals({ multiple, signals }: SignalSet): string | undefined {
  return multiple ? 'All Channels' : signals[0]?.displayName;
}
