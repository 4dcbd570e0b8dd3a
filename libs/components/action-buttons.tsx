/** The buttons that end a dialog or popover. A view has one primary button. */
import { useTheme } from 'libs/varn-styled-components';
import { HorizontalButton } from './horizontal-button';
import { buttonTitleWithDisabledReason, type StandardButtonProps } from './standard-buttons';
import { unlessRefused } from './unless-refused';

export function PrimaryActionButton({ hideDisabledText, isAssignedElsewhere, ...props }: StandardButtonProps) {
  const theme = useTheme();
  const fill = theme.otherColor(props.intent === 'destructive' ? 'warning' : theme.isLight() ? 'accent' : 'accentLow');
  return (
    <HorizontalButton
      weight="semibold"
      contentColor={theme.otherColor('white')}
      borderColor={fill}
      backgroundColor={fill}
      {...props}
      onClick={unlessRefused(props.onClick)}
      title={buttonTitleWithDisabledReason({ ...props, hideDisabledText, isAssignedElsewhere }) || undefined}
    />
  );
}

export function SecondaryActionButton({ hideDisabledText, isAssignedElsewhere, ...props }: StandardButtonProps) {
  const theme = useTheme();
  const color = theme.otherColor(props.intent === 'destructive' ? 'warning' : 'accent');
  return (
    <HorizontalButton
      weight="semibold"
      contentColor={color}
      borderColor={color}
      backgroundColor={theme.otherColor('transparent')}
      {...props}
    />
  );
}
