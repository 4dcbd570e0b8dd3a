/** The main lanes of a chart over two recorded blocks, with annotations, for tests of what the pointer does in lanes. */
import type { TestEngine } from 'engine/testing/start-engine';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { DatasetAnnotations } from 'libs/chart-dataset/dataset-parts';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { makeTickPosition, type TickPosition, TickPositionHelpers } from 'libs/chart-dataset/types';
import { cast } from 'libs/varn-testing/partial-impl';
import { observable, observableRef } from 'mobx';
import type { AnnotationStore, LaneAnnotation } from '../../annotations/annotation-store';
import { TestFrames } from '../../testing/frames';
import { openSmallChart, type SmallChart } from '../../testing/small-chart';
import { StandardChannelsModel } from '../standard-channels-model';

export class TestAnnotation implements LaneAnnotation {
  /**
   * Tracked by reference: observers notice a new position, not a change inside the old one.
   */
  @observableRef accessor tickPos: TickPosition;
  readonly isValid = true;
  /**
   * A test can set this to false. The two setters below do not look at it.
   */
  canBeMoved = true;
  /** Places to which the user has moved it. */
  readonly moves: string[] = [];

  constructor(
    readonly id: string,
    tickPos: TickPosition,
    readonly signalSet: SignalSet,
  ) {
    this.tickPos = tickPos;
  }
  /**
   * The copy shares the id, position and signal set, but starts with no moves and can be moved
   * again. It is not added to a store.
   */
  clone(): TestAnnotation {
    return new TestAnnotation(this.id, this.tickPos, this.signalSet);
  }
  /**
   * Leaves no trace in moves, so a test can tell a move by the user from one by the program.
   */
  setTickPos(position: TickPosition): void {
    this.tickPos = position;
  }
  uaSetTickPos(position: TickPosition): void {
    // Block 1 with offset 250.4 is noted as "1:250", which spares tests the fractions. The
    // position itself keeps them.
    this.moves.push(`${position.blockIndex}:${Math.round(position.offsetInBlock)}`);
    this.setTickPos(position);
  }
}

export class TestAnnotations implements AnnotationStore {
  /**
   * The map tracks which annotations it holds; a change of position is tracked by the annotation
   * itself.
   */
  readonly items = observable.map<string, TestAnnotation>([], { deep: false });
  @observableRef accessor active: LaneAnnotation | undefined;
  /**
   * Counts the calls of uaCreateFromSelection, which adds no annotation here. Those made by add
   * are not counted.
   */
  created = 0;

  constructor(private readonly dataset: Dataset) {}

  setActive(annotation: LaneAnnotation | undefined): void {
    this.active = annotation;
  }
  getAnnotationsInRange(start: TickPosition, end: TickPosition): LaneAnnotation[] {
    const { isGreaterThan, isLessThan } = TickPositionHelpers;
    // Both ends belong to the range: from 100 to 300 in one block, annotations at 100 and at 300
    // are found.
    const inRange = [...this.items.values()].filter(
      ({ tickPos }) => !isLessThan(tickPos, start) && !isGreaterThan(tickPos, end),
    );
    return inRange.sort((a, b) => (isLessThan(a.tickPos, b.tickPos) ? -1 : 1));
  }
  uaCreateFromSelection(): void {
    this.created++;
  }
  /** Of all signals, or of those of some channels. */
  add(offset: number, block = 0, channels?: number[]): TestAnnotation {
    // Channels are given by index: [0, 2] stands for the first and third id of the dataset's
    // signals.
    const { ids } = this.dataset.signals;
    const signalSet = SignalSet.create(
      this.dataset,
      channels?.map(index => ids[index]),
    );
    // The size before adding serves as id, so the first is "0" and the next "1", as long as none
    // is removed.
    const annotation = new TestAnnotation(String(this.items.size), makeTickPosition(block, offset), signalSet);
    this.items.set(annotation.id, annotation);
    return annotation;
  }
}

export interface RecordedChart extends SmallChart {
  lanes: StandardChannelsModel;
  annotations: TestAnnotations;
}

/** Four lanes of 100 pixels, 300 wide. Two blocks of 2000 ticks, 10 to a pixel, with 5 pixels between them. */
export async function openRecordedChart(engine: TestEngine): Promise<RecordedChart> {
  // Where there is no window, as in Node, the global object stands in for it. An existing one is
  // kept.
  cast<{ window: unknown }>(globalThis).window ??= globalThis;
  new TestFrames();
  const chart = await openSmallChart(engine);
  // Each pass starts sampling, moves the clock on and stops again. The stop is what splits the
  // recording into two blocks.
  for (const _ of [1, 2]) {
    await chart.run.sample(true);
    await engine.clock.advance(2);
    await chart.run.sample(false);
  }
  const { dataset, channelDescriptors } = chart;
  const annotations = new TestAnnotations(dataset);
  // Must come before setDependencies, which reads the annotations of the dataset to make those of
  // the lanes.
  dataset.annotations = cast<DatasetAnnotations>(annotations);
  const lanes = new StandardChannelsModel();
  lanes.setDependencies(dataset, channelDescriptors, () => {});
  // At 10 ticks to a pixel, two blocks of 200 pixels and the 5 between them take 405, so 300
  // cannot show the whole recording at once.
  lanes.resize(300, 400);
  return { ...chart, lanes, annotations };
}
