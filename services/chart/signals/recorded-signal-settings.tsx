import { Text } from 'libs/components/text/text';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { conflictWarning, RateHeader } from './rate-header';
import { checkConflictedRateDetected, showConflictRateWarning } from './rates';
import { getAllDevicesSettings, getNumberOfSignals, getSignals } from './recorded-signals';
import { SignalSettingsRow } from './signal-settings-row';

const kMaxListHeight = 485;

/** What the devices of a recording record, with the settings that are changed most. */
export const RecordedSignalSettings = observer(function RecordedSignalSettings({
  deviceManager,
}: {
  deviceManager: DeviceManager | undefined;
}) {
  const numberOfSignals = getNumberOfSignals(deviceManager);
  if (!deviceManager || numberOfSignals === 0) return null;

  const signals = getSignals(deviceManager, numberOfSignals).flatMap(signal => signal ?? []);
  const streams = getAllDevicesSettings(signals).filter(({ rateNumberOptions }) => rateNumberOptions.length > 0);
  const conflictedRatesDetected = checkConflictedRateDetected(streams);
  // Where each has its own, none is preferred.
  const allSignalRate = deviceManager.multiRate ? undefined : deviceManager.allSignalSamplingRate.unwrapOrUndefined();
  const conflictRateWarning = showConflictRateWarning(streams, allSignalRate, conflictedRatesDetected);
  const showIndividualRate = conflictRateWarning || deviceManager.multiRate;
  return (
    <Layout $showIndividualRate={showIndividualRate}>
      {conflictWarning(conflictRateWarning)}
      <RateHeader
        deviceManager={deviceManager}
        conflictRateWarning={conflictRateWarning}
        signalRates={streams.map(({ rateNumberOptions }) => rateNumberOptions)}
        conflictedRatesDetected={conflictedRatesDetected}
      />
      <Grid $showIndividualRate={showIndividualRate}>
        <Headings showIndividualRate={showIndividualRate} />
        {signals.map(signal => (
          <SignalSettingsRow
            key={signal.id.localId}
            deviceManager={deviceManager}
            signal={signal}
            showIndividualRate={showIndividualRate}
            allSignals={signals}
          />
        ))}
      </Grid>
    </Layout>
  );
});

const Headings = ({ showIndividualRate }: { showIndividualRate: boolean }) =>
  ['', '', 'Signal', 'Range', ...(showIndividualRate ? ['Rate'] : []), ''].map((heading, column) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: columns never move
    <Text key={column} relativeSize={-2} intent="dim">
      {heading}
    </Text>
  ));

interface HasRates {
  $showIndividualRate: boolean;
}

const Layout = styled.div<HasRates>`
  display: flex;
  flex-direction: column;
  gap: 12px;
  width: ${({ $showIndividualRate }) => ($showIndividualRate ? 490 : 380)}px;
`;

const Grid = styled.div<HasRates>`
  display: grid;
  grid-template-columns: 24px 34px minmax(0, 1fr) 96px ${({ $showIndividualRate }) => $showIndividualRate && '110px'} 26px;
  gap: 6px 8px;
  align-items: center;
  max-height: ${kMaxListHeight}px;
  /* Room for the rings of focus. */
  margin: -3px;
  padding: 3px;
  overflow-y: auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;
