/** One signal in a list from which signals are chosen. */
import type { OptionDescriptor } from 'libs/accessible-controls/search-selector';
import type { RGB } from 'libs/color/utility';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { ClickableArea } from './clickable-area';
import { CircleIcon } from './icon';
import { SignalBadge } from './signal-badge';

/** What the selectors read of a signal. */
export interface SelectableSignal {
  /**
   * signalSelectorListItem uses localId as the React key, so it must be unique within a list;
   * displayName need not be.
   */
  readonly id: { readonly localId: string };
  readonly displayName: string;
  readonly color: RGB;
  readonly isCalculated: boolean;
  /** Without a name when the signal has none. */
  readonly subject: { readonly name: string };
}

interface SignalSelectorButtonProps {
  signal: SelectableSignal;
  isSelected: boolean;
  /**
   * Carries no direction: whoever owns the list decides from its own state whether this adds or
   * removes the signal.
   */
  toggle: () => void;
  disabled?: boolean;
}

/**
 * An observer, so a change to an observable name or colour of the signal redraws this row without
 * the whole list having to be drawn again.
 */
export const SignalSelectorButton = observer(function SignalSelectorButton({
  signal,
  isSelected,
  toggle,
  disabled,
}: SignalSelectorButtonProps) {
  const theme = useTheme();
  const { displayName, color, isCalculated } = signal;
  // Disabled is tested before the selected state, so a button that cannot be used gives the reason
  // and does not offer a removal. Otherwise a chosen ECG reads 'Remove ECG' and one not chosen
  // 'Add ECG'.
  const title = disabled
    ? localise('signal-select-button.disabled', 'Cannot remove all signals')
    : isSelected
      ? localise('signal-select-button.remove', 'Remove ${0}', displayName)
      : localise('signal-select-button.add', 'Add ${0}', displayName);
  // The accessible label stays the same in both states and aria-pressed carries the state, so a
  // screen reader hears one button switching. Only the title changes its wording; the tests find
  // the rows by the label.
  return (
    <Toggle
      className={`toggle-button${isSelected ? ' selected' : ''}`}
      useCSSTransition={false}
      showFocus
      title={title}
      disabled={disabled}
      aria-pressed={isSelected}
      aria-label={`Toggle signal ${displayName}`}
      onClick={toggle}
    >
      <SignalBadge signalColor={color} isCalculated={isCalculated} />
      <span className="elide">{displayName}</span>
      {isSelected && (
        <CircleIcon
          iconId="vki-tick"
          baseSize={16}
          backgroundColor={theme.safeColor}
          contentColor={theme.otherColor('reference')}
        />
      )}
    </Toggle>
  );
});

const Toggle = styled(ClickableArea)`
  color: ${({ theme }) => theme.textColor(3)};
  font-size: 12px;
`;

/** For a search selector of signals. */
export const signalSelectorListItem = ({ value, ...rest }: OptionDescriptor<SelectableSignal>) => (
  <SignalSelectorButton key={value.id.localId} signal={value} {...rest} />
);
