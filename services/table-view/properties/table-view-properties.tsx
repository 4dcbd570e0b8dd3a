import { ContextMenu } from 'libs/components/context-menu/context-menu';
import { Spacer } from 'libs/components/forms/form-layout';
import { InLineHelpPopoverTitle, InLineHelpText, InLineHelpTitle, InlineHelp } from 'libs/components/inline-help';
import { MultiSelectDropdown } from 'libs/components/multi-select-dropdown/multi-select-dropdown';
import { kOncePerGesture } from 'libs/components/presses';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import { getProject } from 'libs/varn-project/project-access';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { Fragment, type ReactNode } from 'react';
import { showExportTableDataToFileDialog } from '../export-table-dialog';
import { canExportTableData } from '../table-data-export/export-table-data';
import { kTableExports, kTableExportText } from '../table-data-export/table-exports';
import { kTableViewProperties } from '../table-view-interfaces';
import { Hint, Panel } from './panel-parts';
import { summariseTicks, type TableViewPropertiesImpl } from './table-view-properties-model';

interface ModelProps {
  model: TableViewPropertiesImpl;
}

export const TableViewProperties = observer(function TableViewProperties({ model }: ModelProps) {
  const { table, dataAccess } = model;
  // Until the table has looked for regions, nobody can say that there are none.
  const isKnown = table.initialized || dataAccess.regionTypeInfos.length > 0;
  return (
    <Panel aria-label={kTableViewProperties}>
      {isKnown && (
        <>
          <RegionTypes model={model} />
          <CalculatedColumns model={model} />
          <Groups model={model} />
          <Summaries model={model} />
        </>
      )}
      <Spacer />
      <Foot>
        <ExportSelector />
        <ExportHelp />
      </Foot>
    </Panel>
  );
});

const RegionTypes = observer(function RegionTypes({ model }: ModelProps) {
  const { regionDropdownModel } = model;
  const { items } = regionDropdownModel.list;
  if (items.length === 0) {
    return (
      <Hint>
        {localise(
          'table-view-properties.regions.hint',
          'A list of regions will appear here when at least one region is created.',
        )}
      </Hint>
    );
  }
  return (
    <Choice summary={summariseTicks(items)}>
      <MultiSelectDropdown
        id="regionDropdown"
        name={localise('table-view-properties.regions.name', 'Included region types:')}
        heading={localise('table-view-properties.regions.heading', 'Select the region types to include.')}
        itemAriaLabel="Table region type"
        model={regionDropdownModel}
        footer={<AllOrNone onClick={isAll => model.showAllRegionTypes(isAll)} />}
      />
    </Choice>
  );
});

const CalculatedColumns = observer(function CalculatedColumns({ model }: ModelProps) {
  const { calculatedColumnsDropdownModel, dataAccess } = model;
  const { items } = calculatedColumnsDropdownModel.list;
  if (dataAccess.enabledRegionTypeInfos.length === 0 || dataAccess.enabledGroups.length === 0) {
    return (
      <Hint>
        {localise(
          'table-view-properties.columns.hint',
          'Calculated columns can be created when at least one region is created and one group selected.',
        )}
      </Hint>
    );
  }
  const create = localise('table-view-properties.columns.create', 'Create column');
  return (
    <Choice
      summary={items.map(({ name }) => name).join(', ') || localise('table-view-properties.columns.none', 'None')}
    >
      <MultiSelectDropdown
        id="calculatedColumnsDropdown"
        name={localise('table-view-properties.columns.name', 'Calculated columns:')}
        itemAriaLabel="Calculated column"
        model={calculatedColumnsDropdownModel}
        footer={
          <FooterButtons>
            <StandardButton
              {...kOncePerGesture}
              id="createCalculatedColumn"
              size="small"
              icon="vki-add"
              text={create}
              title={create}
              onClick={() => void model.createCalculatedColumn()}
            />
          </FooterButtons>
        }
      />
    </Choice>
  );
});

