import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalId, SignalIdSchema } from 'libs/chart-dataset/signal-id';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { action } from 'mobx';
import { z } from 'zod';
import { getDatasetRegions } from './dataset-regions-access';
import { Region } from './region';
import { RegionSchema } from './region-persist';

/** Stored with actions, among their own fields. */
export const RegionsOfSignalsSchema = z.object({
  regionsToOutputSignalMap: z.record(z.string(), z.array(SignalIdSchema)),
  removedRegions: z.array(RegionSchema),
});

/**
 * For every action that takes signals away: their regions lose them, and those that are left without a signal go, too. Nobody
 * would see them any more. The undo, once the signals are there again, puts all back.
 */
export class RegionsOfSignals {
  constructor(
    private readonly signalsOfRegions: ReadonlyMap<string, readonly SignalId[]> = new Map(),
    private removed: readonly Region[] = [],
  ) {}

  /** Before anything is taken away. */
  static of(dataset: Dataset, signals: readonly Signal[]): RegionsOfSignals {
    return new RegionsOfSignals(
      new Map(
        getDatasetRegions(dataset).allRegions.flatMap(({ id: regionId, signalSet }): [string, SignalId[]][] => {
          const ids = signals.filter(({ id }) => signalSet.has(id)).map(({ id }) => id.clone());
          return ids.length > 0 ? [[regionId, ids]] : [];
        }),
      ),
    );
  }

  static read({ regionsToOutputSignalMap, removedRegions }: z.infer<typeof RegionsOfSignalsSchema>): RegionsOfSignals {
    return new RegionsOfSignals(
      new Map(Object.entries(regionsToOutputSignalMap).map(([regionId, ids]) => [regionId, ids.map(SignalId.read)])),
      removedRegions.map(Region.read),
    );
  }
  write(): z.infer<typeof RegionsOfSignalsSchema> {
    return {
      regionsToOutputSignalMap: Object.fromEntries(
        [...this.signalsOfRegions].map(([regionId, ids]) => [regionId, ids.map(id => id.write())]),
      ),
      removedRegions: this.removed.map(region => region.write()),
    };
  }

  @action takeAway(dataset: Dataset): void {
    const regions = getDatasetRegions(dataset);
    const removed: Region[] = [];
    for (const [regionId, ids] of this.signalsOfRegions) {
      const region = regions.getRegion(regionId)?.editable;
      if (!region?.signalSet.specificIds) continue;
      for (const id of ids) region.signalSet.removeSpecificId(id);
      if (region.signalSet.specificIds.length > 0) continue;
      removed.push(region.clone());
      regions.deleteRegion(regionId);
    }
    this.removed = removed;
  }

  @action putBack(dataset: Dataset): void {
    const regions = getDatasetRegions(dataset);
    for (const removed of this.removed) {
      const region = removed.clone({ dataset });
      region.syncWithDataset(dataset);
      regions.addRegionToCollections(removed.id, region);
    }
    for (const [regionId, ids] of this.signalsOfRegions) {
      const region = regions.getRegion(regionId)?.editable;
      if (!region?.signalSet.specificIds) continue;
      const { specificIds, subject } = region.signalSet;
      // A calculation that is made again under its id gives its signals the ids that they had.
      const back = ids.flatMap(({ localId }) => dataset.signals.findByLocalId(localId)?.id ?? []);
      const signalSet = new SignalSet([...specificIds, ...back], subject);
      signalSet.syncWithDataset(dataset);
      region.setSignalSet(signalSet);
    }
  }
}
