/** Gives datasets their regions, and lanes the way to show them. To be imported once by a window, before it opens recordings. */
import { setDatasetParts } from 'libs/chart-dataset/dataset-parts';
import { setLanesRegionsMaker } from 'libs/varn-channels/interactivity/with-standard-channels-regions';
import { DatasetRegions } from './dataset-regions';
import { ChannelsRegions } from './lanes-regions';

setDatasetParts({
  regions: { create: () => new DatasetRegions(), read: record => DatasetRegions.read(record) },
});
setLanesRegionsMaker(channels => new ChannelsRegions(channels));
