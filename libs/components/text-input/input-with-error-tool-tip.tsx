/** A field that says what is wrong with its entry: the icon at its end explains it to the pointer and the keyboard. */
import { localise } from 'libs/localisation/localise';
import styled, { css } from 'libs/varn-styled-components';
import type { ComponentProps, ReactElement } from 'react';
import { Input, kDefaultInputBorderColourIndex } from '../input';
import { WarningTooltip, WarningTooltipTriggerIcon } from '../warning-tooltip';

export { kDefaultInputBorderColourIndex };

export interface InputWithErrorTooltipProps extends ComponentProps<typeof Input> {
  /** Marks the entry as invalid while it is there. */
  errorMessageContent?: string | readonly string[] | ReactElement;
  tooltipOptions?: Partial<ComponentProps<typeof WarningTooltip>>;
}

/** `className` styles the box; all other properties and the reference go to the field inside. */
export const InputWithErrorTooltip = (props: InputWithErrorTooltipProps) => <FieldInBox {...props} Box={Bordered} />;

/** Stands in a line of text or a row of its own ground. */
export const BorderlessInputWithErrorTooltip = (props: InputWithErrorTooltipProps) => (
  <FieldInBox {...props} Box={Borderless} />
);

function FieldInBox({
  errorMessageContent,
  tooltipOptions,
  className,
  Box,
  ...rest
}: InputWithErrorTooltipProps & { Box: typeof Bordered }) {
  const isValid = errorMessageContent === undefined || errorMessageContent === null;
  return (
    <Box className={className} $isValid={isValid}>
      <BareInput {...rest} $noBorder aria-invalid={!isValid || undefined} />
      {!isValid && (
        <WarningTooltip
          titleText={localise('components.input-with-error-tooltip.error-tooltip.body-header', 'Invalid value')}
          messageContent={errorMessageContent}
          trigger={<WarningTooltipTriggerIcon size="small" />}
          {...tooltipOptions}
        />
      )}
    </Box>
  );
}

const BareInput = styled(Input)`
  flex: 1;
  height: 100%;
  padding: 0;
  border: none;

  &:focus {
    box-shadow: none;
  }
`;

interface BoxStyle {
  $isValid: boolean;
}

const boxCss = css`
  display: flex;
  align-items: center;
  gap: 6px;
  box-sizing: border-box;
  width: 100%;
  min-width: 0;
  height: 24px;
  padding: 0 8px;
  border-radius: 4px;
`;

const Bordered = styled.div<BoxStyle>`
  ${boxCss}
  border: 1px solid ${({ theme }) => theme.backgroundColor(kDefaultInputBorderColourIndex)};
  background: ${({ theme }) => theme.backgroundColor(0)};
  box-shadow: inset 0 ${({ theme, $isValid }) =>
    $isValid ? `-1px 0 ${theme.fieldBaseline}` : `-2px 0 ${theme.otherColor('warning')}`};

  &:focus-within {
    ${({ theme }) => theme.focusCSSStyle('input')}
    border-bottom-color: ${({ theme, $isValid }) => !$isValid && theme.otherColor('warning')};
  }
`;

const Borderless = styled.div<BoxStyle>`
  ${boxCss}
  padding: 0 2px;
  border-bottom: 1px solid ${({ theme, $isValid }) => ($isValid ? 'transparent' : theme.otherColor('warning'))};

  &:focus-within {
    ${({ theme }) => theme.focusCSSStyle('input')}
  }
`;
