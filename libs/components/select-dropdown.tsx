/** Builds the options of a `Select` from records. New owners write their `Option` elements themselves. */
import type { ComponentProps } from 'react';
import { Option, Select } from './select';

export interface SelectDropdownOptions {
  /** Becomes the element's id, by which owners know the chosen option. */
  id: string;
  /** Also the text shown. */
  value: string;
  selected?: boolean;
  disabled?: boolean;
}

type OfSelect =
  | 'onChange'
  | 'disabled'
  | 'id'
  | 'title'
  | 'className'
  | 'style'
  | 'onMouseDown'
  | 'onClick'
  | 'onMouseEnter'
  | 'onMouseLeave';

interface SelectDropdownProps extends Pick<ComponentProps<'select'>, OfSelect> {
  options: readonly SelectDropdownOptions[];
  value?: string;
  selectedId?: string;
  /** Puts the selected option first. */
  selectedOnTop?: boolean;
  compactMode?: boolean;
  ariaLabel?: string;
  autofocus?: boolean;
}

export function SelectDropdown({
  options,
  value = '',
  selectedId,
  selectedOnTop,
  ariaLabel = 'dropdown',
  autofocus,
  ...rest
}: SelectDropdownProps) {
  return (
    <Select {...rest} value={value.trim()} aria-label={ariaLabel} autoFocus={autofocus}>
      {(selectedOnTop ? hoistSelected(options) : options).map(option => {
        const isSelected = option.selected || (!selectedOnTop && option.id === selectedId);
        // The element finds no value with blanks at its ends.
        const text = option.value.trim();
        return (
          <Option
            key={option.id}
            id={option.id}
            value={text}
            disabled={!isSelected && option.disabled}
            style={{ fontWeight: isSelected ? 700 : undefined }}
          >
            {text}
          </Option>
        );
      })}
    </Select>
  );
}

const hoistSelected = (options: readonly SelectDropdownOptions[]): SelectDropdownOptions[] => [
  ...options.filter(({ selected }) => selected).slice(0, 1),
  ...options.filter(({ selected }) => !selected),
];
