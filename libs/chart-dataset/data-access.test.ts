/*
 * Runs the data access of a dataset against a real test engine: planning chunks, fetching them,
 * telling listeners, and asking for ranges, means and events. Before a test, a block of 40,000
 * samples is recorded and a dataset is made from it; further blocks are recorded where a test
 * needs them. Most tests plan chunks, hand them to getDataChunk and then look into the dataset's
 * cache. Several let something happen between question and answer, such as a cancellation, a
 * deletion or a disposal.
 */
import type { ChannelIdRecord } from 'engine/protocol/types';
import { beginBlock, recordBlock } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { CalculationsSysImpl, SysEventType } from 'libs/zorbel/index';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NUMBER_OF_ITEMS_PER_CHUNK } from './chunk';
import { anyOutstandingFetches } from './data-access';
import { Dataset } from './dataset';
import type { ChunkDescriptor } from './dataset-interfaces';
import { eventDataForSignalsInRange, eventDataInRange, eventTextureForSignalsInRange } from './signal-events';
import { SignalId } from './signal-id';
import { makeDatasetSys } from './testing/recorded-dataset';
import { makeTickPosition } from './types';

let engine: TestEngine;
let dataset: Dataset;
/**
 * The values are the sample numbers, rising in one signal and falling in the other, so a value
 * read back tells which sample it came from.
 */
const kChannels = [{ value: (sample: number) => sample }, { value: (sample: number) => -sample }];

// The block is recorded before the dataset is made, so the dataset finds it there from the start.
beforeEach(async () => {
  engine = startEngine();
  const sys = await makeDatasetSys(engine);
  await recordBlock(engine, sys, kChannels, 40_000);
  dataset = Dataset.fromSys(sys);
});
afterEach(async () => {
  // The count of fetches is shared by the module, so what one test leaves open would reach into
  // the next.
  anyOutstandingFetches.cancelAll();
  await engine.stop();
});

/**
 * At one tick per pixel, widths are counts of samples: 40,000 make ten chunks of each signal.
 */
const plan = (of = dataset, width = 40_000) => [
  ...of.dataAccess.getChunksToFetch([{ blockIndex: 0, left: 0, width }], of.signals.ids, 1),
];
/**
 * Undefined means that the cache has no such chunk, whereas a chunk that lost its data would give
 * null.
 */
const itemsAt = (chunkIndex: number, of = dataset) =>
  of.getBlockChannel(0, of.signals.ids[0]!)?.getOrCreateCache(1).chunkAt(chunkIndex)?.get();
const describe = ({ channelId, chunkIndex }: ChunkDescriptor) => `${channelId.zorbelId}:${chunkIndex}`;

test('plans one chunk of each signal in turn, and nothing that is there or on its way', async () => {
  // 10,000 samples reach into a third chunk, so chunks 0 to 2 are planned for both signals.
  const planThree = () => plan(dataset, 2.5 * NUMBER_OF_ITEMS_PER_CHUNK);
  expect(planThree().map(describe)).toEqual(['0:0', '1:0', '0:1', '1:1', '0:2', '1:2']);
  const fetches = planThree().map(chunk => dataset.dataAccess.getDataChunk(chunk));
  // Chunks on their way are still planned; it is getDataChunk that declines them by answering
  // undefined. They leave the plan once their data have come.
  expect(planThree().map(chunk => dataset.dataAccess.getDataChunk(chunk))).toEqual(fetches.map(() => undefined));
  expect(dataset.dataAccess.getOutstandingFetches()).toBe(6);
  await dataset.dataAccess.dataFetchesDone();
  // With nothing outstanding there is no promise to wait for.
  expect(dataset.dataAccess.dataFetchesDone()).toBeUndefined();
  expect(planThree()).toEqual([]);
});

test('tells every listener of a chunk, also behind one that fails', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const heard: string[] = [];
  const listener = (chunk: ChunkDescriptor) => void heard.push(describe(chunk));
  const { dataAccess } = dataset;
  // Registered first, so the listeners behind it are reached only if its error is caught.
  dataAccess.registerReceiveDataCallback(() => {
    throw new Error('a view fails');
  });
  dataAccess.registerReceiveDataCallback(listener);
  // Registered twice, it hears of a chunk twice, and a single unregistering removes both.
  dataAccess.registerReceiveDataCallback(listener);
  await dataAccess.getDataChunk(plan()[0]!);
  dataAccess.unregisterReceiveDataCallback(listener);
  await dataAccess.getDataChunk(plan()[1]!);
  expect(heard).toEqual(['0:0', '0:0']);
  // One warning for each of the two chunks fetched, since the failing listener stays registered.
  expect(warn).toHaveBeenCalledTimes(2);
  warn.mockRestore();
});

