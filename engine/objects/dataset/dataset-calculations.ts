import { ZorbelError } from 'engine/protocol/error';
import type {
  CalcSourceSys,
  CalculationSys,
  Cb,
  ChannelIdRecord,
  RangeCalcCallback,
  RangeCalcSys,
  TickPosition,
} from 'engine/protocol/types';
import { Handle } from '../handle';
import { turns } from '../turns';
import type { DatasetCore } from './dataset-core';

/**
 * The calls of a dataset that compute, export or fill the clipboard. Until the engine computes, each fails openly: calls
 * throw, requests are answered with the error.
 */
export abstract class DatasetCalculations extends Handle<DatasetCore> {
  getEventDataSys(
    _id: string,
    _block: number,
    _startOffset: number,
    _endOffset: number,
    cb: Cb<{ events: { position: TickPosition }[]; blockChannelIsFilling: number; samplesInBlockChannel: number }>,
  ): void {
    turns.add(() => cb(notYet()));
  }

  getEventTextureSys(
    _id: string,
    _clear: boolean,
    _block: number,
    _startBlockPixel: number,
    _pixelsPerTick: number,
    _leftEdgePixel: number,
    _startOffset: number,
    _endOffset: number,
    _textureRow: Uint8Array,
    cb: Cb,
  ): void {
    turns.add(() => cb(notYet()));
  }

  dataCalculation(
    _name: string,
    _id: string,
    _startBlock: number,
    _startOffset: number,
    _endBlock: number,
    _endOffset: number,
    cb: Cb<number>,
  ): void {
    turns.add(() => cb(notYet()));
  }

  createRangeCalculation(
    _managerIndex: number,
    _classId: string,
    _callback: RangeCalcCallback,
    _dataChannelId: string | undefined,
    _recordedChannelId: string,
    _recordedChannelSubject: string,
    _startBlock: number,
    _startOffset: number,
    _endBlock: number,
    _endOffset: number,
    _rangeCalcFlags?: number,
    _createFlags?: number,
  ): RangeCalcSys {
    throw notYet();
  }

  applySignalCalculation(
    _functionJs: string,
    _functions: object,
    _inputValues: unknown[],
    _outputsToSignals: Map<string, ChannelIdRecord>,
    cb: Cb<{ outputSignalIdOutputNames: (ChannelIdRecord & { outputName: string })[]; calculationSys: CalculationSys }>,
  ): void {
    turns.add(() => cb(notYet()));
  }

  getCalculationsSys(): { createCalcSource(id?: string): CalcSourceSys } {
    return {
      createCalcSource: () => {
        throw notYet();
      },
    };
  }

  exportToFile(_filePath: string): Promise<void> {
    return Promise.reject(notYet());
  }

  copySelectionIntoClipboardAsText(
    _leftBlock: number,
    _leftOffset: number,
    _rightBlock: number,
    _rightOffset: number,
    _ids: string[],
  ): void {
    throw notYet();
  }
}

function notYet(): ZorbelError {
  return new ZorbelError('The engine cannot calculate or export yet.', 'NOT_YET');
}
