import type { Iid } from 'engine/protocol/types';
import { ChannelCalculations } from '../calculations/set-channel-calculation';
import { isSameIid } from '../handle';
import { DatasetCore } from './dataset-core';
import { DatasetHandle } from './dataset-handle';

export const kISetDatasetSamplingFakeSysId = '1264718c-7031-11ed-a1eb-0242ac120002';
const kChannelCalcsId = 'eea3465c-9c4e-11ed-a8fc-0242ac120002';

/** A dataset without project and file. Without devices it can be sampled into by the page itself. */
export class DatasetSysImpl extends DatasetHandle {
  constructor(numRecordedSignals = 4) {
    super(new DatasetCore({ slots: numRecordedSignals }));
  }

  override queryInterface(iid: Iid): object | undefined {
    if (isSameIid(iid, kISetDatasetSamplingFakeSysId)) return this.core.manager ? undefined : this.core.fake;
    if (isSameIid(iid, kChannelCalcsId)) return new ChannelCalculations(this.core);
    return super.queryInterface(iid);
  }
}