test('a chunk that grows gets only what it lacks', async () => {
  const writer = beginBlock(engine, dataset.datasetSys, kChannels);
  const appendAndFetch = async (samples: number[]) => {
    for (const place of [0, 1]) writer.append(place, Float32Array.from(samples));
    writer.publish();
    await engine.settle();
    // Block 1 is the one being written. The width −1 asks as far as its data will get.
    const [chunk] = dataset.dataAccess.getChunksToFetchInBlock(1, dataset.signals.ids, 0, -1, 1);
    // The spy lets the call through and only records from which sample on, and how many, the
    // engine is asked for.
    const asked = vi.spyOn(dataset.dataAccess, 'getPixelsDataImpl');
    await dataset.dataAccess.getDataChunk(chunk!);
    const [, , start, length] = asked.mock.lastCall!;
    asked.mockRestore();
    return { start, length, items: [...(chunk?.chunk?.get() ?? [])] };
  };
  const whole = NUMBER_OF_ITEMS_PER_CHUNK;
  expect(await appendAndFetch([1, 2, 3])).toEqual({ start: 0, length: whole, items: [1, 2, 3] });
  // Three samples are there already, so the fetch starts at 3 and asks for the 3,997 that a whole
  // chunk still lacks. The new item is joined to the old ones.
  expect(await appendAndFetch([4])).toEqual({ start: 3, length: whole - 3, items: [1, 2, 3, 4] });

  const [chunk] = dataset.dataAccess.getChunksToFetchInBlock(1, dataset.signals.ids, 0, -1, 1);
  // Not awaited: the block ends while this fetch is under way, and the channel must still end up
  // closed, with its four samples.
  void dataset.dataAccess.getDataChunk(chunk!);
  writer.end();
  await engine.settle();
  const channel = dataset.getBlockChannel(1, dataset.signals.ids[0]!);
  expect([channel?.getIsFilling(), channel?.numberOfSamples]).toEqual([false, 4]);
});

test('an answer that was cancelled changes nothing, and nothing of the answer that follows', async () => {
  const heard = vi.fn();
  dataset.dataAccess.registerReceiveDataCallback(heard);
  const [chunk] = plan();
  const cancelled = dataset.dataAccess.getDataChunk(chunk!);
  dataset.dataAccess.cancelAllOutstandingFetches();
  const again = dataset.dataAccess.getDataChunk(plan()[0]!);
  // Cancelling has freed the chunk to be asked for again; otherwise getDataChunk would decline it
  // as being on its way.
  expect(again).toBeDefined();
  const taken = vi.spyOn(dataset.dataAccess, 'receiveData');
  await Promise.all([cancelled, again]);
  // Both promises settle, but only the second answer is taken in and passed on to the listener.
  expect([heard.mock.calls.length, taken.mock.calls.length]).toEqual([1, 1]);
  expect(itemsAt(0)?.at(-1)).toBe(NUMBER_OF_ITEMS_PER_CHUNK - 1);
});

test('an answer from before a deletion is not taken for the block that has its place now', async () => {
  const before = dataset.dataAccess.getDataChunk(plan()[0]!);
  const [left, right] = [
    { blockIndex: 0, offsetInBlock: 0 },
    { blockIndex: 0, offsetInBlock: 10_000 },
  ];
  // The engine deletes first, then the dataset is told. The fetch begun above is still open at
  // that point.
  dataset.datasetSys.deleteDataSys('a deletion', 0, 0, 0, 10_000);
  dataset.postDeleteData(left, right);
  await before;
  expect(itemsAt(0)).toBeUndefined();
  await dataset.dataAccess.getDataChunk(plan(dataset, 30_000)[0]!);
  // Samples 0 to 9,999 are gone, so the first item of the block is now the value 10,000.
  expect(itemsAt(0)?.[0]).toBe(10_000);
});

test('a preview with the id of its origin fetches for itself', async () => {
  const preview = dataset.clone({ copyData: true });
  expect(preview.id).toBe(dataset.id);
  // Both ask for the same chunk under the same dataset id. If fetches were told apart by that id
  // alone, the second would be declined and its cache stay empty.
  const fetches = [dataset, preview].map(of => of.dataAccess.getDataChunk(plan(of)[0]!));
  await Promise.all(fetches);
  expect([itemsAt(0)?.length, itemsAt(0, preview)?.length]).toEqual([
    NUMBER_OF_ITEMS_PER_CHUNK,
    NUMBER_OF_ITEMS_PER_CHUNK,
  ]);
  preview.dispose();
});

