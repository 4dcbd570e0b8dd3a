/** The lanes of a recording with its regions, region types and a sidebar, without a page. */
import 'libs/varn-recordings/all-recording-parts';
import type { TestEngine } from 'engine/testing/start-engine';
import { setRecordingLookup } from 'libs/chart-dataset/recording-lookup';
import { makeTickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';
import { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import { openRecordedChart, type RecordedChart } from 'libs/varn-channels/interactivity/testing/recorded-chart';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { SearchesModel } from 'libs/varn-project/searches-model';
import { lookupRecordingFromDataset } from 'libs/varn-recordings/dataset-recording-migration';
import { Selection } from 'libs/varn-selection/selection';
import { ActiveProperties } from 'libs/varn-state/active-properties';
import { kRegionPropertiesId, type UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { cast, partialImpl } from 'libs/varn-testing/partial-impl';
import type { DatasetRegions } from '../dataset-regions';
import { getDatasetRegions } from '../dataset-regions-access';
import type { ChannelsRegions } from '../lanes-regions';
import type { Region } from '../region';
import { kNoType } from '../regions-interfaces';

/**
 * The recorded chart together with what a test of regions acts on. activeProperties is the very
 * object that the UI store reads, so a test can tell from its id which properties view was opened.
 */
export interface ChartWithRegions extends RecordedChart {
  regions: DatasetRegions;
  laneRegions: ChannelsRegions;
  activeProperties: ActiveProperties;
  /** Undoable, over the given lanes or all. */
  addRegion(id: string, left: TickPositionRecord, right: TickPositionRecord, lanes?: number[]): Region;
}

/** Four lanes of 100 pixels, 300 wide. Two blocks of 2000 ticks, 10 to a pixel. */
export async function openChartWithRegions(
  engine: TestEngine,
  getProjectModelById: (id: string) => object | undefined = () => undefined,
): Promise<ChartWithRegions> {
  const activeProperties = new ActiveProperties();
  // The sidebar is reduced to one id: showing the properties of a region sets it to
  // kRegionPropertiesId, going back to the chart view sets it to 'Default'.
  setUIStore(
    partialImpl<UIStore>({
      persistentStore: { activeProperties },
      // A getter, since a plain property would keep the id that was active when this object was
      // made.
      get idOfActiveProperties() {
        return activeProperties.id;
      },
      showRegionPropertiesInSidebar: () => activeProperties.set(kRegionPropertiesId),
      showActiveChartViewPropertiesInSidebar: () => activeProperties.set('Default'),
    }),
  );
  const chart = await openRecordedChart(engine);
  const { dataset, lanes, recording, channelDescriptors } = chart;
  const annotations = new StandardAnnotations();
  annotations.init(dataset);
  dataset.annotations = annotations;
  setRecordingLookup(lookupRecordingFromDataset);
  // The project knows a single recording, which is also the active one.
  setGlobalProjectInstance({
    recordings: {
      // The recording is found under the id of its dataset; for another id the answer is
      // undefined, as for a recording that is not open.
      get: (id: string) => (id === dataset.id ? recording : undefined),
      openedRecordings: [recording],
      recordingHolders: [],
    },
    getActiveRecording: () => recording,
    getProjectModelById,
    views: { addHost: () => {} },
    searches: new SearchesModel(),
  });
  const regions = getDatasetRegions(dataset);
  const addRegion: ChartWithRegions['addRegion'] = (id, left, right, places) => {
    // An index without a lane is dropped: with four lanes, [0, 9] selects just the first. Leaving
    // the lanes out means all, but an empty list means none.
    const channels = places?.flatMap(place => channelDescriptors.all[place] ?? []) ?? 'ALL';
    // Selection compares its ends with methods of TickPosition, which a plain record lacks.
    const at = ({ blockIndex, offsetInBlock }: TickPositionRecord) => makeTickPosition(blockIndex, offsetInBlock);
    // The left end is passed as the start, so the selection counts as made from left to right as
    // long as left does not lie after right.
    const selection = new Selection(dataset, channelDescriptors, at(left), at(right), channels);
    // The promise is not awaited, so the region has to be among the regions as soon as this call
    // returns, or the next line would not find it.
    void regions.uaCreateRegionFromSelection(id, { selection }, kNoType);
    return regions.getRegion(id)?.editable as Region;
  };
  // The cast holds where ChannelsRegions was registered as the maker of the regions of lanes, as
  // supply-regions.ts does.
  return { ...chart, regions, laneRegions: cast<ChannelsRegions>(lanes.regions), activeProperties, addRegion };
}
