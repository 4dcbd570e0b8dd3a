/*
 * Draws a panel of label and value rows about one selected table cell, with a preview of its
 * region and two buttons, one to copy the selection and one to go to the region. What it shows is
 * read from the model while rendering inside an observer, so it draws again when observable state
 * behind those values changes.
 */
import { Spacer } from 'libs/components/forms/form-layout';
import { Row, RowLabel, RowValue } from 'libs/components/forms/form-rows';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import { observer } from 'mobx-react-lite';
import { jumpToRegionText } from 'services/region-view/region-view';
import { CopySelectionButton } from '../copy-selection-button';
import { kTableCellProperties } from '../table-view-interfaces';
import { Buttons, Panel, RegionPreview } from './panel-parts';
import type { TableCellPropertiesImpl } from './table-cell-properties-model';

/** Says where the value of the selected cell comes from, and leads there. */
export const TableCellProperties = observer(function TableCellProperties({
  model,
}: {
  model: TableCellPropertiesImpl;
}) {
  const { anyActiveCell: cell, rangeCalcDescriptor, region, project, preview } = model;
  // Cell, calculation descriptor and region must all be there, since the rows below read from each
  // of them without a further check.
  if (!cell || !rangeCalcDescriptor || !region) return null;
  const { subject, channel, calculationIndex } = cell;
  // The second row depends on the subject: with `hasSubject` it shows the display name, otherwise
  // the recording name. The labels also serve as React keys, so no two rows may share one.
  const rows = [
    [localise('table-cell-properties.source', 'Source'), region.type],
    subject.hasSubject
      ? [localise('table-cell-properties.subject', 'Subject'), subject.displayName]
      : [localise('table-cell-properties.recording', 'Recording'), subject.recordingName],
    [localise('table-cell-properties.channel', 'Channel'), channel.title],
    [localise('table-cell-properties.calculation', 'Calculation'), rangeCalcDescriptor.displayName],
  ];
  // The key of `RegionPreview` joins calculation index, channel title, region id and subject name.
  // A change in one of them therefore mounts a new preview instead of updating the old one in
  // place.
  return (
    <Panel aria-label={kTableCellProperties}>
      <div>
        {rows.map(([label, value]) => (
          <Row key={label}>
            <RowLabel as="span">{label}</RowLabel>
            <RowValue>{value}</RowValue>
          </Row>
        ))}
      </div>
      <RegionPreview key={`${calculationIndex} ${channel.title} ${region.id} ${subject.name}`} preview={preview} />
      <Spacer />
      <Buttons>
        <CopySelectionButton project={project} copyTarget={localise('table-cell-properties.copy.text', 'cell')} />
        <StandardButton
          icon="vki-jump-arrow"
          text={jumpToRegionText}
          title={jumpToRegionText}
          aria-label={jumpToRegionText}
          onClick={() => model.navigateToRegion()}
        />
      </Buttons>
    </Panel>
  );
});
