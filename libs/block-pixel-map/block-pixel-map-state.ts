/*
 * Holds the persisted compression and mode of a map, plus the check for usable compressions; the
 * fields themselves accept whatever is assigned.
 */
import { Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { observable } from 'mobx';
import { BlockPixelMapMode } from './block-pixel-map-mode';

/** What is stored of a map. */
@persistableClass('BlockPixelMapState')
export class BlockPixelMapState extends Persistable {
  @varnSerializable() @observable accessor ticksPerPixel = 1;
  @varnSerializable() accessor mode = BlockPixelMapMode.RoundDataPixelsUp;
}

/**
 * `Number.isFinite` converts nothing, so the string '5' fails, as do NaN and Infinity.
 */
export const isUsableTicksPerPixel = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0;
