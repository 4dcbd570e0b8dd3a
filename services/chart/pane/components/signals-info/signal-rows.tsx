/** The lines of the signal information. Each shows nothing where there is nothing to say. */
import type { Unit } from 'libs/chart-dataset/unit';
import { Icon } from 'libs/components/icon';
import { samplesPerSecDisplayValue } from 'libs/components/sampling-rate';
import { TagComponent } from 'libs/components/tags/tag-component';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import type { ReactNode } from 'react';
import { ContentRow, Dimmed, SeparatorRow } from './content-row';
import { RangeButtonSet } from './range-buttons';
import { formatLength, getCalculatedSignalSources, kNotAvailable, type SignalInfo } from './signal-info';

interface RowProps {
  signalInfo: SignalInfo;
}

/**
 * An empty subject makes the expression an empty string, for which React draws nothing.
 */
export const SubjectInfo = ({ signalInfo: { subject } }: RowProps) =>
  subject && (
    <ContentRow label={localise('signals-panel.subject', 'Subject')} valueTestId="signal-info-subject">
      <span title={subject}>{subject}</span>
    </ContentRow>
  );

/**
 * Writes the calculation's name, then its sources as a tag in brackets. The opening bracket is a
 * string expression because JSX would drop the space before it at the start of a line. The tag's
 * hover text names the sources when the tag itself shows just their number.
 */
export function CalculationInfo({ signalInfo }: RowProps) {
  const theme = useTheme();
  // Undefined for a signal without a calculation, which drops the brackets along with the tag.
  const sources = getCalculatedSignalSources(signalInfo);
  return (
    <ContentRow
      label={localise('calculated-signal-content.calculation', 'Calculation')}
      valueTestId="signal-info-calculationName"
    >
      {signalInfo.calculationName}
      {sources && (
        <>
          {' ('}
          <TagComponent
            name={sources.text}
            title={sources.title}
            tagSize="small"
            readonly
            textColor={theme.otherColor('white')}
            backgroundColor={theme.isLight() ? theme.otherColor('accentHigh') : theme.otherColor('accentLow')}
          />
          )
        </>
      )}
    </ContentRow>
  );
}

/**
 * Stays visible without a date: a block that has no channel for the signal reads "n/a at n/a".
 */
export const ModifiedTimeInfo = ({ signalInfo: { modifiedDate, modifiedTime } }: RowProps) => (
  <ContentRow label={localise('common-ui.modified', 'Modified')}>
    {modifiedDate ?? kNotAvailable} <Dimmed>{localise('signals-panel.modified.at', 'at')}</Dimmed>{' '}
    {modifiedTime ?? kNotAvailable}
  </ContentRow>
);

interface BlockInfoAndNavigationProps {
  /**
   * Zero-based, whereas the row shows it counted from one.
   */
  currentBlockIndex: number;
  numberOfBlocks: number;
  /** Given by how many. */
  blockIndexChanged(increment: number): void;
}

/**
 * With index 1 of 2 blocks the row reads "2 of 2", Previous is enabled and Next is disabled, since
 * 1 >= 2 - 1. The popover adds the increment as given, so it is these disabled buttons that stop a
 * step below 0 or past the last block. With no blocks and index 0 both are disabled.
 */
export const BlockInfoAndNavigation = (props: BlockInfoAndNavigationProps) => (
  <ContentRow label={localise('common-ui.block', 'Block')} labelAlignment="center">
    <BlockRow>
      <span>
        <span data-testid="signal-info-currentBlockIndex">{props.currentBlockIndex + 1}</span>{' '}
        <Dimmed>{localise('common-ui.block-indicator.of', 'of')}</Dimmed>{' '}
        <span data-testid="signal-info-numberOfBlocks">{props.numberOfBlocks}</span>
      </span>
      <RangeButtonSet
        buttonStyle="navigation"
        buttonSize="small"
        onDecreaseButtonClicked={() => props.blockIndexChanged(-1)}
        onIncreaseButtonClicked={() => props.blockIndexChanged(1)}
        decreaseButtonDisabled={props.currentBlockIndex <= 0}
        increaseButtonDisabled={props.currentBlockIndex >= props.numberOfBlocks - 1}
      />
    </BlockRow>
  </ContentRow>
);

/**
 * The two rows are decided separately. A zero duration is still an object and so still gets its
 * row, while a sample count of zero gets none. The count goes through Boolean because React would
 * print a bare 0 left over from the && test.
 */
export const LengthInfo = ({ signalInfo: { duration, lengthInSamples } }: RowProps) => (
  <>
    {duration && (
      <ContentRow label={localise('calculated-signal-content.length', 'Length')} valueTestId="signal-info-length">
        {formatLength(duration)}
      </ContentRow>
    )}
    {Boolean(lengthInSamples) && (
      <ContentRow
        label={localise('calculated-signal-content.numSamples', '# of samples')}
        valueTestId="signal-info-lengthInSamples"
      >
        {lengthInSamples?.toLocaleString()}
      </ContentRow>
    )}
  </>
);

