/** What a recording stores of its chart view. */
import { SubjectSet, SubjectSetSchema } from 'libs/chart-dataset/subject-set';
import type { Serialize } from 'libs/persistence/save';
import { requireExists } from 'libs/utility/assert';
import type { ChannelDescriptors } from 'libs/varn-channels/channel-descriptors';
import { StandardChannelsModel } from 'libs/varn-channels/interactivity/standard-channels-model';
import { observableRef } from 'mobx';
import { z } from 'zod';

/** Stored: never change it. */
export const kChartViewModelTypeId = 'ChartViewImpl';

/** Stored numbers: never change one. */
export enum ChartViewVersions {
  /** The parts are in a member "state". */
  First = 1,
  UseReadWrite = 2,
}

const PartsSchema = z.object({
  /** The lanes and the channels check their own records. */
  _main: z.unknown().optional(),
  subjectSetRef: SubjectSetSchema,
  channelDescriptors: z.unknown(),
});

export type StoredChartViewParts = z.infer<typeof PartsSchema>;

const ChartViewSchema = z.union([
  z.object({ state: PartsSchema, version: z.literal(ChartViewVersions.First) }),
  PartsSchema.extend({ version: z.literal(ChartViewVersions.UseReadWrite) }),
]);

export function parseChartView(record: unknown): StoredChartViewParts {
  const stored = ChartViewSchema.parse(record);
  return 'state' in stored ? stored.state : stored;
}

export class ChartViewPersistState {
  @observableRef accessor _main: StandardChannelsModel | undefined;
  @observableRef accessor subjectSetRef: SubjectSet | undefined;
  @observableRef accessor channelDescriptors: ChannelDescriptors | undefined;
}

export class ChartViewPersistable {
  readonly _typeId_ = kChartViewModelTypeId;
  protected state = new ChartViewPersistState();

  /** The lanes in which the user works. */
  get main(): StandardChannelsModel {
    return requireExists(this.state._main, 'The chart view is used before it has its lanes');
  }
  /** Of the main lanes and of the overview. */
  get channelDescriptors(): ChannelDescriptors {
    return requireExists(this.state.channelDescriptors, 'The chart view is used before it has its channels');
  }

  get subjectSetRef(): SubjectSet | undefined {
    return this.state.subjectSetRef;
  }
  /** Takes over a copy. */
  set subjectSetRef(subjectSet: SubjectSet | undefined) {
    this.state.subjectSetRef = subjectSet && new SubjectSet(subjectSet);
  }

  /** A scale that was asked for is stored, not the one before it. */
  async onBeforeSerializeAsync(): Promise<void> {
    await this.state._main?.completeAutoscale();
  }
  write(serialize: Serialize): object {
    const { _main, subjectSetRef, channelDescriptors } = this.state;
    return {
      ...(_main instanceof StandardChannelsModel && { _main: _main.write(serialize) }),
      subjectSetRef: subjectSetRef?.write(),
      channelDescriptors: channelDescriptors?.write(serialize),
      _typeId_: kChartViewModelTypeId,
      version: ChartViewVersions.UseReadWrite,
    };
  }
}
