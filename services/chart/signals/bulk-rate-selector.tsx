/** Chooses one sampling rate for all signals, or lets each have its own. */
import { Icon } from 'libs/components/icon';
import { kButtonTitle } from 'libs/components/rates-dropdown';
import { samplesPerSecDisplayValue } from 'libs/components/sampling-rate';
import { DropdownButton, StandardButton } from 'libs/components/standard-buttons';
import { UILineSeparator } from 'libs/components/ui-layout';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import {
  getRateLists,
  kSelectRatesButtonId,
  ListHeading,
  RateRow,
  type RateRowProps,
  RatesDropdownList,
} from './rate-lists';
import { isSameRate } from './rate-selector';
import { getWarningTitle } from './rates';

/**
 * Serves as the heading of the list, and as the hover text of the individual rates button while
 * signals have their own rates, because a click then leads back to one rate.
 */
const kSelectBulkRateTitle = 'Select one rate for all signals';
const kIndividualRateButton = 'Individual rates';
const kIndividualRateButtonTitle = 'Select a rate for each signal';
/**
 * This icon and the next are used by both the rows and the legend, so changing a constant here
 * keeps the two in step.
 */
const kCompatibleIcon = 'vki-beat-1';
const kPartlyCompatibleIcon = 'vki-beat-3';

/** Whether the rate was applied. */
export function selectRate(rate: number, deviceManager: DeviceManager, disabledRates: readonly number[]): boolean {
  // A disabled row still reports its clicks, so the refusal happens here. Returning false also
  // tells the selector to leave the list open for another choice.
  if (disabledRates.includes(rate)) return false;
  // The result of the call is discarded, so the true below means that the change was requested and
  // says nothing of its outcome.
  void deviceManager.uaApplyAllSignalSamplingRate(rate);
  return true;
}

/** Whoever gives up individual rates wants the one for all signals, which is shown from then on. */
export function selectMultiRate(deviceManager: DeviceManager, close: () => void): void {
  // Can be undefined, in which case there is no rate to go back to and the branch below falls
  // through to flipping the mode.
  const commonRate = deviceManager.allSignalSamplingRate.unwrapOrUndefined();
  // With individual rates on and a common rate of 1000, this applies 1000 to all signals. With
  // individual rates on but no common rate, the else branch passes false; with them off it passes
  // true, whatever the common rate is.
  if (deviceManager.multiRate && commonRate !== undefined) void deviceManager.uaApplyAllSignalSamplingRate(commonRate);
  else void deviceManager.uaApplyMultiRate(!deviceManager.multiRate);
  // Runs on both paths and waits for neither request.
  close();
}

interface BulkRateSelectorProps {
  currentRate: number | undefined;
  options: readonly number[];
  /** Answers whether the rate was applied. */
  onItemSelected(rate: number): boolean;
  disabled: boolean;
  /**
   * Falls back to the general button title when left out.
   */
  title?: string;
  /** Those that every device offers. */
  compatibleRates: readonly number[];
  ariaLabel: string;
  /**
   * Without one the selector counts as being in single-rate mode and its list renders nothing.
   */
  deviceManager: DeviceManager | undefined;
  /**
   * These stay in the list, marked as disabled. The selector does not filter them out, so
   * onItemSelected has to refuse them.
   */
  disabledRates: readonly number[];
  /**
   * Turns on the icons in the rows and the legend that explains them.
   */
  conflictedRatesDetected: boolean;
}

/**
 * Holds the open state and renders both the button and, as its extra content, the popup list. The
 * rows are built here, so that they can close the list, and are handed over already grouped into
 * columns.
 */
