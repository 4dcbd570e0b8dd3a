import type { Iid } from 'engine/protocol/types';
import { isSameIid } from '../handle';
import { DatasetCore } from './dataset-core';
import { DatasetHandle } from './dataset-handle';

export const kISetDatasetSamplingFakeSysId = '1264718c-7031-11ed-a1eb-0242ac120002';

/** A dataset without project and file. Without devices it can be sampled into by the page itself. */
export class DatasetSysImpl extends DatasetHandle {
  constructor(numRecordedSignals = 4) {
    super(new DatasetCore({ slots: numRecordedSignals }));
  }

  override queryInterface(iid: Iid): object | undefined {
    if (isSameIid(iid, kISetDatasetSamplingFakeSysId)) return this.core.manager ? undefined : this.core.fake;
    return super.queryInterface(iid);
  }
}
