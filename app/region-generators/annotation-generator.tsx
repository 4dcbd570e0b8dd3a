/*
 * Makes one region for each annotation of a block that passes the stored conditions, and draws the
 * form in which those settings are edited. The settings arrive as unknown data, so generate and ui
 * both check them against the same schema: on a mismatch generate yields nothing, while ui falls
 * back to the default. Each edit in the form sends out a complete new settings object and leaves
 * the old one as it was.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { Separator } from 'libs/components/forms/separator';
import { is } from 'libs/factory';
import { localise } from 'libs/localisation/localise';
import type { MetadataKeyEntry } from 'libs/persistence/metadata-key-cache';
import { getAnnotations } from 'libs/varn-annotations/annotations-access';
import type { Recording } from 'libs/varn-recordings/recording';
import { z } from 'zod';
import { ConditionSchema, conditionsSatisfied } from './conditions/annotation-conditions';
import { ConditionList } from './conditions/condition-list';
import { kSignalSelections, SignalSelector } from './conditions/signal-selector';
import { DurationInput } from './duration-input';
import { IRegionGenerator, type LocalRegion } from './region-generator';
import { DurationSchema, secondsToTicks, toSeconds } from './region-time';

const DataSchema = z.object({
  conditions: z.array(ConditionSchema),
  /** From the annotation; before it when negative. */
  duration: z.object({ start: DurationSchema, end: DurationSchema }),
  /** Moves both ends. */
  offset: DurationSchema,
  signals: z.enum(kSignalSelections),
});
type Data = z.infer<typeof DataSchema>;

/** A region around each annotation that meets the conditions. */
@is(IRegionGenerator)
export class SingleAnnotationGenerator {
  static readonly key = 'annotation';
  static readonly title = localise('region-generator.kind.annotation', 'Around annotations');
  static readonly onlyGrows = false;
  /**
   * A region of one second that begins at the annotation; the empty list of conditions lets every
   * annotation through.
   */
  static readonly default: Data = {
    conditions: [],
    duration: { start: { duration: 0, unit: 's' }, end: { duration: 1, unit: 's' } },
    offset: { duration: 0, unit: 's' },
    signals: 'generator signals',
  };

  static *generate(data: unknown, dataset: Dataset, { index }: { index: number }): Generator<LocalRegion> {
    // safeParse leaves data undefined instead of throwing, so settings of another shape end the
    // generator before its first region.
    const settings = DataSchema.safeParse(data).data;
    const annotations = getAnnotations(dataset);
    if (!settings || !annotations) return;
    const { conditions, duration, offset, signals } = settings;
    const toTicks = (seconds: number) => secondsToTicks(seconds, dataset.datasetSys, index);
    // The offset is added in seconds, before the conversion: a start of -0.5 s with an offset of
    // 0.2 s becomes -0.3 s.
    const start = toTicks(toSeconds(duration.start) + toSeconds(offset));
    const end = toTicks(toSeconds(duration.end) + toSeconds(offset));
    for (const annotation of annotations.items.values()) {
      const { blockIndex, offsetInBlock } = annotation.tickPos;
      // Positions count from the start of a block, and the lengths above were converted for this
      // index, so annotations of other blocks are passed over.
      if (blockIndex !== index || !conditionsSatisfied(conditions, annotation)) continue;
      // A drag leaves annotations between two ticks. They belong to the one before, also in exported texts.
      const tick = Math.floor(offsetInBlock);
      // With tick 100 and a start of -250 ticks, left is -150: the ends are not held within the
      // block here. The id follows from the annotation's own, so it stays the same from run to
      // run.
      yield {
        left: Math.round(tick + start),
        right: Math.round(tick + end),
        id: `annotation-${annotation.id}`,
        signalSet: signals === 'annotation signals' ? annotation.signalSet : undefined,
        parentAnnotation: annotation,
      };
    }
  }

  static ui(data: unknown, update: (data: Data) => void) {
    // The default is only shown, not stored: update is called by the inputs alone, when something
    // is edited.
    const settings = DataSchema.safeParse(data).data ?? SingleAnnotationGenerator.default;
    const { conditions, duration, offset, signals } = settings;
    return (
      <>
        <ConditionList conditions={conditions} update={changed => update({ ...settings, conditions: changed })} />
        <Separator customMargin="4px 0" />
        <DurationInput
          label={localise('region-generator.annotation.start', 'Region start')}
          title={localise('region-generator.annotation.start.title', 'Region start, from the annotation')}
          value={duration.start}
          onChange={start => update({ ...settings, duration: { ...duration, start } })}
        />
        <DurationInput
          label={localise('region-generator.annotation.end', 'Region end')}
          title={localise('region-generator.annotation.end.title', 'Region end, from the annotation')}
          value={duration.end}
          onChange={end => update({ ...settings, duration: { ...duration, end } })}
        />
        <DurationInput
          label={localise('region-generator.annotation.offset', 'Offset')}
          title={localise('region-generator.annotation.offset.title', 'Offset, which moves both ends of the region')}
          value={offset}
          onChange={changed => update({ ...settings, offset: changed })}
        />
        <Separator customMargin="4px 0" />
        <SignalSelector selection={signals} update={changed => update({ ...settings, signals: changed })} />
      </>
    );
  }

  /**
   * Asks the recording's cache for the keys kept under "annotation" instead of walking the
   * annotations here.
   */
  static getMetadataKeys({ state }: Recording): MetadataKeyEntry[] {
    return state.metadataKeyCache.getKeys('annotation');
  }
}
