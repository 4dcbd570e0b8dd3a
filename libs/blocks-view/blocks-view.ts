import type { BlockPixelMapOptions } from 'libs/block-pixel-map/block-pixel-map';
import { BlockPixelMap } from 'libs/block-pixel-map/block-pixel-map';
import { BlockPixelMapState } from 'libs/block-pixel-map/block-pixel-map-state';
import type { RecordingTicksUpdater, SamplingTickSource } from 'libs/block-pixel-map/recording-ticks-updater';
import { makeSmoothRecordingTicksUpdater } from 'libs/block-pixel-map/smooth-recording-ticks-updater';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { TickPosition, TickPositionRecord } from 'libs/chart-dataset/types';
import { isEventEmitter, type ModelEvent } from 'libs/event-listeners/event-listeners';
import { object, Persistable, varnSerializable } from 'libs/persistence/index';
import type { PropSchema } from 'libs/serialiser/model-schema';
import type { Maybe } from 'libs/utility/maybe';
import { observable, runInAction } from 'mobx';
import type { ScrollableBlocksViewBase } from './scrollable-blocks-view-base';

export type TicksUpdaterCreator = (tickSource: SamplingTickSource) => RecordingTicksUpdater;

export type BlocksViewEvent =
  { type: 'cursor-position-changed'; position: TickPosition } | { type: 'mouse-leave' } | ModelEvent;

/** Pixels, of the view or of its map. */
export interface PixelSpan {
  left: number;
  right: number;
}

/**
 * The time axis of one recording as a strip of some width, with the pointer over it. Here all of the recording is shown from
 * its start, so that pixels of the view ("client pixels") are those of the map; views that scroll derive from
 * `ScrollableBlocksViewBase`.
 */
export class BlocksView extends Persistable {
  /** Of the area that shows data. */
  @observable accessor width = 0;
  @observable accessor cursorX = 0;
  @observable accessor cursorY = 0;
  /** Of use once a subclass has given it the dataset. */
  @varnSerializable(storedPixelMap()) accessor blockPixelMap = new BlockPixelMap();
  declare dataset: Dataset;
  ticksUpdaterCreator: TicksUpdaterCreator = makeSmoothRecordingTicksUpdater;
  @observable accessor recording = false;
  private _mouseIsOver = false;

  setTicksUpdaterCreator(creator: TicksUpdaterCreator): void {
    this.ticksUpdaterCreator = creator;
  }

  get scrollable(): ScrollableBlocksViewBase | undefined {
    return undefined;
  }

  get hasData(): boolean {
    return this.blockPixelMap.getWorldLengthInVirtualPixels() > 0;
  }

  init(_dataset: Dataset, _options?: BlockPixelMapOptions): void {}
  onRecordingStarted(_tickSource: Maybe<SamplingTickSource>, _recordFlags: number): void {}
  onRecordingStopped(_dataset: Dataset, _info: object): void {}
  onRecordEnd(_dataset: Dataset, _info: object): void {}
  onRecordingUpdate(): void {}
  dispose(): void {}

  setWidth(width: number): void {
    this.width = width;
  }

  // Positions

  tickPosToVirtualPix(position: TickPositionRecord): number {
    return this.blockPixelMap.tickPosToVirtualPix(position);
  }
  virtualPixToTickPos(virtualPixel: number): TickPosition {
    return this.blockPixelMap.virtualPixToTickPos(virtualPixel);
  }
  tickPosToClientPix(position: TickPositionRecord): number {
    return this.tickPosToVirtualPix(position);
  }
  clientPixToTickPos(clientPixel: number): TickPosition {
    return this.virtualPixToTickPos(clientPixel);
  }
  virtualPixelRangeToClient({ left, right }: PixelSpan): PixelSpan {
    return { left, right };
  }

  getDataLimitedClientToTickPosition(_clientX: number): TickPosition {
    throw new Error('Not implemented');
  }
  getDataLimitedClientPixel(cursorX: number): number {
    return Math.min(this.getContainerLimitedCursorClientX(cursorX), this.blockPixelMap.getWorldLengthInVirtualPixels());
  }
  getDataLimitedVirtualPixel(cursorX: number): number {
    return this.getDataLimitedClientPixel(cursorX);
  }
  getDataLimitedClientCursorTickPosition(cursorX: number): TickPosition {
    return this.blockPixelMap.virtualPixelToTickPositionForCursor(this.getDataLimitedVirtualPixel(cursorX));
  }

  // The pointer

  get cursorPosition(): { x: number; y: number } {
    return { x: this.getContainerLimitedCursorClientX(this.cursorX), y: this.cursorY };
  }
  set cursorPosition({ x, y }: { x: number; y: number }) {
    const position = this.getDataLimitedClientCursorTickPosition(x);
    this.setCursorPosition(x, y);
    this.tell({ type: 'cursor-position-changed', position });
  }

  get mouseIsOver(): boolean {
    return this._mouseIsOver;
  }
  set mouseIsOver(isOver: boolean) {
    this._mouseIsOver = isOver;
    if (!isOver) this.tell({ type: 'mouse-leave' });
  }

  /** None until the pointer has been over the view. */
  get cursorTickPosition(): TickPosition | undefined {
    return this.cursorX === 0 ? undefined : this.getDataLimitedClientCursorTickPosition(this.cursorX);
  }

  getContainerLimitedCursorClientX(cursorX: number): number {
    return Math.max(0, Math.min(cursorX, this.width));
  }
  get dataLimitedCursorClientX(): number {
    return this.getDataLimitedClientPixel(this.cursorX);
  }

  /** Tells nobody. */
  setCursorPosition(x: number, y: number): void {
    runInAction(() => {
      this.cursorX = x;
      this.cursorY = y;
    });
  }

  private tell(event: BlocksViewEvent): void {
    if (isEventEmitter(this)) this.emit(event);
  }
}

/** Only the map's own state is stored. A map that was read waits for its dataset. */
function storedPixelMap(): PropSchema {
  const state = object(BlockPixelMapState);
  return {
    serializer: (map, key, owner, context) => state.serializer((map as BlockPixelMap).state, key, owner, context),
    deserializer: (json, done, ...rest) =>
      state.deserializer(
        json,
        (error, read) =>
          error ? done(error) : done(undefined, new BlockPixelMap(undefined, read as BlockPixelMapState)),
        ...rest,
      ),
  };
}
