/** The lanes of a recording over the real engine, with actions that can be undone, for tests of what stands in lanes. */
import type { TestEngine } from 'engine/testing/start-engine';
import type { TestRecording } from 'engine/testing/test-recording';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { openDataset } from 'libs/chart-dataset/testing/recorded-dataset';
import { withExtensions } from 'libs/service-api/api-mixins';
import { kChartViewExtensionId } from 'libs/service-api/service-api-interfaces';
import { runUserAction } from 'libs/undohistory/index';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { observableRef } from 'mobx';
import { MainBlocksView } from '../blocks-views/main-blocks-view';
import { ChannelDescriptors } from '../channel-descriptors';
import { AutoScaleAction, SetDefaultScaleAction, SetYRangeAction } from '../channel-scale-actions';
import type { ChannelView } from '../channel-view';
import { Channels } from '../channels';
import { ChannelsCollection } from '../channels-collection';
import type { LaneUserActionHandler } from '../channels-interfaces';
import type { ChannelsLayoutInteractivity } from '../layout/channels-layout-interactivity';

/** Keeps the maximised lane by its channel, and changes no heights. */
class SmallLayout {
  /**
   * Undefined until setExternalDependencies is called; until then no lane is found at maximum
   * height.
   */
  channels: Channels | undefined;
  visibleChannelsHeight = 0;
  @observableRef accessor maximisedId: string | undefined;

  setExternalDependencies(channels: Channels): void {
    this.channels = channels;
  }
  /**
   * Searched among the present lanes at each read, so a lane made anew for the same channel is
   * still the maximised one.
   */
  get channelAtMaximumHeight(): ChannelView | undefined {
    return this.channels?.lanes.find(({ descriptorId }) => descriptorId === this.maximisedId);
  }
  set channelAtMaximumHeight(lane: ChannelView | undefined) {
    this.maximisedId = lane?.descriptorId;
  }
}

/** Lanes of 100 pixels each, without gaps. */
export class SmallChannels extends Channels {
  override makeCollection() {
    return new ChannelsCollection();
  }
  override makeBlocksView(dataset: Dataset) {
    // The header types are passed as a function, so each call reads what the dataset has at that
    // time.
    return new MainBlocksView(dataset, { ticksPerPixel: 10, blockHeaderTypesFunc: () => dataset.blockHeaderTypes });
  }
  override makeLayoutInteractivity() {
    // SmallLayout has only part of the real interface, and the cast keeps the compiler from saying
    // so. A test that reaches for another member needs it added there.
    return new SmallLayout() as unknown as ChannelsLayoutInteractivity;
  }
  override resizeLanes(): void {
    this.lanes.forEach((lane, index) => {
      // The third lane, with index 2, starts at pixel 200 and ends at 300, whatever the size of
      // the view.
      lane.setTopPixel(index * 100, this);
      lane.setHeight(100, this);
    });
  }
}

/**
 * The extensions let openSmallChart attach the chart view, through which actions find the
 * channels. The id is that of the dataset.
 */
class SmallRecording extends withExtensions()(class {}) {
  readonly name = 'Rat 1';
  constructor(readonly dataset: Dataset) {
    super();
  }
  get id(): string {
    return this.dataset.id;
  }
}

export interface SmallChart {
  dataset: Dataset;
  run: TestRecording;
  recording: SmallRecording;
  history: UndoHistory;
  channelDescriptors: ChannelDescriptors;
  main: SmallChannels;
}

/** One channel for each signal. */
export async function openSmallChart(engine: TestEngine): Promise<SmallChart> {
  const { dataset, run } = await openDataset(engine);
  const recording = new SmallRecording(dataset);
  const history = new UndoHistory();
  // Set before the handler below can run an action, so that tests can undo through the history
  // they are given.
  setProjectUndoHistory(history);
  const channelDescriptors = new ChannelDescriptors(recording, 'all signals');
  const main = new SmallChannels();
  // Actions get at the channels through the recording, so the view is attached before anything is
  // filled in. At this point main has neither dataset nor handler.
  recording.addExtension(kChartViewExtensionId, { recording, channelDescriptors, main });
  channelDescriptors.onCreate(recording);
  // Kind and inputs are taken from one tuple, so checking the kind also narrows the type of the
  // inputs. The lane between them is skipped, as the inputs name the channel.
  const handler: LaneUserActionHandler = (...[kind, , inputs]) =>
    runUserAction(() => {
      if (kind === 'set-y-range') return new SetYRangeAction(recording, inputs);
      if (kind === 'set-auto-scale') return new AutoScaleAction(recording, inputs);
      return new SetDefaultScaleAction(recording, inputs);
    });
  main.setDependencies(dataset, channelDescriptors, handler);
  // Autoscaling without given positions waits until the view has a width, so the chart is given
  // its size before a test gets it.
  main.resize(1000, 400);
  return { dataset, run, recording, history, channelDescriptors, main };
}
