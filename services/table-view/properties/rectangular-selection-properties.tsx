/** The panel on a block of cells. */
import { Spacer } from 'libs/components/forms/form-layout';
import { localise } from 'libs/localisation/localise';
import { getProject } from 'libs/varn-project/project-access';
import type { PropertiesPanel } from 'libs/varn-properties/models/properties-plugins';
import { observer } from 'mobx-react-lite';
import { CopySelectionButton } from '../copy-selection-button';
import type { TableDataAccess } from '../table/table-data-access';
import type { TableModel } from '../table/table-model';
import { kTableRectangularSelectionProperties } from '../table-view-interfaces';
import { Buttons, Heading, Panel } from './panel-parts';

export class TableRectangularSelectionPropertiesImpl implements PropertiesPanel {
  constructor(
    readonly dataAccess: TableDataAccess,
    readonly table: TableModel,
  ) {}
  dispose(): void {}

  get readyToRender(): boolean {
    return this.dataAccess.data.initCalled;
  }
  /** Those that have a value. */
  get cellCount(): number {
    const { active } = this.dataAccess.uiState.selection;
    if (active?.type !== 'rectangular-selection') return 0;
    return active.obj.sparseValueCellsInSelection.flat().filter(cell => cell !== undefined).length;
  }
}

export const TableRectangularSelectionProperties = observer(function TableRectangularSelectionProperties({
  model,
}: {
  model: TableRectangularSelectionPropertiesImpl;
}) {
  const project = getProject();
  if (!project || !model.readyToRender) return null;
  return (
    <Panel aria-label={kTableRectangularSelectionProperties}>
      <Heading>{localise('table-rectangular-selection.count', '${0} cells selected', String(model.cellCount))}</Heading>
      <Spacer />
      <Buttons>
        <CopySelectionButton project={project} copyTarget={localise('table-rectangular-selection.copy', 'cells')} />
      </Buttons>
    </Panel>
  );
});
