/** The properties that all regions of the active region's type share. */
import { Row, RowLabel, Rows, RowValue, SpaceFillingRow } from 'libs/components/forms/form-rows';
import { StandardButton } from 'libs/components/standard-buttons';
import { Text } from 'libs/components/text/text';
import { TypeColorPicker, TypeName } from 'libs/varn-regions/region-type-utilities';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { RegionPropertiesModel } from './region-properties-model';
import { withActiveRegion } from './with-active-region';

/**
 * What is changed here goes to the type and not to the one region, by way of the model. After
 * deleting the type the model navigates back to the panel of the active region, because the type
 * shown here is gone.
 */
const TypePanel = observer(function TypePanel({ model }: { model: RegionPropertiesModel }) {
  const { region } = model;
  // The model looks its region up by id on each read, so it can be undefined once the region has
  // been deleted with this panel open.
  if (!region) return null;
  const { prototype: regionType, type } = region;
  return (
    <Panel aria-label={type}>
      <Text lineHeightInEm={1.3}>{`Edit properties for all '${type}' regions.`}</Text>
      <Row>
        <RowLabel as="span">Name:</RowLabel>
        <RowValue>
          <TypeName name={type} prototype={regionType} />
        </RowValue>
      </Row>
      <Row>
        <RowLabel as="span">Color:</RowLabel>
        <TypeColorPicker
          colorIndex={regionType.colorIndex}
          onChange={colorIndex => model.onRegionTypeColorChanged(colorIndex)}
        />
      </Row>
      <SpaceFillingRow />
      <Buttons>
        <StandardButton
          text="Delete Region Type"
          title="Delete this region type"
          aria-label="Delete this region type"
          icon="vki-trash"
          intent="destructive"
          onClick={() => model.onDeleteRegionType(regionType)}
        />
      </Buttons>
    </Panel>
  );
});

/**
 * Evaluated on load, so `TypePanel` has to stand above it. The styled parts below are needed only
 * when the panel renders.
 */
export const RegionTypeProperties = withActiveRegion(TypePanel);

/**
 * The role belongs with the `aria-label` set above: a labelled region is a landmark for screen
 * readers.
 */
const Panel = styled(Rows).attrs({ role: 'region' })`
  flex: 1;
`;

const Buttons = styled(Row)`
  justify-content: flex-end;
`;
