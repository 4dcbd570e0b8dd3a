import { lookupOrMeasureCharWithPixels } from 'libs/varn-dom/index';
import type { TableDataAccess } from './table-data-access';
import {
  kGroupSummaryCalcLeftPadding,
  kMaxSubjectNamesWidth,
  kSubjectNamesPadW,
  kSubjectTitleFontSize,
} from './table-layout';

const longest = (names: readonly (string | undefined)[]): number =>
  names.reduce((length, name) => Math.max(length, name?.length ?? 0), 0);

/** The width of the column that names groups, summaries and subjects. */
export class TableParamsImpl {
  readonly subjectsCharWidth = lookupOrMeasureCharWithPixels(`${kSubjectTitleFontSize}px`);

  constructor(private readonly dataAccess: TableDataAccess) {}

  get longestSubjectNameLength(): number {
    return longest(this.dataAccess.subjectsContainingRegions.map(({ displayName }) => displayName));
  }
  get longestGroupNameLength(): number {
    return longest(this.dataAccess.enabledGroups.map(({ name }) => name));
  }
  get longestGroupSummaryCalcName(): number {
    return longest(this.dataAccess.summaryOptions.enabledSummaries.map(({ name }) => name));
  }
  get subjectsColumnWidth(): number {
    const characters = Math.max(
      this.longestSubjectNameLength,
      this.longestGroupNameLength,
      this.longestGroupSummaryCalcName + kGroupSummaryCalcLeftPadding,
    );
    return Math.min(kMaxSubjectNamesWidth, kSubjectNamesPadW + this.subjectsCharWidth * characters);
  }
}
