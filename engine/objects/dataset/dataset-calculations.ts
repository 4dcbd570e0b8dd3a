import {
  QelRangeCalcFlags,
  RangeCalcCreateFlags,
  RangeCalcManagerIndices,
  TRecordIndexConsts,
} from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import { kSaveRecording } from 'engine/protocol/export-messages';
import type { CalcSourceSys, Cb, ChannelIdRecord, RangeCalcCallback, RangeCalcSys } from 'engine/protocol/types';
import { type AppliedCalculation, applyCalculation, makeCalcSource } from '../calculations/apply-calculation';
import { drawEvents, type EventAnswer, requestEvents, toEventAnswer } from '../calculations/events';
import { getConnection } from '../current-connection';
import { copyAsText } from '../exports/copy-as-text';
import { describeExport } from '../exports/describe-export';
import { Handle } from '../handle';
import { RangeCalculation } from '../ranges/range-calculation';
import { turns } from '../turns';
import type { Block, ChannelData } from './block';
import type { DatasetCore } from './dataset-core';
import { writeStructure } from './structure';

/** The calls of a dataset that compute, export or fill the clipboard. */
export abstract class DatasetCalculations extends Handle<DatasetCore> {
  getEventDataSys(id: string, block: number, startOffset: number, endOffset: number, cb: Cb<EventAnswer>): void {
    const found = this.find(block, id, cb);
    if (!found) return;
    requestEvents(found.block, found.data, startOffset, endOffset, (error, ticks) =>
      ticks ? cb(null, toEventAnswer(block, found.data, ticks)) : cb(error),
    );
  }

  getEventTextureSys(
    id: string,
    clear: boolean,
    block: number,
    startBlockPixel: number,
    pixelsPerTick: number,
    leftEdgePixel: number,
    startOffset: number,
    endOffset: number,
    textureRow: Uint8Array,
    cb: Cb,
  ): void {
    const found = this.find(block, id, cb);
    if (!found) return;
    requestEvents(found.block, found.data, startOffset, endOffset, (error, ticks) => {
      if (!ticks) {
        cb(error);
        return;
      }
      if (clear) textureRow.fill(0);
      drawEvents(textureRow, ticks, { startBlockPixel, pixelsPerTick, leftEdgePixel });
      cb(null);
    });
  }

  /** In the unit shown; '' is the mean. */
  dataCalculation(
    name: string,
    id: string,
    startBlock: number,
    startOffset: number,
    endBlock: number,
    endOffset: number,
    cb: Cb<number>,
  ): void {
    let calculation: RangeCalculation;
    const answer: RangeCalcCallback = (error, result) => {
      if (result === 'working' && !error) return;
      calculation.release();
      if (error) cb(error);
      else cb(null, typeof result === 'number' ? result : Number.NaN);
    };
    try {
      calculation = new RangeCalculation(this.core, {
        manager: RangeCalcManagerIndices.kSelectionPropertiesRangeCalcs,
        className: name,
        callback: answer,
        dataChannelId: id,
        recordedChannelId: id,
        subject: '',
        rangeFlags: QelRangeCalcFlags.kRangeCalcDontApplyMarkerInCalc,
        createFlags: RangeCalcCreateFlags.kRangeCalcCreateDefault,
      });
      calculation.setRange(startBlock, startOffset, endBlock, endOffset);
    } catch (error) {
      turns.add(() => cb(toZorbelError(error)));
    }
  }