test('starts nothing for a dataset that is gone, and drops what comes then', async () => {
  const [chunk, other] = plan();
  const late = dataset.dataAccess.getDataChunk(chunk!);
  const range = dataset.dataAccess.getAutoscaledRangeImpl(dataset.signals.ids[0]!, 0, 0, 0, 10);
  dataset.dispose();
  expect(dataset.dataAccess.getDataChunk(other!)).toBeUndefined();
  // This fetch may fail once its dataset is gone; either outcome will do. The range asked for
  // before the disposal must still settle, while one asked for afterwards is rejected.
  await late?.catch(() => {});
  await range;
  await expect(dataset.dataAccess.getAutoscaledRangeImpl(chunk!.channelId, 0, 0, 0, 10)).rejects.toBeUndefined();
  expect(anyOutstandingFetches.count).toBe(0);
});

test('finds the range of values, and refuses what is no range of time', async () => {
  const { dataAccess, signals } = dataset;
  const [rising] = signals.ids as [SignalId];
  // The end tick is exclusive: from 100 to 200 the highest value is 199. A second block index of
  // −1 is accepted, −2 is not.
  expect(await dataAccess.getAutoscaledRangeImpl(rising, 0, 100, -1, 200)).toEqual({ min: 100, max: 199 });
  // This one throws at once, whereas the mean below answers with a rejected promise. Callers have
  // to handle both.
  expect(() => dataAccess.getAutoscaledRangeImpl(rising, 0, 0, -2, 0)).toThrow('invalid range specified');
  await expect(dataAccess.calculateMeanOfSelection(rising, -1, 0, 0, 0)).rejects.toThrow('invalid range specified');
  expect(() => dataAccess.getAutoscaledRangeImpl(partialImpl<SignalId>({}), 0, 0, 0, 1)).toThrow(
    'Invalid signal zorbel id',
  );
  expect(await dataAccess.getEventDataImpl(rising, -1, 0, 0)).toMatchObject({ events: [] });
});

/**
 * Source text that is handed to the engine. It makes an event channel from the periods of its one
 * input.
 */
const kCycles = `class Cycles {
  constructor() { this.name = 'Cycles'; this.inputs = []; }
  apply(params, Calculations) { const a = params[0]; const b = Calculations.CyclicMeasurement(a, 'Period'); return { Out: b }; }
}
new Cycles;`;

