/** A select whose choices lie in a menu with menus inside it, such as units and their prefixes. */
import styled from 'libs/varn-styled-components';
import type { ButtonHTMLAttributes, Ref } from 'react';
import { DropdownMenu, DropdownRootMenu, DropdownTrigger } from './dropdown-menu/dropdown-menu';
import { MenuItem } from './dropdown-menu/menu-item';
import { SubMenu } from './dropdown-menu/sub-menu';
import type { DropdownMenuOptions } from './dropdown-menu/use-dropdown-menu';
import { Icon } from './icon';
import {
  getTextColorFromIntent,
  getTextFamilyFromWeight,
  getTextSizeFromRelativeSize,
  type RelativeSize,
} from './text/text';
import { WarningTooltip, WarningTooltipTriggerIcon } from './warning-tooltip';

export const HierarchicalSelectMenu = (props: DropdownMenuOptions & { children?: React.ReactNode }) => (
  <DropdownMenu rootMenuPlacement="bottom-start" menuWidthMatchesTriggerWidth {...props} />
);

export const HierarchicalSelectRootMenu = DropdownRootMenu;
export const HierarchicalSelectSubMenu = SubMenu;
export const HierarchicalSelectItem = MenuItem;

interface HierarchicalSelectTriggerProps {
  /** Nothing is chosen without it; an empty text is a choice. */
  displayValue?: string;
  placeholder?: string;
  id?: string;
  className?: string;
  warningTooltip?: { show: boolean; titleText?: string; messageContent?: string | readonly string[] };
  relativeFontSize?: RelativeSize;
  ariaLabel?: string;
}

export const HierarchicalSelectTrigger = ({ id, className, ariaLabel, ...look }: HierarchicalSelectTriggerProps) => (
  <DropdownTrigger asChild>
    <SelectButton id={id} className={className} aria-label={nameOf(ariaLabel, look)} {...look} />
  </DropdownTrigger>
);

/** A label would hide the chosen value from screen readers. */
const nameOf = (label: string | undefined, { displayValue, placeholder = '' }: HierarchicalSelectTriggerProps) =>
  label && `${label} ${displayValue ?? placeholder}`.trim();

type SelectButtonProps = ButtonHTMLAttributes<HTMLButtonElement> &
  Omit<HierarchicalSelectTriggerProps, 'ariaLabel'> & { ref?: Ref<HTMLButtonElement> };

const SelectButton = ({
  displayValue,
  placeholder,
  warningTooltip = { show: false },
  relativeFontSize,
  ...rest
}: SelectButtonProps) => (
  <Field type="button" {...rest}>
    {warningTooltip.show && (
      <WarningTooltip
        titleText={warningTooltip.titleText}
        messageContent={warningTooltip.messageContent}
        trigger={<WarningTooltipTriggerIcon isTabStop={false} />}
      />
    )}
    <Value
      style={{ fontSize: getTextSizeFromRelativeSize(relativeFontSize) }}
      $isPlaceholder={displayValue === undefined}
    >
      {displayValue ?? placeholder}
    </Value>
    <Icon iconId="vki-caret-down-large" size={12} />
  </Field>
);

const Field = styled.button`
  display: inline-flex;
  align-items: center;
  gap: 6px;
  box-sizing: border-box;
  min-width: 80px;
  max-width: 100%;
  height: 24px;
  margin: 0;
  padding: 0 6px 0 8px;
  border: 1px solid ${({ theme }) => theme.inputBorderColor};
  border-radius: 4px;
  background: ${({ theme }) => theme.inputBackgroundColor};
  box-shadow: inset 0 -1px 0 ${({ theme }) => theme.fieldBaseline};
  color: ${({ theme }) => theme.inputTextColor};
  font-family: ${getTextFamilyFromWeight('regular')};
  cursor: pointer;

  &:hover:enabled {
    background: ${({ theme }) => theme.buttonHoveredBackground};
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    ${({ theme }) => theme.focusCSSStyle('input')}
  }
  &:disabled {
    opacity: 0.5;
    cursor: default;
  }
`;

const Value = styled.span<{ $isPlaceholder: boolean }>`
  flex: 1;
  min-width: 0;
  overflow: hidden;
  color: ${({ theme, $isPlaceholder }) =>
    $isPlaceholder ? theme.inputPlaceholderColor : getTextColorFromIntent('muted', theme)};
  line-height: 20px;
  text-align: left;
  text-overflow: ellipsis;
  white-space: nowrap;
`;
