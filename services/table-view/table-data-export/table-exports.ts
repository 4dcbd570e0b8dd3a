/** The forms in which the table is written to a file. */
import { localise } from 'libs/localisation/localise';
import { hasDecimalComma } from 'libs/utility/decimal-comma';

export const kTableExports = ['as-displayed', 'graphpad', 'flattened'] as const;
export type TableExport = (typeof kTableExports)[number];

const kDecimalCommaText = localise(
  'table-exports.decimal-comma',
  ' As in your language, numbers have a decimal comma, and semicolons stand between the cells. The other forms keep points and commas, for programs.',
);

export const kTableExportText: Readonly<Record<TableExport, { short: string; long: string }>> = {
  'as-displayed': {
    short: localise('table-exports.as-displayed.short', 'Export table as displayed'),
    long: localise(
      'table-exports.as-displayed.long',
      'The table as you see it, for a spreadsheet: groups, subjects and region types stand where they are on screen.${0}',
      hasDecimalComma() ? kDecimalCommaText : '',
    ),
  },
  graphpad: {
    short: localise('table-exports.graphpad.short', 'Export table for GraphPad'),
    long: localise(
      'table-exports.graphpad.long',
      'For import into GraphPad: one column for each group, region type, signal and calculation, one row for each region.',
    ),
  },
  flattened: {
    short: localise('table-exports.flattened.short', 'Export table with one value per row'),
    long: localise(
      'table-exports.flattened.long',
      'For analysis by scripts: one row for each value, with its group, subject, recording, region, signal and calculation. The first block has the number 0.',
    ),
  },
};