test('means, results and events of ranges are those of the samples; a closed recording has no events', async () => {
  const { dataAccess, datasetSys, signals } = dataset;
  // Rises from 0 to 6 and falls again within 12 samples, so the peaks are at 6, 18, 30, 42 and 54
  // of a block of 60.
  const triangle = { value: (k: number) => Math.min(k % 12, 12 - (k % 12)) };
  for (const _ of [1, 2]) await recordBlock(engine, datasetSys, [triangle], 60);
  // The dataset was made before these two blocks were recorded and learns of them by this event.
  dataset.onSysEvent(null, SysEventType.kOnSetupChannels);
  const [rising] = signals.ids as [SignalId];
  // The samples 0 to 10 have the mean 5; with tick 11 it would be 5.5, so the end is exclusive
  // here too.
  expect(await dataAccess.calculateMeanOfSelection(rising, 0, 0, 0, 11)).toBe(5);
  const ask = (what: string) => dataAccess.applyDataCalculationAndWaitForFirstResult(what, '0', '0', '', 0, 0, 0, 11);
  expect(await ask('Maximum')).toBe(10);
  await expect(ask('Nothing')).rejects.toThrow('There is no range calculation "Nothing".');

  const source = datasetSys.getCalculationsSys().createCalcSource('0');
  const wanted = new Map([['Out', { id: '', _userName: '', _calcName: '' }]]);
  const [made] = await new Promise<ChannelIdRecord[]>(done =>
    datasetSys.applySignalCalculation(kCycles, new CalculationsSysImpl(), [source], wanted, (_, answer) =>
      done(answer?.outputSignalIdOutputNames ?? []),
    ),
  );
  // The signal is made first and gets its engine channel from the answer to the calculation.
  const events = signals.addSignal(SignalId.fromNewCalcOutput('Out', 'calc', 'Cycles'), undefined, true);
  events.onCalculationApplied(made!);
  await engine.settle();
  const [left, right] = [makeTickPosition(1, 20), makeTickPosition(2)];
  const ticksIn = async () =>
    (await eventDataInRange(dataset, events.id, left, right)).map(({ position }) => position.offsetInBlock);
  // The range starts at tick 20 of block 1, which leaves out its peaks at 6 and 18. Offsets begin
  // anew in block 2.
  expect(await ticksIn()).toEqual([30, 42, 54, 6, 18, 30, 42, 54]);

  // Six ticks share a pixel, and block 2 starts at pixel 12. Tick 30 of block 1 is marked at 30 /
  // 6 = 5, tick 6 of block 2 at 12 + 1 = 13.
  const lanes = {
    lanes: [{ hasSignalId: (id: SignalId) => id.equals(events.id) }],
    blocksView: { blockPixelMap: { ticksPerPixel: 6, getBlockDataStartPix: (block: number) => (block - 1) * 12 } },
  };
  // Filled beforehand, so a pixel that was not emptied would show up as a mark.
  const texture = new Uint8Array(24).fill(7);
  await eventTextureForSignalsInRange(dataset, lanes, signals.ids, left, right, 24, texture);
  expect([...texture].flatMap((mark, pixel) => (mark ? pixel : []))).toEqual([5, 7, 9, 13, 15, 17, 19, 21]);

  // Of a monitored block that has gone while the view asked
  const complain = vi.spyOn(console, 'error');
  await dataAccess.getEventTextureImpl(events.id, false, 3, 0, 1, 0, 0, 9, texture);
  expect(complain).not.toHaveBeenCalled();

  dataset.dispose();
  expect(await ticksIn()).toEqual([]);
  await eventTextureForSignalsInRange(dataset, lanes, signals.ids, left, right, 24, texture);
});

test('event marks: each lane is emptied before others add to it, all from where the view was at first', async () => {
  await recordBlock(engine, dataset.datasetSys, kChannels, 100);
  dataset.onSysEvent(null, SysEventType.kOnSetupChannels);
  const sent: string[] = [];
  // Stands in for the engine: it notes the call, scrolls the view on by 5 and finishes later. A
  // start position read anew for the second block would show that shift, and calls that overlap
  // would put "done" out of order.
  vi.spyOn(dataset.dataAccess, 'getEventTextureImpl').mockImplementation(async (id, clear, block, ...rest) => {
    sent.push(`${clear ? 'clear' : 'add'} ${id.zorbelId} in ${block} from ${rest[2]}`);
    scrollable.leftEdgeVirtualPixel += 5;
    await new Promise(resolve => setImmediate(resolve));
    sent.push('done');
  });
  const scrollable = { leftEdgeVirtualPixel: 10 };
  const [rising] = dataset.signals.ids as [SignalId];
  const lane = (...ids: SignalId[]) => ({ hasSignalId: (id: SignalId) => ids.includes(id) });
  const lanes = {
    lanes: [lane(rising), lane()],
    blocksView: { scrollable, blockPixelMap: { ticksPerPixel: 2, getBlockDataStartPix: () => 0 } },
  };
  const texture = new Uint8Array(8).fill(7);
  const [left, right] = [
    { blockIndex: 0, offsetInBlock: 0 },
    { blockIndex: 1, offsetInBlock: 50 },
  ];
  await eventTextureForSignalsInRange(dataset, lanes, [rising], left, right, 4, texture);
  expect(sent).toEqual(['clear 0 in 0 from 10.5', 'done', 'add 0 in 1 from 10.5', 'done']);
  // The second lane has no signal and is emptied without a call to the engine. The first keeps its
  // 7s because emptying it is left to the engine call, which is replaced here.
  expect([...texture]).toEqual([7, 7, 7, 7, 0, 0, 0, 0]);

  const asked = vi.spyOn(dataset.dataAccess, 'getEventDataImpl');
  asked.mockResolvedValue({ events: [], blockChannelIsFilling: false, samplesInBlockChannel: 0 });
  // With this mode set, the first signal is not asked for events; the other is asked once in each
  // of the two blocks.
  dataset.signals.get(rising)?.setEventDisplayMode(1);
  await eventDataForSignalsInRange(dataset, dataset.signals.ids, left, right);
  expect(asked.mock.calls.map(([id, block]) => `${id.zorbelId} in ${block}`)).toEqual(['1 in 0', '1 in 1']);
});
