/*
 * Gives the regions that repeat at a fixed period within one block, and the inputs for the three
 * times that define them. generate reads the settings, turns them into ticks at the rate of the
 * block and yields regions from left to right until one passes the bounds. Nothing is kept between
 * calls, so a region has the same place and id whichever part of the block is asked for.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { is } from 'libs/factory';
import { localise } from 'libs/localisation/localise';
import type { MetadataKeyEntry } from 'libs/persistence/metadata-key-cache';
import { makePlaceId } from 'libs/varn-regions/place-id';
import { z } from 'zod';
import { DurationInput } from './duration-input';
import { type BlockBounds, IRegionGenerator, type LocalRegion } from './region-generator';
import { type DurationRecord, DurationSchema, secondsToTicks, toSeconds } from './region-time';

const DataSchema = z.object({ offset: DurationSchema, length: DurationSchema, period: DurationSchema });
type Data = z.infer<typeof DataSchema>;

const seconds = (duration: number): DurationRecord => ({ duration, unit: 's' });

const kFields: { field: keyof Data; label: string; title?: string }[] = [
  {
    field: 'offset',
    label: localise('region-generator.time.offset', 'Start offset'),
    title: localise('region-generator.time.offset.title', 'Start offset, from the start of the block'),
  },
  { field: 'length', label: localise('region-generator.time.length', 'Region duration') },
  { field: 'period', label: localise('region-generator.time.period', 'Region period') },
];

/** Regions of one length, each a period after the one before, beginning anew in every block. */
@is(IRegionGenerator)
export class TimeGenerator {
  static readonly key = 'time';
  static readonly title = localise('region-generator.kind.time', 'At regular times');
  /**
   * A longer block only adds regions at its end: hard.right decides when to stop, not where a
   * region lies.
   */
  static readonly onlyGrows = true;
  static readonly default: Data = { offset: seconds(0), length: seconds(1), period: seconds(1) };

  static *generate(
    data: unknown,
    { datasetSys }: Pick<Dataset, 'datasetSys'>,
    { index, bounds: { hard, soft } }: { index: number; bounds: BlockBounds },
  ): Generator<LocalRegion> {
    const settings = DataSchema.safeParse(data).data;
    if (!settings) return;
    const toTicks = (time: DurationRecord) => secondsToTicks(toSeconds(time), datasetSys, index);
    // The result may hold a part of a tick, which is kept until a place is rounded.
    const [offset, length, period] = [settings.offset, settings.length, settings.period].map(toTicks);
    // Less than a tick would give regions without end.
    if (!(length >= 1 && period >= 1)) return;
    // Regions that overlap may begin before the offset, as long as they reach beyond it.
    const firstThatReaches = Math.floor((Math.max(soft.left, offset) - length - offset) / period) + 1;
    // What a region shares with each neighbour. With length 600 and period 500 this is 100, so
    // 0-600 has 100-500 to itself.
    const shared = Math.max(0, Math.round(length - period));
    // With offset 500, length 1200 and period 400, step -2 would reach beyond the offset but begin
    // at -300, so the first step taken is -1, at 100.
    const firstWithin = Math.ceil((hard.left - offset) / period);
    for (let step = Math.max(firstThatReaches, firstWithin); ; step++) {
      // Counted from the offset each time: a period of a part of a tick must not add up to an error.
      const left = Math.round(offset + step * period);
      // Rounded from the exact sum, not from the rounded start, so that regions without gaps meet:
      // at a third of a second 333-667 is followed by 667-1000.
      const right = Math.round(offset + step * period + length);
      if (right > hard.right || left > soft.right) return;
      yield {
        left,
        right,
        id: makePlaceId(index, { left, right }),
        own: { left: left + shared, right: right - shared },
      };
    }
  }

  static ui(data: unknown, update: (data: Data) => void) {
    // Settings that cannot be read are shown as the defaults, and the first change replaces them
    // with a complete set.
    const settings = DataSchema.safeParse(data).data ?? TimeGenerator.default;
    return kFields.map(({ field, label, title }) => (
      <DurationInput
        key={field}
        label={label}
        title={title}
        value={settings[field]}
        isAboveZero={field !== 'offset'}
        onChange={value => update({ ...settings, [field]: value })}
      />
    ));
  }

  static getMetadataKeys(): MetadataKeyEntry[] {
    return [];
  }
}
