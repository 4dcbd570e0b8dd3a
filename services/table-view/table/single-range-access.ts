import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import type { RangeAccess } from 'libs/range-calc/range-calc-interfaces';
import type { RangeCalcDescriptor } from './range-calc-descriptor';
import type { TableContents } from './table-contents';

/** What one column computes of one recording. Made only for columns that the table has. */
export class SingleRangeAccess implements RangeAccess {
  readonly calculationDescriptor: RangeCalcDescriptor;
  readonly valid = true;

  constructor(
    readonly dataset: Dataset,
    readonly regionType: string,
    readonly channelName: string,
    readonly channel: Signal,
    readonly channelUnit: string,
    readonly calcClassName: string,
    readonly dataAccess: TableContents,
  ) {
    this.calculationDescriptor = dataAccess.calcDescriptors.get(
      regionType,
      channelName,
      channelUnit,
      calcClassName,
    ) as RangeCalcDescriptor;
  }

  static fromOther(other: SingleRangeAccess, dataset: Dataset, calcClassName: string): SingleRangeAccess {
    const { regionType, channelName, channel, channelUnit, dataAccess } = other;
    return new SingleRangeAccess(dataset, regionType, channelName, channel, channelUnit, calcClassName, dataAccess);
  }
  forDataset(dataset: Dataset): SingleRangeAccess {
    return SingleRangeAccess.fromOther(this, dataset, this.calcClassName);
  }

  get metadataCategoryName(): string | undefined {
    return this.calculationDescriptor.metadataCategoryName;
  }
  get metadataCategory(): string | undefined {
    return this.calculationDescriptor.metadataCategory;
  }
}
