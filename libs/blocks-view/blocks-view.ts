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
import { observable, observableRef, runInAction } from 'mobx';
import type { ScrollableBlocksViewBase } from './scrollable-blocks-view-base';

export type TicksUpdaterCreator = (tickSource: SamplingTickSource) => RecordingTicksUpdater;

/** The block that is being sampled, as a view shows it growing. */
interface GrowingBlock {
  readonly block: SamplingTickSource;
  readonly updater: RecordingTicksUpdater;
}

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
 *
 * What is being sampled, the dataset knows. A view that is shown looks there again with each update and each event, and when it
 * comes back: what it has missed makes no difference.
 */
export class BlocksView extends Persistable {
  /** Of the area that shows data. */
  @observable accessor width = 0;
  @observable accessor cursorX = 0;
  @observable accessor cursorY = 0;
  /** Of use once a subclass has given it the dataset. */
  @varnSerializable(storedPixelMap()) accessor blockPixelMap = new BlockPixelMap();
  /** Absent before `init`. */
  @observableRef accessor dataset: Dataset | undefined;
  ticksUpdaterCreator: TicksUpdaterCreator = makeSmoothRecordingTicksUpdater;
  private growing: GrowingBlock | undefined;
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
  dispose(): void {}

  // Sampling

  get recording(): boolean {
    return this.blockPixelMap.isRecording;
  }
  /** Shows what the dataset has by now. */
  lookAgain(): void {}
  /** With each frame, and with those that come some 20 times and some 2 times a second. */
  onRecordingUpdate(): void {}
  onRecordingUpdateSlow(): void {}
  onRecordingUpdateVerySlow(): void {}

  /** A block that the view has not seen yet is shown as far as it has got. */
  protected getGrowingBlock(): GrowingBlock | undefined {
    const block = this.dataset?.fillingBlock;
    if (block === this.growing?.block) return this.growing;
    const updater = block && this.ticksUpdaterCreator(block);
    this.growing = updater && { block, updater };
    updater?.onRecordStart();
    updater?.udpateScrollRate?.();
    return this.growing;
  }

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
