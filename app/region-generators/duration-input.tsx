import { Row, RowInlineValues, RowLabel } from 'libs/components/forms/form-rows';
import { NumberInput } from 'libs/components/number-input';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { Picker } from './picker';
import { type DurationRecord, kTimeUnits } from './region-time';

interface DurationInputProps {
  label: string;
  /** The label when absent. */
  title?: string | undefined;
  value: DurationRecord;
  isAboveZero?: boolean;
  onChange: (value: DurationRecord) => void;
}

/** A time as a number and its unit, each changed by itself. */
export function DurationInput({ label, title = label, value, isAboveZero, onChange }: DurationInputProps) {
  const selectUnit = `${localise('region-generator.select-unit', 'Select the unit of the')} ${label.toLowerCase()}`;
  return (
    <Row>
      <RowLabel as="span" title={title}>
        {label}
      </RowLabel>
      <RowInlineValues>
        <NumberInput
          initialValue={value.duration}
          unit={value.unit}
          title={title}
          ariaLabel={label}
          range={isAboveZero ? { rangeMin: 0.001 } : undefined}
          onValueChanged={duration => duration !== undefined && onChange({ ...value, duration })}
        />
        <Unit
          options={kTimeUnits}
          selected={value.unit}
          title={selectUnit}
          onSelected={unit => onChange({ ...value, unit })}
        />
      </RowInlineValues>
    </Row>
  );
}

const Unit = styled(Picker<DurationRecord['unit']>)`
  flex: none;
  width: 64px;
`;
