/*
 * Turns a calculation file into saved calculations, all of them or none. The interpreted text must
 * export a features function, whose entries give a name, a description and the text of a class.
 * Failures come back as results for the caller to report.
 */
import { runCalculationText } from 'engine/functions/scripts/run-text';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { SavedCalc } from './saved-calc';

export type ReadCalculations =
  | { type: 'read'; calculations: readonly SavedCalc[] }
  | { type: 'failed-generic' | 'failed-name-clashes'; message: string };

const kFailed = { type: 'failed-generic', message: 'Failed to import calculation' } as const;
const kNameClash = {
  type: 'failed-name-clashes',
  message: 'Calculation file contains calculations that already exist in this project',
} as const;

/** The file may come from anybody: it is interpreted, never run. Every calculation in it must be one that can be used. */
export function readCalculationFile(filePath: Path, isTaken: (name: string) => boolean): ReadCalculations {
  const calculations: SavedCalc[] = [];
  try {
    const exported = runCalculationText(getHost().readText(filePath));
    const features = exported && 'classText' in exported ? undefined : exported?.features;
    if (typeof features !== 'function') return kFailed;
    for (const { name, description = '', classText } of features()) {
      // The second check finds a name that occurs twice within the file, which isTaken cannot know
      // of.
      if (isTaken(name) || calculations.some(calculation => calculation.name === name)) return kNameClash;
      // The class may be called something other than the calculation: for 'My rate' with the text
      // 'class Rate {', the added line is 'new Rate'.
      const [, className = name] = /^\s*class\s+([\w$]+)/.exec(classText) ?? [];
      const calculation = SavedCalc.create(name, description, `${classText}\nnew ${className}`);
      // Called only for its failure: a text that is no calculation throws here, and the whole file
      // is refused.
      calculation.toCalc();
      calculations.push(calculation);
    }
  } catch (error) {
    log(`The calculation file ${filePath} cannot be used: ${getErrorObject(error).message}`);
    return kFailed;
  }
  return calculations.length > 0 ? { type: 'read', calculations } : kFailed;
}
