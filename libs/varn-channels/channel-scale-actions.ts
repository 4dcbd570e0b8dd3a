/**
 * Changes of the scales of lanes, which can be undone in the chart and are made directly on the lane in previews. A run of like
 * changes of one lane is one step.
 */
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { LinearScaling } from 'libs/chart-dataset/linear-scaling';
import { TickPosition } from 'libs/chart-dataset/types';
import { localise } from 'libs/localisation/localise';
import { list, map, object } from 'libs/persistence/index';
import { serializable } from 'libs/serialiser/serializable';
import { ActionType, persistableUserAction, RecordingUserAction, UntrackedUserAction } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import { getChannelTitle } from './channel-titles';
import type { ChannelView } from './channel-view';
import { kChannelAdjustment } from './channels-constants';
import type { AutoScaleInputs, SetDefaultScaleInputs, SetYRangeInputs } from './channels-interfaces';
import { requireChartView } from './chart-view-access';
import { getChannelDescriptorFromId, getChannelViewYTransform } from './lanes-of-signals';

abstract class ChannelScaleAction<Inputs extends SetDefaultScaleInputs> extends RecordingUserAction<
  RecordingOfDataset,
  Inputs
> {
  @serializable accessor channelDescriptorId = '';
  @serializable(object(LinearScaling)) accessor originalTransform = new LinearScaling();

  override storeInputs({ channelDescriptorId, originalRangeTransform }: Inputs): void {
    this.channelDescriptorId = channelDescriptorId;
    this.originalTransform = originalRangeTransform.clone();
  }
  getActionType() {
    return ActionType.View;
  }
  undo(): void {
    this.lane.setTransform(kChannelAdjustment, this.originalTransform);
  }

  /** Found anew each time, since lanes come and go. */
  protected get lane(): ChannelView {
    return getChannelViewYTransform(this.lanes, this.channelDescriptorId);
  }
  protected get channelTitle(): string {
    const descriptor = getChannelDescriptorFromId(this.channelDescriptorId, this.lanes);
    return descriptor ? getChannelTitle(descriptor.signalIds, this.getRecording().dataset.signals) : '';
  }
  protected get lanes(): readonly ChannelView[] {
    return requireChartView(this.getRecording()).main.lanes;
  }

  protected isOfSameLane({ recordingId, channelDescriptorId }: ChannelScaleAction<Inputs>): boolean {
    return recordingId === this.recordingId && channelDescriptorId === this.channelDescriptorId;
  }
}

@persistableUserAction('AutoScaleAction')
export class AutoScaleAction extends ChannelScaleAction<AutoScaleInputs> {
  @serializable(object(TickPosition)) accessor leftTickPos = new TickPosition();
  @serializable(object(TickPosition)) accessor rightTickPos = new TickPosition();
  /** An autoscale also fits each signal into a lane with mixed units. */
  @serializable(map(object(LinearScaling))) accessor originalSignalTransforms = new Map<string, LinearScaling>();

  override storeInputs(inputs: AutoScaleInputs): void {
    super.storeInputs(inputs);
    this.leftTickPos = TickPosition.from(inputs.leftTickPos);
    this.rightTickPos = TickPosition.from(inputs.rightTickPos);
    const lane = this.lanes.find(({ descriptorId }) => descriptorId === inputs.channelDescriptorId);
    this.originalSignalTransforms = new Map(lane?.channelViewYState.signalTransforms);
  }
  getDescriptions() {
    return {
      short: localise('channel-view-actions.auto-scale-channel.shortdesc', 'Autoscale channel'),
      long: this.channelTitle,
    };
  }
  do(): void {
    this.lane.autoScale(this.leftTickPos, this.rightTickPos);
  }
  override undo(): void {
    super.undo();
    this.lane.channelViewYState.signalTransforms.replace(this.originalSignalTransforms);
  }
  override get collapseRepeatedActions() {
    return {
      actionCanBeCollapsed: (newer: AutoScaleAction) => this.isOfSameLane(newer),
      updateToLatestState: ({ leftTickPos, rightTickPos }: AutoScaleAction) => {
        this.leftTickPos = leftTickPos;
        this.rightTickPos = rightTickPos;
      },
    };
  }
}

@persistableUserAction('SetDefaultScaleAction')
export class SetDefaultScaleAction extends ChannelScaleAction<SetDefaultScaleInputs> {
  getDescriptions() {
    return {
      short: localise('channel-view-actions.default-scale-channel.shortdesc', 'Set channel default scale'),
      long: this.channelTitle,
    };
  }
  do(): void {
    this.lane.setTransform(kChannelAdjustment, new LinearScaling());
  }
  override get collapseRepeatedActions() {
    return {
      actionCanBeCollapsed: (newer: SetDefaultScaleAction) => this.isOfSameLane(newer),
      updateToLatestState: () => {},
    };
  }
}

