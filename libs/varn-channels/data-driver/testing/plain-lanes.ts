/** Lanes over samples that a function gives, without an engine: for tests of what fetches and draws them. */
import { QelEnumHRESULTs } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type { BlockChannelSys, DatasetSys } from 'engine/protocol/types';
import { writeExtremes } from 'engine/samples/levels';
import { BlockPixelMap } from 'libs/block-pixel-map/block-pixel-map';
import type { SamplingTickSource } from 'libs/block-pixel-map/recording-ticks-updater';
import { ScrollableBlocksViewBase } from 'libs/blocks-view/scrollable-blocks-view-base';
import { BlockChannel } from 'libs/chart-dataset/block-channel';
import { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import { DatasetDataAccess } from 'libs/chart-dataset/data-access';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { SignalId } from 'libs/chart-dataset/signal-id';
import { EventSource } from 'libs/event-listeners/event-listeners';
import { Some } from 'libs/utility/maybe';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { observable } from 'mobx';
import type { ChannelDescriptor } from '../../channel-descriptor';
import type { ChannelView } from '../../channel-view';
import { ChannelViewData } from '../../channel-view-data';
import type { LanesDataSource } from '../lanes-data';

/**
 * Taken from the signature itself, so that the two cannot drift apart.
 */
type PixelsCallback = Parameters<DatasetSys['getPixelsDataSys']>[6];

export interface PlainLanesOptions {
  width: number;
  laneHeight: number;
  /** One lane for each list, one signal for each function. Values from −1 to 1 fill the lane. */
  lanes: ((sample: number) => number)[][];
  /**
   * For each signal, all in the single block 0.
   */
  samples: number;
  ticksPerPixel?: number;
}

const kColors = [
  { r: 80, g: 180, b: 255 },
  { r: 255, g: 140, b: 60 },
];

/**
 * Puts a real data access, pixel map and block channels on top of arrays in memory; what the
 * engine would answer is given by plain functions. A request goes through `getPixelsDataSys` to
 * `later`, which decides when its answer comes.
 */
export class PlainLanes implements LanesDataSource {
  /**
   * Observable, so a change reaches the reaction that lays out the lanes. The height below is a
   * plain value and sets off nothing.
   */
  @observable accessor widthPixels: number;
  readonly layoutInteractivity: { channelsHeightPixels: number };
  readonly dataset: Dataset;
  readonly blocksView = new ScrollableBlocksViewBase();
  readonly lanes: readonly ChannelView[];
  readonly collection: LanesDataSource['collection'];
  isAnsweringByHand = false;
  /**
   * Holds for one request, which sets it back to false.
   */
  failsNext = false;
  /**
   * Counted when asked, whether or not an answer follows.
   */
  requests = 0;
  private readonly waiting: (() => void)[] = [];
  /**
   * Not deep, so that the very object passed in is kept and handed out, not an observable copy.
   */
  private readonly filling = observable.box<SamplingTickSource | undefined>(undefined, { deep: false });
  private readonly channels = new Map<string, BlockChannel>();

  constructor({ width, laneHeight, lanes, samples, ticksPerPixel = 1 }: PlainLanesOptions) {
    this.widthPixels = width;
    this.layoutInteractivity = { channelsHeightPixels: laneHeight * lanes.length };
    const data = new Map<string, Float32Array>();
    const events = new EventSource();
    // The getter below has the dataset as its `this`, so it needs this local name to reach the
    // box. Reading the box there lets reactions follow the start and end of a recording.
    const filling = this.filling;
    const plain = {
      id: 'plain',
      get fillingBlock() {
        return filling.get();
      },
      blockLengths: [samples],
      blockHeaderTypes: [BlockHeaderType.FirstBlockInDataset],
      regions: { allRegions: [] },
      register: events.register.bind(events),
      unregister: events.unregister.bind(events),
      // No system events are passed on, so drawing in these tests is set off by data and by
      // changes of the view.
      registerSysEventObserver: () => undefined,
      unregisterSysEventObserver: () => undefined,
      getBlock: () => ({ getBlockChannelItemsNeeded: () => 0 }),
      // An arrow function, so `this` is still the lanes object. The map is filled further down,
      // before anything looks here.
      getBlockChannel: (block: number, { zorbelId }: SignalId) =>
        block === 0 ? this.channels.get(zorbelId ?? '') : undefined,
      datasetSys: {
        secsPerTick: () => 0.001,
        getPixelsDataSys: (
          _block: number,
          id: string,
          first: number,
          count: number,
          level: number,
          bytes: Uint8Array,
          cb: PixelsCallback,
        ) => {
          this.requests++;
          // Taken when the request is made, not when it is answered: setting the flag later does
          // not touch a request that is already waiting.
          const fails = this.failsNext;
          this.failsNext = false;
          this.later(() => {
            if (fails) return cb(new ZorbelError('no data', 'FAILED'));
            // An unknown signal gives no items, not an error.
            const all = data.get(id) ?? new Float32Array();
            // A view onto the caller's own bytes, so the items are in place before the callback
            // runs. The bytes must begin at a multiple of 4 and have room for 4 × `count`.
            const target = new Float32Array(bytes.buffer, bytes.byteOffset, count);
            const itemsReturned = readItems(all, first, level, target);
            cb(null, {
              itemsReturned,
              blockChannelIsFilling: QelEnumHRESULTs.kSFalse,
              samplesInBlockChannel: all.length,
            });
          });
        },
      },
      dataAccess: undefined as DatasetDataAccess | undefined,
    };
    this.dataset = plain as unknown as Dataset;
    // The two need each other, so the dataset is made first with this field empty and completed
    // here, before lanes or pixel map use it.
    plain.dataAccess = new DatasetDataAccess(this.dataset);
    this.lanes = lanes.map((signals, laneIndex) => {
      const made = signals.map((value, i) => {
        // The first signal of the second lane is "1/0". The same string is the key of both maps,
        // so samples and channel are found by one id.
        const id = new SignalId(`${laneIndex}/${i}`);
        // The function is called for all samples now, so requests read fixed values.
        const values = Float32Array.from({ length: samples }, (_, sample) => value(sample));
        data.set(id.zorbelId ?? '', values);
        this.channels.set(id.zorbelId ?? '', new BlockChannel(channelSys(values), 0, id));
        return { id, color: kColors[i % 2], eventDisplayMode: 3 };
      });
      return partialImpl<ChannelView>({
        data: new ChannelViewData(),
        signals: made,
        signalIds: made.map(({ id }) => id),
        internalTopPixel: laneIndex * laneHeight,
        internalDataHeight: laneHeight,
        dataHeight: laneHeight,
        // The range comes back unchanged, so the reaction that watches scaling has nothing to
        // respond to.
        transformRange: (range: object) => range,
        channelYRangeInPrefixedUnits: () => Some({ min: -1, max: 1, scaleToUnits: 1 }),
      });
    });
    const all = this.lanes.map(
      ({ signalIds }) => ({ signalIds, descriptors: { dataset: this.dataset } }) as ChannelDescriptor,
    );
    this.collection = { descriptorsRef: { all } };
    // The map reads the dataset, so it comes after it, and the width is set once the view has its
    // map.
    this.blocksView.blockPixelMap = new BlockPixelMap(this.dataset, { ticksPerPixel });
    this.blocksView.setWidth(width);
  }

  /** While the recording goes on. */
  setFillingBlock(block: SamplingTickSource | undefined): void {
    this.filling.set(block);
  }
  answerAll(): void {
    // The list is emptied before the first answer runs, so a request made by an answer waits for
    // the next call.
    for (const answer of this.waiting.splice(0)) answer();
  }
  private later(answer: () => void): void {
    // Decided for each request as it is made; switching back to timers does not release those that
    // wait already. Even without a delay the timer keeps an answer from coming inside the request.
    if (this.isAnsweringByHand) this.waiting.push(answer);
    else setTimeout(answer);
  }
}

const channelSys = (values: Float32Array) =>
  ({
    numberOfSamples: () => values.length,
    // One sample per tick from tick zero: at 1 tick per pixel, 1000 samples are 1000 pixels wide.
    getTickToSample: () => ({ samplesPerTick: 1, sampleAtTickZero: 0 }),
    getUnit: () => ({}),
    getDefaultYRange: () => ({ min: -1, max: 1, scaleToUnits: 1 }),
    hasDataSys: () => true,
    release: () => undefined,
  }) as BlockChannelSys;

/** As the engine has them: samples, or the extremes of each run in their order. */
function readItems(samples: Float32Array, first: number, level: number, items: Float32Array): number {
  if (level === 1) {
    // `subarray` stops at the end of the samples: from 990 of 1000 with room for 20, it finds 10.
    // Beyond the end it finds none.
    const found = samples.subarray(first, first + items.length);
    items.set(found);
    return found.length;
  }
  let count = 0;
  // A run of 2 × `level` samples gives two items, so item `first` begins at sample `first` ×
  // `level`. With 10 samples, level 2 and `first` 2, the runs are 4 to 8 and 8 to 10, the last one
  // cut short, which makes 4 items if there is room.
  for (let start = first * level; start < samples.length && count < items.length; start += 2 * level) {
    writeExtremes(samples, start, Math.min(start + 2 * level, samples.length), items, count);
    count += 2;
  }
  return count;
}
