/** A check box with its name. The owner holds the state. */
import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import styled from 'libs/varn-styled-components';
import type { InputHTMLAttributes, MouseEvent } from 'react';
import { Glyph } from '../glyph';

/** The field itself is there for the keyboard and for screen readers; its click rises to the owner of the box. */
export const Checkbox = ({ checked = false, ...rest }: InputHTMLAttributes<HTMLInputElement>) => (
  <Box>
    <HiddenInput {...rest} type="checkbox" checked={checked} onChange={() => undefined} />
    <Tick iconId={checked ? 'vki-checkbox-inverse-on' : 'vki-checkbox-off'} $checked={checked} />
  </Box>
);

interface LabelledCheckboxProps extends Omit<InputHTMLAttributes<HTMLInputElement>, 'onChange'> {
  name: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  fontSize?: number | string;
}

export function LabelledCheckbox({ name, title, fontSize, className, onChange, ...rest }: LabelledCheckboxProps) {
  const toggle = (event: MouseEvent) => {
    // The browser would pass a click on the text on to the field, and that click would come back here.
    if (!(event.target instanceof HTMLInputElement)) event.preventDefault();
    if (!rest.disabled) onChange(!rest.checked);
  };
  return (
    <Label title={title} className={className} style={{ fontSize }} onClick={toggle} $disabled={rest.disabled}>
      <Checkbox {...rest} />
      {name}
    </Label>
  );
}

const Label = styled.label<{ $disabled?: boolean }>`
  display: inline-flex;
  align-items: center;
  min-height: 22px;
  opacity: ${({ $disabled }) => ($disabled ? kUIDisabledOpacity : 1)};
  cursor: ${({ $disabled }) => ($disabled ? 'default' : 'pointer')};
  user-select: none;
`;

const Box = styled.span`
  position: relative;
  display: inline-block;
  flex: none;
  vertical-align: middle;
`;

export const Tick = styled(Glyph)<{ $checked?: boolean }>`
  margin-right: 7px;
  border-radius: 3px;
  color: ${({ theme, $checked = true }) => ($checked ? theme.starkAccentColor : theme.textColor(1))};
  font-size: 16px;
`;

const HiddenInput = styled.input`
  position: absolute;
  width: 1px;
  height: 1px;
  margin: 0;
  padding: 0;
  overflow: hidden;
  border: 0;
  clip-path: inset(50%);

  &:focus-visible + .vki {
    ${({ theme }) => theme.focusCSSStyle('checkbox')}
  }
`;
