import { isSameIid, kChannelCalcsId, kISetDatasetSamplingFakeSysId } from 'engine/protocol/interface-ids';
import type { Iid } from 'engine/protocol/types';
import { ChannelCalculations } from '../calculations/set-channel-calculation';
import { DatasetCore } from './dataset-core';
import { DatasetHandle } from './dataset-handle';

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
