export { BlockPixelMap } from './block-pixel-map';
export { BlockPixelMapMode } from './block-pixel-map-mode';