const Groups = observer(function Groups({ model }: ModelProps) {
  const { groupsDropdownModel, dataAccess } = model;
  const { items } = groupsDropdownModel.list;
  if (items.length === 0 || dataAccess.enabledRegionTypeInfos.length === 0) {
    return (
      <Hint>
        {localise(
          'table-view-properties.groups.hint',
          'A list of groups will appear here when at least one region is created.',
        )}
      </Hint>
    );
  }
  return (
    <Choice summary={summariseTicks(items)}>
      <MultiSelectDropdown
        id="groupDropdown"
        name={localise('table-view-properties.groups.name', 'Included groups:')}
        heading={localise('table-view-properties.groups.heading', 'Select the groups to include.')}
        itemAriaLabel="Table group"
        model={groupsDropdownModel}
        footer={<AllOrNone onClick={isAll => model.showAllGroups(isAll)} />}
      />
    </Choice>
  );
});

const Summaries = observer(function Summaries({ model }: ModelProps) {
  const { calculationDropdownModel, dataAccess } = model;
  if (dataAccess.enabledRegionTypeInfos.length === 0 || dataAccess.enabledGroups.length === 0) {
    return (
      <Hint>
        {localise(
          'table-view-properties.summaries.hint',
          'When a region is created and a group is selected, calculations will appear here to allow group analysis.',
        )}
      </Hint>
    );
  }
  return (
    <Choice summary={summariseTicks(calculationDropdownModel.list.items)}>
      <MultiSelectDropdown
        id="calculationDropdown"
        name={localise('table-view-properties.summaries.name', 'Summary calculations:')}
        heading={localise('table-view-properties.summaries.heading', 'Select the calculations to include.')}
        itemAriaLabel="Summary calculation"
        model={calculationDropdownModel}
      />
    </Choice>
  );
});

/** A dropdown, and under it what is chosen. */
const Choice = ({ summary, children }: { summary: string; children: ReactNode }) => (
  <div>
    {children}
    <Summary title={summary}>{summary}</Summary>
  </div>
);

interface AllOrNoneProps {
  onClick: (isAll: boolean) => void;
  allId?: string;
  all?: string;
  none?: string;
}

export const AllOrNone = ({
  onClick,
  allId = 'selectAll',
  all = localise('table-view-properties.all', 'Select all'),
  none = localise('table-view-properties.none', 'Select none'),
}: AllOrNoneProps) => (
  <FooterButtons>
    <StandardButton id="selectNone" size="small" text={none} title={none} onClick={() => onClick(false)} />
    <StandardButton id={allId} size="small" text={all} title={all} onClick={() => onClick(true)} />
  </FooterButtons>
);

const ExportSelector = observer(function ExportSelector() {
  const text = localise('table-view-properties.export', 'Export Table');
  const project = getProject();
  const canExport = canExportTableData(project);
  const disabledReason = project?.recordings.anyAreSampling
    ? localise('table-view-properties.export.sampling', 'The table can be exported when recording has stopped')
    : localise('table-view-properties.export.disabled', 'The table has no values yet');
  return (
    <ContextMenu
      buttonMode
      disabled={!canExport}
      items={() =>
        kTableExports.map(structure => ({
          label: kTableExportText[structure].short,
          ariaLabel: kTableExportText[structure].short,
          enabled: true,
          callback: () => void showExportTableDataToFileDialog(getProject(), structure),
        }))
      }
    >
      <StandardButton
        icon="vki-export-generic"
        text={text}
        title={text}
        showDownArrow
        disabled={!canExport}
        disabledReason={disabledReason}
      />
    </ContextMenu>
  );
});

export const ExportHelp = () => (
  <InlineHelp title={localise('table-view-properties.help.title', 'View help on table export formats')}>
    <InLineHelpPopoverTitle>
      {localise('table-view-properties.export.help-title', 'Table export formats')}
    </InLineHelpPopoverTitle>
    {kTableExports.map(structure => (
      <Fragment key={structure}>
        <InLineHelpTitle>{kTableExportText[structure].short}</InLineHelpTitle>
        <InLineHelpText>{kTableExportText[structure].long}</InLineHelpText>
      </Fragment>
    ))}
  </InlineHelp>
);

const Summary = styled.div`
  margin-top: 4px;
  padding-left: 2px;
  overflow: hidden;
  color: ${({ theme }) => theme.textColor(1)};
  font-size: 12px;
  line-height: 1.4;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

const FooterButtons = styled.div`
  display: flex;
  justify-content: flex-end;
  gap: 8px;
`;

const Foot = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  justify-content: flex-end;
  gap: 6px;
`;
