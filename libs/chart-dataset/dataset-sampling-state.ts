import { assert } from 'libs/utility/assert';
import { observable } from 'mobx';

/** The block that is being sampled, for those who show how it grows. */
export class DatasetSamplingState {
  /** In ticks, at the last sampling update. */
  @observable accessor blockLength: number;

  constructor(
    readonly block: number,
    readonly secsPerTick: number,
    blockLength: number,
  ) {
    this.blockLength = blockLength;
    assert(block >= 0, 'The sampled block has no index');
    assert(secsPerTick > 0, 'The sampled block has no tick rate');
    assert(blockLength >= 0, 'The sampled block has no length');
  }
}
