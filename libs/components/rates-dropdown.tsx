/** Chooses a sampling rate among those that a device offers. */
import { localise } from 'libs/localisation/localise';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, useState } from 'react';
import { MultiColumnDropdownList } from './list/components/multi-column-dropdown';
import { makeRatesModel } from './rates-model';
import { floatEqual, samplesPerSecDisplayValue } from './sampling-rate';
import { DropdownButton } from './standard-buttons';
import { useUniqueElementId } from './use-unique-element-id';

export const kButtonTitle = localise('rates-dropdown-setrate-button-title', 'Set sampling rate');

const kButtonId = 'select-rates-button';

interface ButtonTexts {
  title?: string;
  /** The hover text says nothing of why the button is disabled. */
  hideDisabledText?: boolean;
}

interface RateSelectorProps extends ButtonTexts {
  options: readonly number[];
  /**
   * May be missing or lie outside the options; the button then shows no text.
   */
  currentRate?: number;
  /**
   * Called with the chosen option's rate, before the list closes.
   */
  onItemSelected: (rate: number) => void;
  disabled?: boolean;
  /**
   * The shown rate is appended, so "Rate" at 400 becomes "Rate 400 Hz"; without it no label is set
   * here.
   */
  ariaLabel?: string;
}

export const RateSelector = observer(function RateSelector({
  options,
  currentRate,
  onItemSelected,
  disabled,
  title = kButtonTitle,
  hideDisabledText,
  ariaLabel,
}: RateSelectorProps) {
  // The one state behind both aria-expanded and the list: the button sets it, and a choice or the
  // list's onClose clears it.
  const [isOpen, setIsOpen] = useState(false);
  const id = useUniqueElementId(kButtonId);
  // Compares with a tolerance, as a rate worked out from a period may miss the option in its last
  // digits: 0.3333333333 still finds 1/3. The button then reads "3 s/sample", written from the
  // option and not from the rate given.
  const offered = currentRate === undefined ? undefined : options.find(rate => floatEqual(rate, currentRate));
  const text = offered === undefined ? '' : samplesPerSecDisplayValue(offered);
  return (
    <DropdownButton
      id={id}
      text={text}
      title={title}
      hideDisabledText={hideDisabledText}
      disabled={disabled}
      aria-label={ariaLabel && `${ariaLabel} ${text}`}
      aria-haspopup="dialog"
      aria-expanded={isOpen}
      onClick={() => setIsOpen(true)}
      extraContent={
        <SelectRatesDropdownList
          show={isOpen}
          width={300}
          headingId={id}
          model={makeRatesModel(options, currentRate, rate => {
            onItemSelected(rate);
            setIsOpen(false);
          })}
          itemAriaLabel="rates"
          onClose={() => setIsOpen(false)}
        />
      }
    />
  );
});

/**
 * The fixed props follow the spread, so a caller cannot replace popupId or the centring.
 */
const SelectRatesDropdownList = (props: ComponentProps<typeof MultiColumnDropdownList>) => (
  <MultiColumnDropdownList {...props} popupId="select-rate-popup" centerAligned />
);

interface LockedRateSelectorProps extends ButtonTexts {
  /**
   * Shown as given; unlike in RateSelector, no rate is formatted here.
   */
  displayValue: string;
}

/** Shows a rate that cannot be changed here. */
export const LockedRateSelector = observer(function LockedRateSelector({
  displayValue,
  title = kButtonTitle,
  hideDisabledText,
}: LockedRateSelectorProps) {
  const id = useUniqueElementId(kButtonId);
  return <DropdownButton id={id} text={displayValue} title={title} hideDisabledText={hideDisabledText} disabled />;
});
