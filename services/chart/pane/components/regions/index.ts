export { LaneRegions } from './lane-regions';