export function RateInfo({ signalInfo: { rateInHertz } }: RowProps) {
  // Covers both an unknown rate and a rate of zero.
  if (!rateInHertz) return null;
  const rate = samplesPerSecDisplayValue(rateInHertz);
  return (
    <ContentRow label={localise('recorded-signal-content.rate', 'Rate')} valueTestId="signal-info-rate">
      <span title={rate}>{rate}</span>
    </ContentRow>
  );
}

/**
 * The visible text comes from the recording's settings, and the limits in the hover text from the
 * default range of the block's channel. Without the settings text there is no row, even if the
 * limits are known.
 */
export const RangeInfo = ({ signalInfo: { rangeString, lowerRange, upperRange } }: RowProps) =>
  rangeString && (
    <ContentRow label={localise('recorded-signal-content.range', 'Range')} valueTestId="signal-info-range">
      <span title={`( ${lowerRange} -> ${upperRange} )`}>{rangeString}</span>
    </ContentRow>
  );

/**
 * Uses || and not ??, so an empty unit name also reads n/a. The conversion row appears only while
 * the unit's conversion is switched on.
 */
export const BaseUnitInfo = ({ signalInfo: { unit } }: RowProps) =>
  unit && (
    <>
      <ContentRow label={localise('recorded-signal-content.baseUnit', 'Base unit')}>
        {unit.baseUnitName || kNotAvailable}
      </ContentRow>
      {unit.isOn && <UnitsConversionInfo unit={unit} />}
    </>
  );

/**
 * Shows the conversion as two pairs, each a value in the base unit and its counterpart in the
 * user's unit. The keys come from the position, so they stay distinct even if both pairs hold the
 * same numbers.
 */
const UnitsConversionInfo = ({ unit }: { unit: Unit }) => (
  <ContentRow
    label={localise('recorded-signal-content.conversion', 'Conversion')}
    valueTestId="signal-info-unitsConversionRow"
  >
    {[
      [unit.baseValue1, unit.unitValue1],
      [unit.baseValue2, unit.unitValue2],
    ].map(([baseValue, convertedValue], point) => (
      <UnitInfo
        key={point === 0 ? 'first' : 'second'}
        baseValue={baseValue}
        baseUnit={unit.baseUnitName}
        convertedValue={convertedValue}
        convertedUnit={unit.userUnitName}
      />
    ))}
  </ContentRow>
);

/**
 * The values are placed straight into the markup, so whatever React can draw will do.
 */
interface UnitInfoProps {
  baseValue: ReactNode;
  baseUnit: string;
  convertedValue: ReactNode;
  convertedUnit: string;
}

const UnitInfo = ({ baseValue, baseUnit, convertedValue, convertedUnit }: UnitInfoProps) => (
  <div data-testid="signal-info-unitRow">
    {baseValue} <Dimmed>{baseUnit}</Dimmed> <Icon iconId="vki-arrow-right" size={12} /> {convertedValue}{' '}
    <Dimmed>{convertedUnit}</Dimmed>
  </div>
);

/**
 * The description decides over both rows: without it the input channel is not shown either, even
 * if it is known. A description without a channel gives n/a for the input.
 */
export const DeviceDescriptionInfo = ({ signalInfo }: RowProps) =>
  signalInfo.deviceDescription && (
    <>
      <ContentRow label={localise('recorded-signal-content.device', 'Device')}>
        <OneLine title={signalInfo.deviceDescription} data-testid="signal-info-deviceDescription">
          {signalInfo.deviceDescription}
        </OneLine>
      </ContentRow>
      <ContentRow label={localise('recorded-signal-content.deviceInput', 'Device input')}>
        {signalInfo.deviceSourceChannel ?? kNotAvailable}
      </ContentRow>
    </>
  );

/**
 * The empty default covers calculated signals, whose info has no extraSettings. The setting's text
 * is also its React key, so the list should hold no text twice.
 */
export function ExtraSettingsInfo({ signalInfo: { extraSettings = [] } }: RowProps) {
  // Has to stay above the early return, because React needs the same hooks in the same order on
  // each render.
  const theme = useTheme();
  if (extraSettings.length === 0) return null;
  return (
    <>
      <SeparatorRow />
      <ContentRow label={localise('recorded-signal-content.settings', 'Settings')}>
        <Tags data-testid="signal-info-samplingSettingsRow">
          {extraSettings.map(setting => (
            <TagComponent key={setting} name={setting} tagSize="small" readonly textColor={theme.textColor(2)} />
          ))}
        </Tags>
      </ContentRow>
    </>
  );
}

/**
 * Pushes the block count to the left edge and the buttons to the right.
 */
const BlockRow = styled.div`
  display: flex;
  align-items: center;
  justify-content: space-between;
`;

/**
 * Cuts a long device description with an ellipsis; the title given where it is used keeps the full
 * text within reach.
 */
const OneLine = styled.div`
  overflow: hidden;
  text-overflow: ellipsis;
  white-space: nowrap;
`;

/**
 * Lets the tags run on to further lines when they do not fit beside each other.
 */
const Tags = styled.div`
  display: flex;
  flex-wrap: wrap;
  gap: 4px;
`;
