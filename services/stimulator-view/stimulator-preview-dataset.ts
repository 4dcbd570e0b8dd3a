import {
  kDefaultStimOutputSamplesPerSec,
  kEndTickPosition,
  SysEventType,
  TSetChanCalcFlags,
  UnitPrefix,
} from 'engine/protocol/enums';
import type { CalcSymbolSys } from 'engine/protocol/types';
import { Dataset } from 'libs/chart-dataset/dataset';
import { kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import type { DatasetSamplingState } from 'libs/chart-dataset/dataset-sampling-state';
import { DatasetSysHolder } from 'libs/chart-dataset/dataset-sys-holder';
import { SignalId } from 'libs/chart-dataset/signal-id';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import {
  IChannelCalcs,
  IDatasetServices,
  ISetDatasetSamplingFakeSys,
  requireCast,
  UnitSysImpl,
} from 'libs/zorbel/index';
import { settle } from 'libs/zorbel/settle';
import { observable } from 'mobx';
import type { StimulatorProtocol } from './stimulator-protocol';

export type PreviewedProtocol = Pick<
  StimulatorProtocol,
  'id' | 'waveformCalculationFunction' | 'unitName' | 'unitPrefix'
>;

/** At the beginning and after a restart: some seconds, so that a delayed stimulus is there. */
export const kInitialStimPreviewTicks = 5 * kDefaultStimOutputSamplesPerSec;
const kMaxConsecutiveZeroUpdates = 10;
const kSignalId = '0';
const kDatasetId = 'stimulator preview';
let previews = 0;

/** Lanes always fetch from datasets whose ids begin like this. */
const getUniqueDatasetId = ({ id }: PreviewedProtocol): string => `StimulatorPreviewDataset${id}-${previews++}`;

/**
 * What a protocol plays, as a recording in memory with one signal. No time passes in it by itself: it has as many samples as were
 * asked for, and gets new ones when the waveform changes. Lanes follow it like a recording that goes on only while it is played.
 */
export class StimulatorPreviewDataset extends Dataset {
  readonly signalId = new SignalId(kSignalId);
  @observable accessor isPlaying = false;
  private readonly samplingControl: ISetDatasetSamplingFakeSys;
  private readonly channelCalcs: IChannelCalcs;
  private readonly datasetServices: IDatasetServices;
  private ticksAdded = 0;
  private samplesPerSec = kDefaultStimOutputSamplesPerSec;
  private calculationIsBad = true;

  constructor(protocol: PreviewedProtocol) {
    super(DatasetSysHolder.create(kDatasetId, 0));
    this.id = getUniqueDatasetId(protocol);
    const { datasetSys } = this;
    this.samplingControl = requireCast(
      ISetDatasetSamplingFakeSys,
      datasetSys,
      'Unable to generate fake data from dataset',
    );
    this.channelCalcs = requireCast(IChannelCalcs, datasetSys, 'The dataset instance does not support IChannelCalcs');
    this.datasetServices = requireCast(
      IDatasetServices,
      datasetSys,
      'The dataset instance does not support IDatasetServices',
    );
    this.setChannelCalculation(protocol).catch(error => console.error('The preview has no units', error));
    this.signals.addSignal(this.signalId, undefined, true);
    super.updateSignalsFromSys();
  }

  /** It has this one signal. The engine also counts it among the inputs of a block, and the lane would lose it with the block. */
  override updateSignalsFromSys(): void {}

  /** Of the calculation that was shown last. */
  get hasBadCalculation(): boolean {
    return this.calculationIsBad;
  }

  // The samples

  override get fillingBlock(): DatasetSamplingState | undefined {
    return this.isPlaying ? super.fillingBlock : undefined;
  }
  get isSampling(): boolean {
    return this.samplingControl.isSampling();
  }
  startSampling(samplesPerSec: number): void {
    if (this.samplingControl.startSampling(samplesPerSec)) this.samplesPerSec = samplesPerSec;
  }
  /** Everything has arrived here when it ends. */
  async stopSampling(): Promise<void> {
    if (this.samplingControl.stopSampling()) await this.completeEffects(SysEventType.kAllQueuedEvents);
  }

  /** Makes at least so many more samples before it returns. */
  samplingUpdate(newTicks: number): void {
    if (!this.isSampling) {
      throw new Error('samplingUpdate called while StimulatorPreviewDataset was not sampling!');
    }
    const target = this.ticksAdded + newTicks;
    let zeroUpdates = 0;
    while (this.ticksAdded < target) {
      const { samplingTicks } = this.samplingControl.fakeSamplingUpdate(Math.ceil(target - this.ticksAdded));
      zeroUpdates = samplingTicks === this.ticksAdded ? zeroUpdates + 1 : 0;
      this.ticksAdded = samplingTicks;
      if (zeroUpdates > kMaxConsecutiveZeroUpdates) {
        throw new Error('The waveform calculation failed to produce any output samples!');
      }
    }
  }

  /** More may have come at once than a block expects between two updates. */
  override onSamplingUpdate(): void {
    super.onSamplingUpdate();
    for (const block of this.blocks) block.getBlockChannel(this.datasetSys, this.signalId)?.refresh();
  }

  // The waveform

  /**
   * Shows what the protocol plays now, for as long as before; with `refresh` only the beginning. One call must have ended before
   * the next.
   */
  async setProtocol(protocol: PreviewedProtocol, refresh = false): Promise<void> {
    await this.stopSampling();
    await this.dataAccess.dataFetchesDone();
    // A waveform without samples must not leave the next one without any.
    const length = refresh ? kInitialStimPreviewTicks : Math.max(this.ticksAdded, kInitialStimPreviewTicks);
    this.datasetServices.clear();
    this.ticksAdded = 0;
    this.postDeleteData({ blockIndex: 0, offsetInBlock: 0 }, kEndTickPosition);
    if (protocol.waveformCalculationFunction) {
      await this.setChannelCalculation(protocol);
      await this.completeEffects(SysEventType.kAllQueuedEvents);
    }
    try {
      this.startSampling(this.samplesPerSec);
      this.samplingUpdate(length);
      await this.completeEffects(SysEventType.kAllQueuedEvents);
      this.refreshSignalData([this.signalId]);
    } catch (error) {
      protocol.waveformCalculationFunction?.setLastErrorIfEmpty(getErrorObject(error));
      console.error(error);
    }
  }

  setChannelCalculation(protocol: PreviewedProtocol): Promise<void> {
    const { waveformCalculationFunction: calculation } = protocol;
    if (!calculation?.previewCalculation) throw new Error('No calculation function!');
    this.calculationIsBad = calculation.getLastError() !== undefined;
    this.channelCalcs.setChannelCalc(
      kSignalId,
      calculation.previewCalculation as CalcSymbolSys,
      '',
      TSetChanCalcFlags.kSetCalcDefault,
    );
    return this.setChannelCalculationUnits(protocol);
  }
  setChannelCalculationUnits({ unitName, unitPrefix }: PreviewedProtocol): Promise<void> {
    const unit = new UnitSysImpl();
    // Waveforms are numbers: without this they would be volts that are shown as something else.
    unit.setUnitsName('', UnitPrefix.kNoPrefix, false);
    unit.setUnitsName(unitName, unitPrefix, true);
    unit.setIsOn(true);
    return settle<void>(done => this.datasetSys.setUnitAsync(kSignalId, 0, kPrototypeBlock, unit, done));
  }

  override async dispose(): Promise<void> {
    await this.stopSampling();
    super.dispose();
  }
}
