/** Chooses a sampling rate among those that a device offers. */
import { localise } from 'libs/localisation/localise';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { withPopup } from './hoc/with-popup';
import type { MultiColumnListModel } from './list/components/list-models';
import { MultiColumnList, type MultiColumnListProps } from './list/components/multi-column-list';
import { kPopupPadding } from './multi-select-dropdown/components';
import { DropdownContent } from './multi-select-dropdown/multi-select-dropdown';
import { makeRatesModel } from './rates-model';
import { floatEqual, samplesPerSecDisplayValue } from './sampling-rate';
import { DropdownButton } from './standard-buttons';

export const kButtonTitle = localise('rates-dropdown-setrate-button-title', 'Set sampling rate');

const kButtonId = 'select-rates-button';
const kPopupId = 'select-rate-popup';
const kPopupWidth = 300;

interface ButtonTexts {
  title?: string;
  /** The hover text says nothing of why the button is disabled. */
  hideDisabledText?: boolean;
}

interface RateSelectorProps extends ButtonTexts {
  options: readonly number[];
  currentRate?: number;
  onItemSelected: (rate: number) => void;
  disabled?: boolean;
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
  const [isOpen, setIsOpen] = useState(false);
  const offered = currentRate === undefined ? undefined : options.find(rate => floatEqual(rate, currentRate));
  const text = offered === undefined ? '' : samplesPerSecDisplayValue(offered);
  return (
    <DropdownButton
      id={kButtonId}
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
          width={kPopupWidth}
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

interface SelectRatesDropdownListProps extends Pick<MultiColumnListProps, 'heading' | 'footer' | 'itemAriaLabel'> {
  show: boolean;
  width: number;
  model: MultiColumnListModel;
  onClose: () => void;
}

export function SelectRatesDropdownList({ show, width, onClose, ...content }: SelectRatesDropdownListProps) {
  return (
    <Popup
      {...content}
      show={show}
      close={{ onClose: () => onClose() }}
      appearFrom="top left"
      popupStyle="dropdown"
      popupId={kPopupId}
      headingId={kButtonId}
      expectedWidth={width - 2 * kPopupPadding}
      expectedHeight={300}
      offsetX={-6}
      shadowOffsetY={10}
      width={width}
    />
  );
}

const Popup = withPopup()(({ width, ...list }: MultiColumnListProps & { width: number }) => (
  <DropdownContent style={{ width }}>
    <MultiColumnList {...list} centerAligned />
  </DropdownContent>
));

interface LockedRateSelectorProps extends ButtonTexts {
  displayValue: string;
}

/** Shows a rate that cannot be changed here. */
export const LockedRateSelector = observer(function LockedRateSelector({
  displayValue,
  title = kButtonTitle,
  hideDisabledText,
}: LockedRateSelectorProps) {
  return (
    <DropdownButton id={kButtonId} text={displayValue} title={title} hideDisabledText={hideDisabledText} disabled />
  );
});
