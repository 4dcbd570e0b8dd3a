import {
  QelFindYRangeFlags,
  QelRangeCalcFlags,
  RangeCalcCreateFlags,
  RangeCalcManagerIndices,
} from 'engine/protocol/enums';
import type { DatasetSys, RangeCalcCallback, RangeCalcSys, TickPosition } from 'engine/protocol/types';
import { requireZorbelId, type SignalId } from './signal-id';

export interface EventDataAnswer {
  /** The engine's status word. */
  blockChannelIsFilling: number | boolean;
  events: { position: TickPosition }[];
  samplesInBlockChannel: number;
}

/** The dataset as its data access needs it. */
export interface QueriedDataset {
  readonly datasetSys: DatasetSys;
  readonly disposableStatus?: string;
}

export const isAlive = ({ disposableStatus = 'alive' }: QueriedDataset): boolean => disposableStatus === 'alive';

const noEvents = (): EventDataAnswer => ({ blockChannelIsFilling: false, events: [], samplesInBlockChannel: 0 });

/**
 * What views ask of a dataset besides its samples, each with one question to the engine. Questions about events never fail:
 * they may be asked or answered after the recording was closed, and nobody cares then.
 */
export class DataQueries<Dataset extends QueriedDataset> {
  constructor(readonly dataset: Dataset) {}

  /** Draws the marks of a signal into a row of one byte for each pixel. */
  getEventTextureImpl(
    signalId: SignalId,
    clear: boolean,
    blockIndex: number,
    startBlockPixel: number,
    pixelsPerTick: number,
    leftEdgePixel: number,
    startOffset: number,
    endOffset: number,
    textureRow: Uint8Array,
  ): Promise<void> {
    // What was only monitored may have gone since the marks before these were asked for.
    if (!isAlive(this.dataset) || blockIndex >= this.sys.numberOfBlocksSys) return Promise.resolve();
    return new Promise(resolve =>
      this.sys.getEventTextureSys(
        zorbelIdOf(signalId),
        clear,
        blockIndex,
        startBlockPixel,
        pixelsPerTick,
        leftEdgePixel,
        startOffset,
        endOffset,
        textureRow,
        error => {
          if (error) console.error(error);
          resolve();
        },
      ),
    );
  }

  /** Without samples the block index is negative. */
  getEventDataImpl(
    signalId: SignalId,
    blockIndex: number,
    startOffset: number,
    endOffset: number,
  ): Promise<EventDataAnswer> {
    if (blockIndex < 0 || !isAlive(this.dataset)) return Promise.resolve(noEvents());
    return new Promise(resolve =>
      this.sys.getEventDataSys(zorbelIdOf(signalId), blockIndex, startOffset, endOffset, (error, answer) => {
        if (error) console.error(error);
        resolve(answer ?? noEvents());
      }),
    );
  }

  /** In the unit shown; the end block −1 is the last one. Throws at once what the caller should not have asked. */
  getAutoscaledRangeImpl(
    signalId: SignalId,
    startBlockIndex: number,
    startOffset: number,
    endBlockIndex: number,
    endOffset: number,
  ): Promise<{ max: number; min: number }> {
    const { zorbelId } = signalId;
    if (zorbelId === undefined) {
      throw new Error(
        'Invalid signal zorbel id. If a calculated signal, ensure the calculation for the signal has finished committing.',
      );
    }
    if (startBlockIndex < 0 || endBlockIndex < -1 || !Number.isFinite(startOffset) || !Number.isFinite(endOffset)) {
      throw new Error('invalid range specified');
    }
    if (!isAlive(this.dataset)) return Promise.reject();
    const flags = QelFindYRangeFlags.kQelYRangeDefault | QelFindYRangeFlags.kQelYRangeAutoscaleNoiseLimit;
    return new Promise((resolve, reject) =>
      this.sys.findYDataRangeSys(
        zorbelId,
        startBlockIndex,
        startOffset,
        endBlockIndex,
        endOffset,
        flags,
        (error, range) => {
          if (range) resolve({ max: range.max, min: range.min });
          else if (isAlive(this.dataset)) reject(error);
          else resolve({ max: 0, min: 0 });
        },
      ),
    );
  }

  async calculateMeanOfSelection(
    signalId: SignalId,
    startBlockIndex: number,
    startOffset: number,
    endBlockIndex: number,
    endOffset: number,
  ): Promise<number> {
    if (startBlockIndex < 0 || endBlockIndex < 0 || !Number.isFinite(startOffset) || !Number.isFinite(endOffset)) {
      throw new Error('invalid range specified');
    }
    return new Promise((resolve, reject) =>
      this.sys.dataCalculation(
        '',
        zorbelIdOf(signalId),
        startBlockIndex,
        startOffset,
        endBlockIndex,
        endOffset,
        (error, mean) => (error || mean === undefined ? reject(error) : resolve(mean)),
      ),
    );
  }

  /** The engine calls back at every change of the data, until the calculation is released. */
  createRangeCalculation(
    calcManagerIndex: RangeCalcManagerIndices,
    calculationId: string,
    callback: RangeCalcCallback,
    dataChannelId: string | undefined,
    recordedChannelId: string,
    recordedChannelSubject: string,
    startBlockIndex: number,
    startOffset: number,
    endBlockIndex: number,
    endOffset: number,
    rangeCalcFlags = QelRangeCalcFlags.kRangeCalcDefault,
    createFlags = RangeCalcCreateFlags.kRangeCalcCreateDefault,
  ): RangeCalcSys {
    return this.sys.createRangeCalculation(
      calcManagerIndex,
      calculationId,
      callback,
      dataChannelId,
      recordedChannelId,
      recordedChannelSubject,
      startBlockIndex,
      startOffset,
      endBlockIndex,
      endOffset,
      rangeCalcFlags,
      createFlags,
    );
  }

  applyDataCalculationAndWaitForFirstResult(
    calculationId: string,
    dataChannelId: string | undefined,
    recordedChannelId: string,
    recordedChannelSubject: string,
    startBlockIndex: number,
    startOffset: number,
    endBlockIndex: number,
    endOffset: number,
  ): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const calculation = this.createRangeCalculation(
        RangeCalcManagerIndices.kSelectionPropertiesRangeCalcs,
        calculationId,
        (error, result) => {
          if (!error && result === 'working') return;
          calculation.release();
          if (error) reject(error);
          else resolve(result);
        },
        dataChannelId,
        recordedChannelId,
        recordedChannelSubject,
        startBlockIndex,
        startOffset,
        endBlockIndex,
        endOffset,
      );
    });
  }

  getBlockChannelDefaultYRangePublic(blockIndex: number, signalId: SignalId) {
    return this.sys.getBlockChannelDefaultYRange(blockIndex, zorbelIdOf(signalId));
  }

  secsPerTick(blockIndex: number): number {
    return this.sys.secsPerTick(blockIndex);
  }

  protected get sys(): DatasetSys {
    return this.dataset.datasetSys;
  }
}

/** The engine answers a request for the empty id with an error. */
export const zorbelIdOf = (signalId: SignalId): string => requireZorbelId(signalId) ?? '';
