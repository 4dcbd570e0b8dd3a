import { Spacer } from 'libs/components/forms/form-layout';
import { Row, RowInlineValues, RowLabel, RowValue } from 'libs/components/forms/form-rows';
import { Icon } from 'libs/components/icon';
import { NumberInput } from 'libs/components/number-input';
import { SelectDropdown } from 'libs/components/select-dropdown';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { kTableCyclicMeasurementsProperties } from '../table-view-interfaces';
import { Heading, Panel, RegionPreview } from './panel-parts';
import type { TableCalculationPropertiesImpl } from './table-calculation-properties-model';

const kSliderStep = 0.05;

export const TableCalculationProperties = observer(function TableCalculationProperties({
  model,
}: {
  model: TableCalculationPropertiesImpl;
}) {
  const { settings, hasSlider, sliderLimits, previewRegionIndex } = model;
  if (!settings) return null;
  const { activePreset, value, dropdownOptions } = settings;
  return (
    <Panel aria-label={kTableCyclicMeasurementsProperties}>
      <Heading>{localise('table-calculation-properties.header', 'Detection settings')}</Heading>
      <Row>
        <RowLabel as="span">{localise('table-calculation-properties.preset', 'Preset')}</RowLabel>
        <RowValue>
          <SelectDropdown
            options={dropdownOptions}
            value={activePreset}
            ariaLabel={localise('table-calculation-properties.preset', 'Preset')}
            onChange={({ target }) => void model.uaUpdatePreset(target.value)}
          />
        </RowValue>
      </Row>
      <Row>
        <RowLabel as="span">{model.label}</RowLabel>
        <RowInlineValues>
          <NumberInput
            key={activePreset}
            initialValue={value}
            unit={model.suffix}
            ariaLabel="detection value number"
            range={hasSlider ? { rangeMin: sliderLimits.min, rangeMax: sliderLimits.max } : undefined}
            maxWidth={80}
            onValueChanged={entered => entered !== undefined && void model.uaUpdateValue(entered)}
          />
          {model.suffix}
        </RowInlineValues>
      </Row>
      {hasSlider && (
        <Slider
          {...sliderLimits}
          value={value}
          step={kSliderStep}
          onChange={moved => void model.uaUpdateValue(moved)}
        />
      )}
      <Row>
        <RowValue>{model.regionNavigationDisplayString}</RowValue>
        {model.moreThanOneRegion && (
          <>
            <StandardButton
              size="small"
              icon="vki-navigate-back"
              text={localise('table-calculation-properties.previous', 'Prev')}
              title={localise('table-calculation-properties.previous.title', 'Previous region')}
              aria-label="previous region"
              onClick={() => model.updatePreviewRegionIndex('decrement')}
            />
            <StandardButton
              size="small"
              extraContent={<Icon iconId="vki-navigate-forward" size={14} style={{ marginLeft: 5 }} />}
              text={localise('table-calculation-properties.next', 'Next')}
              title={localise('table-calculation-properties.next.title', 'Next region')}
              aria-label="next region"
              onClick={() => model.updatePreviewRegionIndex('increment')}
            />
          </>
        )}
      </Row>
      <RegionPreview key={`${previewRegionIndex} ${activePreset} ${value}`} preview={model.preview} />
      <Spacer />
    </Panel>
  );
});

interface SliderProps {
  value: number;
  min: number;
  max: number;
  step: number;
  onChange: (value: number) => void;
}

export const Slider = ({ value, min, max, step, onChange }: SliderProps) => (
  <SliderRow>
    <span role="note" aria-label="slider extent label">
      {min}
    </span>
    <input
      type="range"
      aria-label={localise('table-calculation-properties.slider', 'Detection value')}
      {...{ value, min, max, step }}
      onChange={({ target }) => onChange(target.valueAsNumber)}
    />
    <span role="note" aria-label="slider extent label">
      {max}
    </span>
  </SliderRow>
);

const SliderRow = styled(Row)`
  color: ${({ theme }) => theme.textColor(1)};

  input {
    flex: 1;
    min-width: 0;
    accent-color: ${({ theme }) => theme.accentColor};
  }
`;
