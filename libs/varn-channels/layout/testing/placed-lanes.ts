/** Lanes that have nothing but their places and subjects, for tests of how they are laid out. */
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { cast, partialImpl } from 'libs/varn-testing/partial-impl';
import { observable, observableRef } from 'mobx';
import type { ChannelView } from '../../channel-view';
import type { Channels } from '../../channels';
import { withStandardLanesResize } from '../../interactivity/with-lanes-resize';
import { ChannelsLayoutInteractivity } from '../channels-layout-interactivity';

class PlacedLane {
  @observable accessor topPixel = 0;
  readonly subject: SubjectDescriptor;
  readonly descriptor: { readonly key: string };
  constructor(
    readonly descriptorId: string,
    subjectName: string,
    public height?: number,
  ) {
    this.subject = new SubjectDescriptor(subjectName);
    this.descriptor = { key: descriptorId };
  }
  setTopPixel(topPixel: number): void {
    this.topPixel = topPixel;
  }
  setHeight(height: number): void {
    this.height = height;
  }
}

class PlacedLanesBase {
  @observableRef accessor lanes: readonly ChannelView[] = [];
  readonly options = { gapBetweenSubjectsYPix: 6, minChannelHeight: 25, laneBorderSizePix: 1 };
  readonly layoutInteractivity = new ChannelsLayoutInteractivity();
  readonly view = undefined;
}

export class PlacedLanes extends withStandardLanesResize()(
  cast<new () => Pick<Channels, 'lanes' | 'options'> & PlacedLanesBase>(PlacedLanesBase),
) {
  private nextId = 0;

  /** One lane for each letter, which names its subject; a second list gives heights. */
  static of(subjects: string, heights: readonly number[] = []): PlacedLanes {
    const stack = new PlacedLanes();
    stack.layoutInteractivity.init(partialImpl<Channels>(stack));
    [...subjects].forEach((subject, index) => {
      stack.insert(index, subject, heights[index]);
    });
    return stack;
  }
  insert(index: number, subject: string, height?: number): void {
    const lane = partialImpl<ChannelView>(new PlacedLane(String(this.nextId++), subject, height));
    this.lanes = this.lanes.toSpliced(index, 0, lane);
  }
  remove(index: number): void {
    this.lanes = this.lanes.toSpliced(index, 1);
  }
  resize(visibleHeight: number): void {
    this.layoutInteractivity.visibleChannelsHeight = visibleHeight;
    this.resizeLanes();
  }

  get heights(): number[] {
    return this.layoutInteractivity.channelHeights;
  }
  get tops(): number[] {
    return this.lanes.map(({ topPixel }) => topPixel);
  }
}
