/** The controls of settings: lists, rates, switches and choices. */
import type { SettingRecord } from 'engine/devices/settings-tree';
import { LabelledCheckbox } from 'libs/components/forms/checkbox';
import { StyledRadioButton } from 'libs/components/forms/styled-radio-button';
import { Glyph } from 'libs/components/glyph';
import { RateSelector } from 'libs/components/rates-dropdown';
import { samplesPerSecDisplayValue } from 'libs/components/sampling-rate';
import { SelectDropdown } from 'libs/components/select-dropdown';
import styled from 'libs/varn-styled-components';
import { useId } from 'react';
import type { DeviceUISettingElement } from '../device-ui-elements';
import { displayValueFromSetting, findOptionByValue } from '../settings-hierarchy';
import { stripAmpersands } from '../strip-ampersands';
import { ElementRow } from './element-row';
import { SearchableListSelector } from './searchable-list-selector';

/** A longer list is searched. */
const kLongestPlainList = 12;

/**
 * The control hands back the setting object it was given, so the receiver can tell which one to
 * change. What `newValue` holds depends on the control: an option's value, a rate, the result of
 * `checkedToValue`, or a radio option's number.
 */
export type ChangeSetting = (setting: SettingRecord, newValue: unknown, newDisplay?: string) => void;

/**
 * None of the controls here keeps a value of its own. What they show is read from `setting.value`
 * at each render, so a change becomes visible only once the panel is drawn with the new value.
 */
interface SettingProps {
  element: DeviceUISettingElement;
  disabled: boolean;
  onChange: ChangeSetting;
}

export function DeviceUISetting({ element, disabled, onChange }: SettingProps) {
  const { setting, controlType, info, indentLevel } = element;
  const name = stripAmpersands(setting.settingName);
  // The table needs an entry for each `controlType`, since rendering an undefined component
  // throws. Its entries are components of this module, not functions made during the render, so
  // React sees the same type each time and keeps the state and focus of the control.
  const Control = { list: ListControl, 'rate-list': RateControl, toggle: ToggleControl, radio: RadioControl }[
    controlType
  ];
  // A toggle gets its name through the checkbox, so its row has an empty label. That still keeps
  // the label column, whereas `null` would remove it and shift the checkbox out of line with the
  // other controls.
  return (
    <ElementRow
      label={controlType === 'toggle' ? '' : name}
      indentLevel={indentLevel}
      isDimmed={disabled}
      topAlign={controlType === 'radio'}
    >
      <Control element={element} name={name} disabled={disabled} onChange={onChange} />
      {info && (
        <Info role="img" aria-label={info} title={info}>
          <Glyph iconId="vki-info-circle" />
        </Info>
      )}
    </ElementRow>
  );
}

interface ControlProps extends SettingProps {
  name: string;
}

function ListControl({ element: { setting, info }, name, disabled, onChange }: ControlProps) {
  const { options = [], value } = setting;
  const current = findOptionByValue(options, value);
  // Twelve options still make a plain dropdown; the thirteenth switches to the searchable list.
  if (options.length > kLongestPlainList) {
    // The searchable list compares values strictly as numbers, hence the conversion: a setting
    // that holds "5" still marks the option 5.
    return (
      <SearchableListSelector
        options={options}
        currentValue={Number(value)}
        heading={name}
        ariaLabel={name}
        disabled={disabled}
        onItemSelected={(chosen, display) => onChange(setting, chosen, display)}
      />
    );
  }
  // Element ids are strings, so each option is identified by its value as text, and `selectedId`
  // must be built in the same way. When no option has the present value, nothing is marked as
  // selected.
  return (
    <SelectDropdown
      options={options.map(option => ({ id: String(option.value), value: option.display }))}
      value={displayValueFromSetting(setting)}
      selectedId={current && String(current.value)}
      disabled={disabled}
      title={(disabled && info) || name}
      ariaLabel={name}
      style={{ width: 130 }}
      onChange={({ target }) => {
        // Looking the option up again restores the value in its own type: the id "5" leads back to
        // the number 5. Values must therefore differ as text too, or the first match wins.
        const chosen = options.find(option => String(option.value) === target.selectedOptions[0]?.id);
        if (chosen) onChange(setting, chosen.value, chosen.display);
      }}
    />
  );
}

/**
 * Only the option values are passed on, and the text reported with a change is made from the rate,
 * not taken from the option's `display`. A setting without options gives an empty list.
 */
const RateControl = ({ element: { setting, info }, name, disabled, onChange }: ControlProps) => (
  <RateSelector
    options={(setting.options ?? []).map(({ value }) => value)}
    currentRate={Number(setting.value)}
    disabled={disabled}
    title={(disabled && info) || name}
    hideDisabledText
    ariaLabel={name}
    onItemSelected={rate => onChange(setting, rate, samplesPerSecDisplayValue(rate))}
  />
);

function ToggleControl({ element, name, disabled, onChange }: ControlProps) {
  // Without converters the value is judged by truthiness and a boolean is reported. A setting that
  // stores 0 and 1 reads correctly that way, but needs `checkedToValue` if 1 is to be written
  // instead of true.
  const { setting, info, valueToChecked = Boolean, checkedToValue = (checked: boolean) => checked } = element;
  return (
    <LabelledCheckbox
      name={name}
      checked={valueToChecked(setting.value)}
      disabled={disabled}
      title={info}
      onChange={checked => onChange(setting, checkedToValue(checked), checked ? 'on' : 'off')}
    />
  );
}

function RadioControl({ element: { setting, radioOptions = [] }, name, disabled, onChange }: ControlProps) {
  // A generated group name keeps two radio settings apart even when they have the same name; in a
  // shared group, choosing in one would clear the other.
  const group = useId();
  return (
    <Choices role="radiogroup" aria-label={name}>
      {radioOptions.map(({ label, value }) => (
        <Choice key={value}>
          <StyledRadioButton
            radioGroup={group}
            value={label}
            checked={Number(setting.value) === value}
            disabled={disabled}
            onChange={() => onChange(setting, value, label)}
          />
          {label}
        </Choice>
      ))}
    </Choices>
  );
}

const Info = styled.span`
  display: inline-flex;
  flex: none;
  color: ${({ theme }) => theme.textColor(1)};
  font-size: 16px;
`;

const Choices = styled.div`
  display: flex;
  flex-direction: column;
`;

const Choice = styled.label`
  display: flex;
  align-items: center;
  gap: 7px;
  height: 26px;
`;
