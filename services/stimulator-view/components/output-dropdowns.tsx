/** What the outputs of a protocol are set to. */
import { kMaxAmperage, LimitType, TOutputType } from 'engine/protocol/enums';
import type { OutputRange } from 'engine/protocol/types';
import { InlineTip } from 'libs/components/inline-tip';
import { NumberInput } from 'libs/components/number-input';
import { Option, Select } from 'libs/components/select';
import { UILabel } from 'libs/components/text/label';
import { StyledText } from 'libs/components/text/styled-text';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import { observer } from 'mobx-react-lite';
import { useId } from 'react';
import { outputRangeToString } from '../output-range-text';
import type { StimulatorDevices } from '../stimulator-devices';
import { OutputMode } from '../stimulator-enums';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { primaryRangesMaxAreEqual } from '../util/stimulator-types-and-utilities';

interface DropdownProps {
  protocol: StimulatorProtocol;
  devices: StimulatorDevices;
}

const kKey = 'stimulator.output-dropdowns';
const kModeDropdownLabel = localise(`${kKey}.mode`, 'Output mode');
const kRangeDropdownLabel = localise(`${kKey}.range`, 'Output range');
const kSamplingElsewhere = localise(
  `${kKey}.sampling-elsewhere`,
  'Another recording is sampling with this unit. This can be changed when it has stopped',
);
const kOutputModeHelpTipTitle = localise(`${kKey}.mode-help`, 'About output modes');

/** Another range or mode would make the output jump while it plays. */
export function getDropdownDisabledState(
  { connectedOutputProxies }: StimulatorProtocol,
  { recordingIsSampling, unitSamplesElsewhere }: StimulatorDevices,
  title: string,
): { title: string; disabled: boolean } {
  // The first condition that holds supplies the title, so a protocol without connected outputs
  // asks for one even while sampling. The caller's own title is returned only when nothing stands
  // in the way.
  if (connectedOutputProxies.length === 0) {
    return { title: localise(`${kKey}.no-devices`, 'Connect an output first'), disabled: true };
  }
  if (recordingIsSampling) {
    return { title: localise(`${kKey}.sampling`, 'This cannot be changed while sampling'), disabled: true };
  }
  if (unitSamplesElsewhere) {
    return { title: kSamplingElsewhere, disabled: true };
  }
  return { title, disabled: false };
}

export const OutputModeDropdown = observer(function OutputModeDropdown({ protocol, devices }: DropdownProps) {
  // The hook runs before the early return below, because React needs the same hooks in the same
  // order at each render.
  const id = useId();
  const { supportedModes, selectedOutputMode } = protocol;
  // With one mode or none there is nothing to choose, so neither label nor dropdown is drawn.
  if (supportedModes.length < 2) return null;
  return (
    <>
      <UILabel htmlFor={id}>{kModeDropdownLabel}</UILabel>
      <Select
        id={id}
        aria-label={kModeDropdownLabel}
        {...getDropdownDisabledState(protocol, devices, kModeDropdownLabel)}
        value={selectedOutputMode}
        onChange={({ target }) => protocol.uaSetOutputMode(target.value as OutputMode)}
      >
        {supportedModes.map(mode => (
          <Option key={mode} value={mode}>
            {mode}
          </Option>
        ))}
      </Select>
      <InlineTip intent="info" title={kOutputModeHelpTipTitle} tooltip={kOutputModeHelpTipTitle}>
        <StyledText styleName="Paragraph">
          {localise(`${kKey}.voltage-help`, 'In voltage mode the output keeps the voltage of the waveform.')}
        </StyledText>
        <StyledText styleName="Paragraph">
          {localise(
            `${kKey}.current-help`,
            'In current mode it keeps the current, whatever the resistance of the subject is.',
          )}
        </StyledText>
      </InlineTip>
    </>
  );
});

/** The selected one stands first when the present outputs do not have it. */
export function getOutputRanges({ selectedOutputRange: selected, compatibleOutputRanges }: StimulatorProtocol) {
  // Compared by primaryRangesMaxAreEqual and not by identity, so an equal range held in another
  // object counts as offered. With B and C compatible, a selected A gives A, B, C, while a
  // selected B leaves the list at B, C.
  const isOffered = compatibleOutputRanges.some(range => primaryRangesMaxAreEqual(range, selected));
  return selected && !isOffered ? [selected, ...compatibleOutputRanges] : compatibleOutputRanges;
}

