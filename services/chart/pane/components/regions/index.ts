export { LaneRegions } from './lane-regions';
export { RegionNames } from './region-names';
