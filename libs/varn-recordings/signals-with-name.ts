import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalNameChange } from 'libs/undohistory/name-keepers';
import type { RecordingHolder } from 'libs/varn-project/recording-interfaces';
import { UnitSysImpl } from 'libs/zorbel/index';
import type { Recording } from './recording';

/** Signals that have just got the name do not count. One of a recording that is not open may have it. */
export const othersMayHave = (
  name: string,
  recordings: Iterable<RecordingHolder>,
  renamed: readonly SignalNameChange[],
): boolean =>
  [...recordings].some(({ recordingId, recording }) => {
    if (!recording) return true;
    const hasJustGotIt = ({ id }: Signal) =>
      renamed.some(
        change => change.recordingId === recordingId && change.id === id.localId && change.from.name !== name,
      );
    return (recording as Recording).dataset.signals.findAll(name).some(signal => !hasJustGotIt(signal));
  });

/** Without prefix; in the data that are there. One of a recording that is not open may have it. */
export const someHaveUnit = (name: string, unit: string, recordings: Iterable<RecordingHolder>): boolean =>
  [...recordings].some(({ recording }) => {
    if (!recording) return true;
    const { dataset } = recording as Recording;
    return dataset.signals.findAll(name).some(signal => {
      for (let block = 0; block < dataset.getNumberOfBlocks(); block++) {
        // As the engine has it: the page may hear of a new one only later.
        const values = signal.getUnitSys(block)?.getTwoPointConversionValues();
        if (values && UnitSysImpl.from(values).unprefixedName === unit) return true;
      }
      return false;
    });
  });