export const BulkRateSelector = observer(function BulkRateSelector(props: BulkRateSelectorProps) {
  const { currentRate, options, deviceManager, disabledRates, conflictedRatesDetected } = props;
  const [open, setOpen] = useState(false);
  const isMultiRate = deviceManager?.multiRate ?? false;
  // Undefined when no option counts as the same rate as the current one.
  const current = options.find(rate => isSameRate(rate, currentRate));

  // The missing option is tested first, so the button stays blank even in individual mode. With
  // options 100 and 1000 and a current rate of 1000, it shows the display text of 1000, or the
  // text for individual rates if that mode is on.
  const getText = () => {
    if (current === undefined) return '';
    return isMultiRate
      ? localise('rate-dropdown.individual.rate.display', 'Individual rate')
      : samplesPerSecDisplayValue(current);
  };
  // No rate is marked as selected in individual mode, since the individual rates button is then
  // the checked choice of the same radio group.
  const row = (rate: number) => (
    <BulkRateRow
      key={rate}
      value={rate}
      isSelected={!isMultiRate && isSameRate(rate, currentRate)}
      isDisabled={disabledRates.includes(rate)}
      warningTitle={getWarningTitle(rate, props.compatibleRates, disabledRates)}
      conflictedRatesDetected={conflictedRatesDetected}
      onItemSelected={chosen => {
        // A refused rate returns false, and the list stays open.
        if (props.onItemSelected(chosen)) setOpen(false);
      }}
    />
  );
  return (
    <DropdownButton
      id={kSelectRatesButtonId}
      text={getText()}
      title={props.title ?? kButtonTitle}
      hideDisabledText
      disabled={props.disabled}
      aria-label={props.ariaLabel}
      aria-expanded={open}
      onClick={() => setOpen(true)}
      extraContent={
        <BulkRatesDropdownList
          show={open}
          onClose={() => setOpen(false)}
          groupedRateLists={getRateLists(options, row)}
          deviceManager={deviceManager}
          conflictedRatesDetected={conflictedRatesDetected}
        />
      }
    />
  );
});

interface BulkRatesDropdownListProps {
  show: boolean;
  onClose(): void;
  groupedRateLists: ReactNode;
  deviceManager: DeviceManager | undefined;
  conflictedRatesDetected: boolean;
}

/**
 * Needs a device manager because the individual rates button reads and changes its mode. The
 * legend appears only with conflicting rates, the same condition under which rows can have icons.
 */
export const BulkRatesDropdownList = observer(function BulkRatesDropdownList(props: BulkRatesDropdownListProps) {
  const { show, onClose, groupedRateLists, deviceManager, conflictedRatesDetected } = props;
  if (!deviceManager) return null;
  return (
    <RatesDropdownList show={show} onClose={onClose}>
      <ListHeading>{kSelectBulkRateTitle}</ListHeading>
      {groupedRateLists}
      <UILineSeparator />
      <IndividualRateButton deviceManager={deviceManager} onClose={onClose} />
      {conflictedRatesDetected && legendExplanation}
    </RatesDropdownList>
  );
});

interface BulkRateRowProps extends RateRowProps {
  warningTitle: string | undefined;
  conflictedRatesDetected: boolean;
}

/**
 * Adds a compatibility icon to a plain rate row. The warning title does two jobs: it becomes the
 * hover text and, by being present, selects the icon for partly compatible rates. Disabled rows
 * get no icon but keep the title.
 */
export const BulkRateRow = observer(function BulkRateRow(props: BulkRateRowProps) {
  const { warningTitle, conflictedRatesDetected, ...row } = props;
  const theme = useTheme();
  return (
    <RateRow {...row} title={warningTitle}>
      {conflictedRatesDetected && !row.isDisabled && (
        <Icon
          iconId={warningTitle ? kPartlyCompatibleIcon : kCompatibleIcon}
          size={14}
          color={row.isSelected ? theme.otherColor('accent') : theme.textColor(1)}
        />
      )}
    </RateRow>
  );
});

/**
 * Acts as one more radio choice beside the rates. Its hover text names what a click leads to, not
 * the present state.
 */
const IndividualRateButton = observer(
  ({ deviceManager, onClose }: { deviceManager: DeviceManager; onClose(): void }) => (
    <Centred>
      <StandardButton
        role="radio"
        aria-checked={deviceManager.multiRate}
        text={kIndividualRateButton}
        isToggledOn={deviceManager.multiRate}
        title={deviceManager.multiRate ? kSelectBulkRateTitle : kIndividualRateButtonTitle}
        onClick={() => selectMultiRate(deviceManager, onClose)}
      />
    </Centred>
  ),
);

const Centred = styled.div`
  display: flex;
  justify-content: center;
`;

/**
 * The first column fits the icon and the second takes the rest, so the four children of the legend
 * fall into two rows of icon and text.
 */
const Legend = styled.div`
  display: grid;
  grid-template-columns: auto 1fr;
  gap: 4px 6px;
  align-items: center;
  margin-top: 12px;
  color: ${({ theme }) => theme.textColor(1)};
  font-size: 11px;
`;

/**
 * Built once when the module loads, as it depends on no props; the theme colour is still looked up
 * at render.
 */
const legendExplanation = (
  <Legend>
    <Icon iconId={kCompatibleIcon} size={14} />
    Available on every device
    <Icon iconId={kPartlyCompatibleIcon} size={14} />
    Not available on every device
  </Legend>
);
