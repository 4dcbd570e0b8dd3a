import { kCommonTxtExclude, kCommonTxtInclude } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { ActionType, ProjectUserActionV2, userActionClass } from 'libs/undohistory/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { z } from 'zod';
import { IncludedCellsSchema, type StoredIncludedCells, writeIncludedCells } from './cell-inclusion';
import { getTableOfAction } from './table-action-target';
import {
  type StoredTableDatasetSubject,
  TableDatasetSubject,
  TableDatasetSubjectSchema,
} from './table-dataset-subject';

interface InclusionInputs {
  subject: TableDatasetSubject;
  signalNames: readonly string[];
  included: boolean;
}

@userActionClass('5e00f680-407c-4d4f-92b8-c458aae56a95', 'SetCellInclusion')
export class SetCellInclusionAction extends ProjectUserActionV2<FullProject, InclusionInputs> {
  static schema = z.object({
    previousCellsInclusion: IncludedCellsSchema,
    subject: TableDatasetSubjectSchema,
    signalNames: z.array(z.string()),
    included: z.boolean(),
  });
  previousCellsInclusion: StoredIncludedCells = {};
  subject: StoredTableDatasetSubject = { subjectName: '', recordingId: '', version: 1 };
  signalNames: readonly string[] = [];
  included = true;

  override storeInputs({ subject, signalNames, included }: InclusionInputs): void {
    this.previousCellsInclusion = writeIncludedCells(getTableOfAction(this.getProject()).includedCells);
    this.subject = subject.writeTableDatasetSubject();
    this.signalNames = signalNames;
    this.included = included;
  }
  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    const { included, signalNames } = this;
    const subject = TableDatasetSubject.readTableDatasetSubject(this.subject);
    return {
      short: localise(
        'table-data-access.cell-visibility-action.short-description',
        '${0} table cells',
        included ? kCommonTxtInclude : kCommonTxtExclude,
      ),
      long: subject.hasSubject
        ? localise('table-data-access.cell-visibility-action.long-description', 'For ${0}', subject.displayName)
        : localise(
            'table-data-access.cell-visibility-action.long-description-signals',
            'For ${0}, signal${1} ${2}',
            subject.displayName,
            signalNames.length > 1 ? 's' : '',
            signalNames.join(', '),
          ),
    };
  }
  do(): void {
    const subject = TableDatasetSubject.readTableDatasetSubject(this.subject);
    getTableOfAction(this.getProject()).setCellInclusion(subject, this.signalNames, this.included);
  }
  undo(): void {
    getTableOfAction(this.getProject()).restoreCellInclusion(this.previousCellsInclusion);
  }
}

@userActionClass('0a2d2cff-2b3e-4f18-81f4-36197ae8ecb7', 'IncludeAllCells')
export class IncludeAllCellsAction extends ProjectUserActionV2<FullProject, object> {
  static schema = z.object({ previousCellsInclusion: IncludedCellsSchema });
  previousCellsInclusion: StoredIncludedCells = {};

  override storeInputs(): void {
    this.previousCellsInclusion = writeIncludedCells(getTableOfAction(this.getProject()).includedCells);
  }
  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: 'Include all table cells', long: '' };
  }
  do(): void {
    getTableOfAction(this.getProject()).restoreCellInclusion({});
  }
  undo(): void {
    getTableOfAction(this.getProject()).restoreCellInclusion(this.previousCellsInclusion);
  }
}
