/*
 * Edits one number of the hardware and writes it through the element's own handler. The input
 * shows the value being written until the handler has settled, then falls back to the latest value
 * from the hardware, or to the default if there is none.
 */
import { NumberInput } from 'libs/components/number-input';
import { useState } from 'react';
import type { DeviceUIAdjustableValueElement } from '../device-ui-elements';
import { ActionWarning, ElementRow } from './element-row';

interface DeviceUIAdjustableValueProps {
  element: DeviceUIAdjustableValueElement;
  disabled: boolean;
}

/** A number that the hardware keeps. After a change it shows what the hardware has made of it. */
export function DeviceUIAdjustableValue({ element, disabled }: DeviceUIAdjustableValueProps) {
  const { label, defaultValue, range, suffix = '', latestValueFromHardware, indentLevel } = element;
  const [valueBeingWritten, setValueBeingWritten] = useState<string>();
  const [failure, setFailure] = useState<string>();

  // The catch does not throw again, so the last line runs after a failure too, and the rejected
  // value gives way to the hardware's.
  const write = async (value: string) => {
    setValueBeingWritten(value);
    setFailure(undefined);
    try {
      await element.onChange(value);
    } catch (error) {
      setFailure(`${label} was not changed: ${error instanceof Error ? error.message : error}`);
    }
    setValueBeingWritten(undefined);
  };
  // The unit is written along with the number: 5 with the suffix "ms" reaches the handler as
  // "5ms". An input without a value writes nothing.
  return (
    <ElementRow label={`${label}:`} indentLevel={indentLevel} isDimmed={disabled}>
      <div style={{ display: 'flex', width: 140 }}>
        <NumberInput
          initialValue={valueBeingWritten ?? latestValueFromHardware ?? String(defaultValue)}
          range={range && { rangeMin: range.min, rangeMax: range.max }}
          increment={range?.increment}
          suffix={suffix}
          placeholder="Enter value"
          ariaLabel={label}
          isDisabled={disabled}
          // What was left unfinished when the panel closes goes with it.
          commitOnUnmount={false}
          onValueChanged={value => value !== undefined && void write(`${value}${suffix}`)}
        />
      </div>
      {failure && <ActionWarning message={failure} />}
    </ElementRow>
  );
}
