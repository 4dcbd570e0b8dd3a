/** The push buttons of the program. They differ in how their colours follow from the intent and the toggled state. */
import { getActiveTheme } from 'app/theme/active-theme';
import type { Theme } from 'app/theme/theme-interfaces';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import type { ComponentType } from 'react';
import { getButtonTitleWithDisabledReason, type MaybeDisabled } from './base-button';
import { HorizontalButton, type HorizontalButtonProps } from './horizontal-button';

const kDefaultButtonContentColorIndex = 3;

interface TitleProperties extends MaybeDisabled {
  hideDisabledText?: boolean;
  isToggledOn?: boolean;
  /**
   * For lists in which several things can be chosen: whether another subject has chosen this one. Absent where only one
   * thing can be chosen.
   */
  isAssignedElsewhere?: boolean;
}

export interface StandardButtonProps extends HorizontalButtonProps, TitleProperties {}

type ContentProperties = Pick<StandardButtonProps, 'isToggledOn' | 'contentColor' | 'intent'>;

export function getContentColor(
  { isToggledOn, contentColor, intent }: ContentProperties,
  backgroundIsTransparent: boolean,
  theme: Theme = getActiveTheme(),
): string {
  if (isToggledOn) return theme.otherColor(backgroundIsTransparent ? 'accentHigh' : 'white');
  if (contentColor) return contentColor;
  if (intent === 'info') return theme.otherColor('accentHigh');
  if (intent === 'destructive') return theme.otherColor('warning');
  if (intent === 'success') return theme.otherColor('success');
  return theme.textColor(kDefaultButtonContentColorIndex);
}

export const getICONColor = ({ iconColor }: { iconColor?: string }, contentColor: string): string =>
  iconColor ?? contentColor;

/** Of filled buttons. The intent speaks in the content. */
export const getBackgroundColor = (
  { isToggledOn, backgroundColor }: Pick<StandardButtonProps, 'isToggledOn' | 'backgroundColor'>,
  theme: Theme = getActiveTheme(),
): string => backgroundColor ?? (isToggledOn ? theme.otherColor('accent') : theme.uiColor(0));

export function buttonTitleWithDisabledReason(props: TitleProperties): string {
  if (props.hideDisabledText) return props.title ?? '';
  if (props.isAssignedElsewhere) {
    return localise(
      'standard-buttons-button.is.used.elesewhere',
      'Click to select.\nThis signal is currently selected by another subject.',
    );
  }
  if (props.isToggledOn && props.isAssignedElsewhere === false) {
    return localise('standard-buttons-button.is.selected', 'Deselect item');
  }
  return getButtonTitleWithDisabledReason(props);
}

/** The button with the colours and texts that a variant has worked out. */
function themed(
  props: StandardButtonProps,
  contentColor: string,
  colors: HorizontalButtonProps,
  Element: ComponentType<HorizontalButtonProps> = HorizontalButton,
) {
  const { hideDisabledText, isAssignedElsewhere, ...rest } = props;
  return (
    <Element
      {...rest}
      {...colors}
      contentColor={contentColor}
      iconColor={getICONColor(props, contentColor)}
      title={buttonTitleWithDisabledReason(props) || undefined}
    />
  );
}

/** Filled. */
export function StandardButton(props: StandardButtonProps) {
  const theme = useTheme();
  const backgroundColor = getBackgroundColor(props, theme);
  return themed(props, getContentColor(props, false, theme), {
    // A line of grey round the accent would only blur it.
    borderColor: props.borderColor ?? (props.isToggledOn ? backgroundColor : theme.uiColor(2)),
    backgroundColor,
  });
}

export function OutlinedButton(props: StandardButtonProps) {
  const theme = useTheme();
  const contentColor = getContentColor(props, true, theme);
  return themed(props, contentColor, {
    borderColor: props.borderColor ?? contentColor,
    backgroundColor: props.backgroundColor ?? theme.otherColor('transparent'),
  });
}

/** A toggled one has a tint of the accent behind it. */
const toggledTint = (theme: Theme): string => theme.otherColor('accent', 0.18);

export function BorderlessButton(props: StandardButtonProps) {
  const theme = useTheme();
  return themed(props, props.contentColor ?? getContentColor(props, true, theme), {
    borderColor: props.borderColor ?? theme.otherColor('transparent'),
    backgroundColor:
      props.backgroundColor ?? (props.isToggledOn ? toggledTint(theme) : theme.otherColor('transparent')),
    backgroundHoverColor: props.backgroundHoverColor ?? (props.isToggledOn ? undefined : theme.uiColor(0)),
    useOutlineFocus: props.useOutlineFocus ?? true,
  });
}

/** Opens a choice: it stands on a base line as fields do. */
export function DropdownButton(props: StandardButtonProps) {
  const theme = useTheme();
  const colors = {
    showDownArrow: true,
    weight: 'regular',
    borderColor: props.borderColor ?? theme.uiColor(0),
    backgroundColor: props.backgroundColor ?? (props.isToggledOn ? toggledTint(theme) : theme.backgroundColor(0)),
    useOutlineFocus: props.useOutlineFocus ?? true,
    style: props.style ?? { minWidth: 120 },
  } as const;
  return themed(props, props.contentColor ?? getContentColor(props, true, theme), colors, ButtonOnBaseLine);
}

const ButtonOnBaseLine = styled(HorizontalButton)`
  box-shadow: inset 0 -1px 0 ${({ theme }) => theme.fieldBaseline};
`;

/** One part of a segmented control; touching parts have straight edges. */
export function SegmentControlButton(props: StandardButtonProps) {
  const theme = useTheme();
  const color = props.isToggledOn ? theme.otherColor('accent') : theme.uiColor(0);
  return themed(props, getContentColor(props, false, theme), { borderColor: color, backgroundColor: color });
}
