/** The engine's word on a block channel, given with every answer as it stands at that moment. */
import { QelEnumHRESULTs } from 'engine/protocol/enums';

const { kSFalse, kQelHRHitDiscardedData } = QelEnumHRESULTs;

/** More samples, or more computed ones, will come. */
export const isStillFilling = (status: number): boolean => (status & kSFalse) !== kSFalse;

/** Older samples are gone, as while monitoring; the first one that was there stands behind them. */
export const hitDiscardedData = (status: number): boolean =>
  (status & kQelHRHitDiscardedData) === kQelHRHitDiscardedData;
