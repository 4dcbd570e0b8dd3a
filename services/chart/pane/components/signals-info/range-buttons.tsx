/*
 * Draws a pair of buttons for stepping down and up, worded and drawn either for moving between
 * items or for changing a number. The style picks titles and icons from two tables, and a click
 * goes straight to the caller's callback. No value or limit is kept here, so the caller has to
 * disable a button where its range ends.
 */
import type { ButtonSize } from 'libs/components/base-button';
import { StandardButton } from 'libs/components/standard-buttons';
import {
  kCommonTxtGeneralDecrease,
  kCommonTxtGeneralIncrease,
  kCommonTxtNavigationNext,
  kCommonTxtNavigationPrevious,
} from 'libs/localisation/common-text-constants';
import styled from 'libs/varn-styled-components';

type RangeButtonStyle = 'navigation' | 'numeric';

/**
 * This table and the icons below share their keys: a further style needs an entry in both, or the
 * lookups by style no longer type-check.
 */
const kTitles = {
  navigation: { decrease: kCommonTxtNavigationPrevious, increase: kCommonTxtNavigationNext },
  numeric: { decrease: kCommonTxtGeneralDecrease, increase: kCommonTxtGeneralIncrease },
};
const kIcons = {
  navigation: { decrease: 'vki-navigate-back', increase: 'vki-navigate-forward' },
  numeric: { decrease: 'vki-remove', increase: 'vki-add' },
};

export const getTitleDirectionForButton = (buttonStyle: RangeButtonStyle, direction: 'decrease' | 'increase'): string =>
  kTitles[buttonStyle][direction];

interface RangeButtonSetProps {
  buttonStyle: RangeButtonStyle;
  buttonSize?: ButtonSize;
  onDecreaseButtonClicked(): void;
  onIncreaseButtonClicked(): void;
  decreaseButtonDisabled?: boolean;
  increaseButtonDisabled?: boolean;
}

/** Asks for a step down or up; whoever owns the value takes it. */
export function RangeButtonSet(props: RangeButtonSetProps) {
  const { buttonStyle, buttonSize } = props;
  // Builds either button, so that the two differ only in direction, callback and disabled state.
  // The button shows just an icon, which is why its title is also given as the aria-label.
  const button = (direction: 'decrease' | 'increase', onClick: () => void, disabled: boolean | undefined) => {
    const title = getTitleDirectionForButton(buttonStyle, direction);
    const icon = kIcons[buttonStyle][direction];
    return (
      <StandardButton
        size={buttonSize}
        icon={icon}
        title={title}
        hideDisabledText
        aria-label={title}
        disabled={disabled}
        onClick={onClick}
      />
    );
  };
  return (
    <Buttons>
      {button('decrease', props.onDecreaseButtonClicked, props.decreaseButtonDisabled)}
      {button('increase', props.onIncreaseButtonClicked, props.increaseButtonDisabled)}
    </Buttons>
  );
}

const Buttons = styled.span`
  display: inline-flex;
  gap: 4px;
`;