export const OutputRangeDropdown = observer(function OutputRangeDropdown({ protocol, devices }: DropdownProps) {
  const id = useId();
  // The options are drawn from this same list in the same order, which is what lets `choose` go by
  // position. A list that is sorted or filtered for display alone would make it pick the wrong
  // range.
  const ranges: readonly OutputRange[] = getOutputRanges(protocol);
  const choose = (index: number) => {
    const range = ranges[index];
    // The index is -1 when no option is selected; the lookup then yields undefined and nothing is
    // set.
    if (range) void protocol.uaSetOutputRange(range);
  };
  return (
    <>
      <UILabel htmlFor={id}>{kRangeDropdownLabel}</UILabel>
      <Select
        id={id}
        {...getDropdownDisabledState(protocol, devices, kRangeDropdownLabel)}
        value={outputRangeToString(protocol.selectedOutputRange ?? protocol.activeOutputRange)}
        onChange={({ target }) => choose(target.selectedIndex)}
      >
        {ranges.map(outputRangeToString).map(text => (
          <Option key={text} value={text}>
            {text}
          </Option>
        ))}
      </Select>
      {protocol.protocolOutputs.displayOutputRangeWarning && (
        <Text intent="warning" relativeSize={-1}>
          {localise(`${kKey}.range-in-force`, '${0} is in force', outputRangeToString(protocol.activeOutputRange))}
        </Text>
      )}
    </>
  );
});

const kLimitLabel = localise(`${kKey}.limit`, 'Current limit');
/**
 * Each pair holds the limit type, which doubles as the value of its option, and the text for it.
 * The select hands the value back as a string, hence the Number() in its handler.
 */
const kLimitBehaviours = [
  [LimitType.kOverCurrentLimit, localise(`${kKey}.limit-clips`, 'Clip at')],
  [LimitType.kOverCurrentShutdown, localise(`${kKey}.limit-shuts-down`, 'Shut down above')],
] as const;
/**
 * The lower bound of the field, which keeps zero out: a limit must be greater than 0 to be stored.
 */
const kLeastMilliamperes = 0.001;
/**
 * Rounding to 12 significant digits removes the residue of the multiplication, which would
 * otherwise show in the field: 1.005 * 1000 gives 1004.9999999999999, and this returns 1005.
 */
const toMilliamperes = (amperes: number): number => Number((amperes * 1000).toPrecision(12));

/** The range brings one along: the only one in current mode, and the greatest in voltage mode. */
export const CurrentLimitControls = observer(function CurrentLimitControls({ protocol, devices }: DropdownProps) {
  const id = useId();
  const { currentLimit, allOutputProxies, activeOutputRange } = protocol;
  // One output of this type among all of the protocol's outputs is enough to show the controls.
  // The mode that counts below is the active one, not the selected one.
  const hasLimit = allOutputProxies.some(output => output.lastUsedPhysicalOutputDescriptor.type === TOutputType.RSSv1);
  if (!hasLimit || protocol.protocolOutputs.activeOutputMode === OutputMode.Current) return null;
  const { title, disabled } = getDropdownDisabledState(protocol, devices, kLimitLabel);
  // A range without a secondary maximum falls back to the general one, so the field has an upper
  // bound in either case.
  const { secondaryMax: most = kMaxAmperage } = activeOutputRange;
  // The stored limit may exceed what the range allows; only the number shown is capped. A stored
  // 0.05 A under a maximum of 0.01 A appears as 10 mA, and the stored 0.05 A remains. Choosing
  // another behaviour copies currentLimit, so it keeps the uncapped number too.
  const inForce = Math.min(most, currentLimit.amperes);
  return (
    <>
      <UILabel htmlFor={id}>{kLimitLabel}</UILabel>
      <Select
        id={id}
        title={title}
        disabled={disabled}
        value={currentLimit.type}
        onChange={({ target }) => protocol.uaSetCurrentLimit({ ...currentLimit, type: Number(target.value) })}
      >
        {kLimitBehaviours.map(([type, text]) => (
          <Option key={type} value={type}>
            {text}
          </Option>
        ))}
      </Select>
      <NumberInput
        // What was refused there must not look like the limit of what is played from now on.
        key={String(disabled)}
        ariaLabel={localise(`${kKey}.limit-in-milliamperes`, 'Current limit in mA')}
        title={title}
        isDisabled={disabled}
        initialValue={toMilliamperes(inForce)}
        range={{ rangeMin: kLeastMilliamperes, rangeMax: toMilliamperes(most) }}
        suffix=" mA"
        style={{ flex: '0 0 90px' }}
        onValueChanged={value => {
          // A missing value becomes NaN, which fails the comparison with 0 below, so nothing is
          // stored for it.
          const amperes = (value ?? Number.NaN) / 1000;
          // Comparing with inForce keeps a capped limit from being overwritten by its own display:
          // with 0.05 A stored and 10 mA shown, entering 10 gives 0.01, equal to inForce, and the
          // 0.05 A stays.
          if (amperes > 0 && amperes !== inForce) protocol.uaSetCurrentLimit({ ...currentLimit, amperes });
        }}
      />
    </>
  );
});
