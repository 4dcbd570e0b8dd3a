import { FocusInput } from 'libs/components/focus-input';
import { Spacer } from 'libs/components/forms/form-layout';
import { Row, RowLabel, RowValue } from 'libs/components/forms/form-rows';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import { shownUnits } from 'libs/range-calc/units-text';
import { getProject } from 'libs/varn-project/project-access';
import { observer } from 'mobx-react-lite';
import { CopySelectionButton } from '../copy-selection-button';
import { FocusTextArea } from './focus-text-area';
import { Buttons, Panel } from './panel-parts';
import type { TableCalculatedColumnPropertiesImpl } from './table-calculated-column-properties-model';
import { TableFunctionProperties } from './table-function-properties';

export const kTableCalculatedColumnProperties = localise(
  'table-calculated-column-properties.title',
  'Calculated Column Properties',
);

export const TableCalculatedColumnProperties = observer(function TableCalculatedColumnProperties({
  model,
}: {
  model: TableCalculatedColumnPropertiesImpl;
}) {
  const { activeColumn: column } = model;
  const project = getProject();
  if (!column || !project) return null;
  const { name, description } = column;
  const labels = {
    name: localise('table-calculated-column-properties.name', 'Name'),
    calc: localise('table-calculated-column-properties.calc', 'Calc'),
    description: localise('table-calculated-column-properties.description', 'Description'),
    unit: localise('table-calculated-column-properties.unit', 'Unit'),
  };
  const remove = localise('table-calculated-column-properties.delete', 'Delete column');
  return (
    <Panel key={column.id} aria-label={kTableCalculatedColumnProperties}>
      <Row>
        <RowLabel as="span">{labels.name}</RowLabel>
        <RowValue>
          <FocusInput
            autoFocus
            onFocus={event => event.target.select()}
            initialValue={name}
            placeholder={name}
            ariaLabel={labels.name}
            onValueCommitted={text => model.change(column, () => column.uaSetName(text.trim()))}
          />
        </RowValue>
      </Row>
      <Row topAlign>
        <RowLabel as="span">{labels.calc}</RowLabel>
        <RowValue>
          <TableFunctionProperties model={model} />
        </RowValue>
      </Row>
      <Row topAlign>
        <RowLabel as="span">{labels.description}</RowLabel>
        <RowValue>
          <FocusTextArea
            initialValue={description}
            ariaLabel={labels.description}
            onValueCommitted={text => model.change(column, () => column.uaSetDescription(text))}
          />
        </RowValue>
      </Row>
      <Row>
        <RowLabel as="span">{labels.unit}</RowLabel>
        <RowValue>
          <FocusInput
            initialValue={shownUnits(column.unit)}
            ariaLabel={labels.unit}
            onValueCommitted={text => model.change(column, () => column.uaSetUnit(text))}
          />
        </RowValue>
      </Row>
      <Spacer />
      <Buttons>
        <CopySelectionButton
          project={project}
          copyTarget={localise('table-calculated-column-properties.copy.text', 'column')}
        />
        <StandardButton
          icon="vki-trash"
          intent="destructive"
          text={remove}
          title={remove}
          onClick={() => model.uaRemoveColumn(column)}
        />
      </Buttons>
    </Panel>
  );
});