  createRangeCalculation(
    managerIndex: number,
    classId: string,
    callback: RangeCalcCallback,
    dataChannelId: string | undefined,
    recordedChannelId: string,
    recordedChannelSubject: string,
    startBlock: number,
    startOffset: number,
    endBlock: number,
    endOffset: number,
    rangeCalcFlags = QelRangeCalcFlags.kRangeCalcDefault,
    createFlags = RangeCalcCreateFlags.kRangeCalcCreateDefault,
  ): RangeCalcSys {
    const calculation = new RangeCalculation(this.core, {
      manager: managerIndex,
      className: classId,
      callback,
      dataChannelId,
      recordedChannelId,
      subject: recordedChannelSubject,
      rangeFlags: rangeCalcFlags,
      createFlags,
    });
    if (rangeCalcFlags & QelRangeCalcFlags.kRangeCalcNoInitialSetRange) return calculation;
    const isTable = managerIndex === RangeCalcManagerIndices.kProjectTableRangeCalcs;
    if (isTable) calculation.queueSetRange(startBlock, startOffset, endBlock, endOffset, undefined);
    else calculation.setRange(startBlock, startOffset, endBlock, endOffset);
    return calculation;
  }

  applySignalCalculation(
    functionJs: string,
    functions: object,
    inputValues: unknown[],
    outputsToSignals: Map<string, ChannelIdRecord>,
    cb: Cb<AppliedCalculation>,
    isOnDemand = false,
    isPassing = false,
  ): void {
    try {
      const kind = { isOnDemand, isPassing };
      const applied = applyCalculation(this.core, functionJs, functions, inputValues, outputsToSignals, kind);
      turns.add(() => cb(null, applied));
    } catch (error) {
      turns.add(() => cb(toZorbelError(error)));
    }
  }

  getCalculationsSys(): { createCalcSource(id?: string): CalcSourceSys } {
    const { core } = this;
    return { createCalcSource: id => makeCalcSource(core, id) };
  }

  /** The whole recording as one file; as settings ("qelset") it has no data. */
  exportToFile(filePath: string): Promise<void> {
    const { core } = this;
    if (!core.isRecorded) {
      return Promise.reject(new ZorbelError('Only a recording of a project can be exported as a whole.', 'EXPORT'));
    }
    const withData = !/\.qelset$/i.test(filePath);
    const { blocks } = core.blocks;
    const needed = blocks.map(({ source, first, ticks }) => ({
      block: source.recorded.number,
      first,
      end: first + ticks,
    }));
    // Blocks behind the last one named would not be looked at.
    needed.push({ block: core.lastBlock, first: 0, end: 0 });
    const structure = writeStructure(core, withData);
    for (const block of structure.blocks) for (const removed of block.removed) removed.deletionId = undefined;
    core.retain();
    const save = { file: core.store, path: filePath, structure: JSON.stringify(structure), withData, needed };
    return new Promise((resolve, reject) =>
      getConnection().request(kSaveRecording, save, error => {
        core.letGo();
        if (error) reject(error);
        else resolve();
      }),
    );
  }

  copySelectionIntoClipboardAsText(
    leftBlock: number,
    leftOffset: number,
    rightBlock: number,
    rightOffset: number,
    ids: string[],
  ): Promise<void> {
    const start = { blockIndex: leftBlock, offsetInBlock: leftOffset };
    const end = { blockIndex: rightBlock, offsetInBlock: rightOffset };
    return copyAsText(describeExport(this.core, '', ids, start, end));
  }

  /** Answers the request with an error when there is no such data. */
  protected find(
    index: number,
    id: string,
    cb: (error: ZorbelError) => void,
  ): { block: Block; data: ChannelData } | undefined {
    const fail = (message: string, code: string) => {
      turns.add(() => cb(new ZorbelError(message, code)));
      return undefined;
    };
    if (this.isReleased) return fail('The dataset is used after release.', 'RELEASED');
    const block = index === TRecordIndexConsts.kPrototypeRecord ? undefined : this.core.block(index);
    const data = block && this.core.data(block, id);
    return data ? { block, data } : fail(`Block ${index} has no channel "${id}".`, 'CHANNEL');
  }
}

function toZorbelError(error: unknown): ZorbelError {
  if (error instanceof ZorbelError) return error;
  return new ZorbelError(error instanceof Error ? error.message : String(error), 'CALCULATION');
}