@persistableUserAction('SetYRangeAction')
export class SetYRangeAction extends ChannelScaleAction<SetYRangeInputs> {
  @serializable(object(LinearScaling)) accessor newRangeTransform = new LinearScaling();

  override storeInputs(inputs: SetYRangeInputs): void {
    super.storeInputs(inputs);
    this.newRangeTransform = inputs.newRangeTransform.clone();
  }
  getDescriptions() {
    return {
      short: localise('channel-view-actions.set-channel-range.shortdesc', 'Set channel range'),
      long: this.channelTitle,
    };
  }
  do(): void {
    this.lane.setYRange(this.newRangeTransform);
  }
  override get collapseRepeatedActions() {
    return {
      actionCanBeCollapsed: (newer: SetYRangeAction) => this.isOfSameLane(newer),
      updateToLatestState: ({ newRangeTransform }: SetYRangeAction) => {
        this.newRangeTransform = newRangeTransform;
      },
    };
  }
}

/** Of the chart's main lanes, to what can be seen when the action is made. */
@persistableUserAction('AutoscaleAllChannelsAction')
export class AutoscaleAllChannelsAction extends RecordingUserAction<RecordingOfDataset> {
  @serializable(list(object(LinearScaling))) accessor originalTransforms: readonly LinearScaling[] = [];
  /** Of the signals in each lane. Absent in older records. */
  @serializable(list(map(object(LinearScaling)))) accessor originalSignalTransforms: readonly Map<
    string,
    LinearScaling
  >[] = [];
  /** Whose transforms they are: other lanes may be shown when they are needed. */
  @serializable(list()) accessor channelDescriptorIds: readonly string[] = [];
  @serializable(object(TickPosition)) accessor leftTickPos = new TickPosition();
  @serializable(object(TickPosition)) accessor rightTickPos = new TickPosition();

  override storeInputs(): void {
    const { blocksView, lanes } = this.main;
    const { leftTickPos, rightTickPos } = requireExists(blocksView.scrollable);
    this.leftTickPos = TickPosition.from(leftTickPos);
    this.rightTickPos = TickPosition.from(rightTickPos);
    this.originalTransforms = lanes.map(lane => lane.userTransform(kChannelAdjustment).clone());
    this.originalSignalTransforms = lanes.map(({ channelViewYState }) => new Map(channelViewYState.signalTransforms));
    this.channelDescriptorIds = lanes.map(({ descriptorId }) => descriptorId);
  }
  getActionType() {
    return ActionType.View;
  }
  getDescriptions() {
    return { short: 'Autoscale all channels', long: this.getRecording().name };
  }
  do(): void {
    this.main.autoscaleAll(this.leftTickPos, this.rightTickPos);
  }
  undo(): void {
    const { main } = this;
    main.cancelAutoscaleAll();
    for (const lane of main.collection.items) {
      const index = this.channelDescriptorIds.indexOf(lane.descriptorId);
      const transform = this.originalTransforms[index];
      if (transform) lane.setTransform(kChannelAdjustment, transform);
      const ofSignals = this.originalSignalTransforms[index];
      if (ofSignals) lane.channelViewYState.signalTransforms.replace(ofSignals);
    }
  }
  override get collapseRepeatedActions() {
    return {
      actionCanBeCollapsed: (newer: AutoscaleAllChannelsAction) => newer.recordingId === this.recordingId,
      updateToLatestState: ({ leftTickPos, rightTickPos }: AutoscaleAllChannelsAction) => {
        this.leftTickPos = leftTickPos;
        this.rightTickPos = rightTickPos;
      },
    };
  }

  private get main() {
    return requireChartView(this.getRecording()).main;
  }
}

// In previews

export class AutoScaleForPreviewAction extends UntrackedUserAction {
  private readonly leftTickPos: TickPosition;
  private readonly rightTickPos: TickPosition;

  constructor(
    private readonly lane: ChannelView,
    { leftTickPos, rightTickPos }: Pick<AutoScaleInputs, 'leftTickPos' | 'rightTickPos'>,
  ) {
    super();
    this.leftTickPos = TickPosition.from(leftTickPos);
    this.rightTickPos = TickPosition.from(rightTickPos);
  }
  do(): void {
    this.lane.autoScale(this.leftTickPos, this.rightTickPos);
  }
}

export class SetDefaultScaleForPreviewAction extends UntrackedUserAction {
  constructor(private readonly lane: ChannelView) {
    super();
  }
  do(): void {
    this.lane.setTransform(kChannelAdjustment, new LinearScaling());
  }
}

export class SetYRangeForPreviewAction extends UntrackedUserAction {
  constructor(
    private readonly lane: ChannelView,
    private readonly inputs: Pick<SetYRangeInputs, 'newRangeTransform'>,
  ) {
    super();
  }
  do(): void {
    this.lane.setYRange(this.inputs.newRangeTransform);
  }
}
