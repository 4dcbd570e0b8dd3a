/*
 * Draws the rows that describe one signal in one block. ContentForSignal shows the name, gathers a
 * SignalInfo from the signal and block index while rendering, and hands it to the recorded or the
 * calculated variant. Both variants keep subject, modification time and block navigation on
 * screen, but show length and rate only if the block holds samples. Clicks on the block buttons
 * travel up through blockIndexWasChanged; the new index comes back down as a prop and a new
 * SignalInfo is built from it.
 */
import type { Signal } from 'libs/chart-dataset/signal';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import { observer } from 'mobx-react-lite';
import { ContentRow, SeparatorRow } from './content-row';
import { getCalculatedSignalInfo, getRecordedSignalInfo, type SignalInfo } from './signal-info';
import {
  BaseUnitInfo,
  BlockInfoAndNavigation,
  CalculationInfo,
  DeviceDescriptionInfo,
  ExtraSettingsInfo,
  LengthInfo,
  ModifiedTimeInfo,
  RangeInfo,
  RateInfo,
  SubjectInfo,
} from './signal-rows';

interface ContentForSignalProps {
  signal: Signal;
  blockIndex: number;
  /** Asks for a block so many further on. */
  blockIndexWasChanged(increment: number): void;
}

export const ContentForSignal = observer(function ContentForSignal(props: ContentForSignalProps) {
  const { signal, blockIndex } = props;
  return (
    <>
      <ContentRow label={localise('signals-panel.name', 'Name')} valueTestId="signal-info-signal-name">
        {signal.displayName}
      </ContentRow>
      {signal.isCalculated ? (
        <ContentForCalculatedSignal {...props} signalInfo={getCalculatedSignalInfo(blockIndex, signal)} />
      ) : (
        <ContentForRecordedSignal {...props} signalInfo={getRecordedSignalInfo(blockIndex, signal)} />
      )}
    </>
  );
});

interface ContentProps extends ContentForSignalProps {
  signalInfo: SignalInfo;
}

/**
 * Range, unit, device and settings rows exist for this kind alone, as getCalculatedSignalInfo does
 * not fill their fields.
 */
export const ContentForRecordedSignal = observer(function ContentForRecordedSignal(props: ContentProps) {
  const { signalInfo } = props;
  return (
    <>
      <SubjectInfo signalInfo={signalInfo} />
      <WhenAndWhere {...props} />
      {signalInfo.hasDataForBlock ? (
        <>
          <LengthInfo signalInfo={signalInfo} />
          <RateInfo signalInfo={signalInfo} />
          <RangeInfo signalInfo={signalInfo} />
          <BaseUnitInfo signalInfo={signalInfo} />
          <DeviceDescriptionInfo signalInfo={signalInfo} />
          <ExtraSettingsInfo signalInfo={signalInfo} />
        </>
      ) : (
        <NoDataContent />
      )}
    </>
  );
});

export const ContentForCalculatedSignal = observer(function ContentForCalculatedSignal(props: ContentProps) {
  const { signalInfo } = props;
  return (
    <>
      <SubjectInfo signalInfo={signalInfo} />
      <CalculationInfo signalInfo={signalInfo} />
      <WhenAndWhere {...props} />
      {signalInfo.hasDataForBlock ? (
        <>
          <LengthInfo signalInfo={signalInfo} />
          <RateInfo signalInfo={signalInfo} />
        </>
      ) : (
        <NoDataContent />
      )}
    </>
  );
});

/**
 * Stands outside the hasDataForBlock test of both variants, so a user who lands on an empty block
 * can still step to another one.
 */
const WhenAndWhere = ({ signal, signalInfo, blockIndexWasChanged }: ContentProps) => (
  <>
    <ModifiedTimeInfo signalInfo={signalInfo} />
    <BlockInfoAndNavigation
      currentBlockIndex={signalInfo.blockIndex}
      numberOfBlocks={signal.dataset.getNumberOfBlocks()}
      blockIndexChanged={blockIndexWasChanged}
    />
    <SeparatorRow />
  </>
);

/**
 * Takes the place of the measurement rows when the block has no channel for the signal, or a
 * channel with zero samples.
 */
const NoDataContent = () => (
  <StyledText styleName="MessageTitle" overrides={{ relativeSize: 1, spaceBefore: 10, lineHeightInEm: 1.3 }}>
    {localise('signals-panel-content.noInfoForBlock', 'This signal does not contain any data for this block.')}
  </StyledText>
);
