/** The ways out when outputs are wanted that cannot be had as things stand. */
import { StandardButton } from 'libs/components/standard-buttons';
import { StyledText } from 'libs/components/text/styled-text';
import { Text } from 'libs/components/text/text';
import { kCommonTxtCancel, kCommonTxtOK } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import type { OutputProxyInfo } from 'libs/zorbel-sys/zorbel-types';
import { useState } from 'react';
import { EnableProtocolIssue, DeviceOutputConflictResolutionStrategy as Strategy } from '../stimulator-enums';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { getDescription, getOutputDescription, kKey } from './device-configuration-texts';

interface OutputOptionsProps {
  newOutput: OutputProxyInfo;
  conflictingProtocol: StimulatorProtocol;
  protocol: StimulatorProtocol;
  markAsResolved(): void;
}

/** For an output that another enabled protocol uses. */
export function OutputSelectionResolutionOptions({
  newOutput,
  conflictingProtocol,
  protocol,
  markAsResolved,
}: OutputOptionsProps) {
  const tie = async (strategy: Strategy) => {
    await protocol.uaTieOutput(newOutput, strategy);
    markAsResolved();
  };
  return (
    <Options>
      <Text intent="warning" alignment="center" lineHeightInEm={1.4}>
        {localise(
          `${kKey}.OutputSelectionResolutionOptions.error-message`,
          'Output ${0} is being used by another enabled protocol (${1}).',
          getOutputDescription(newOutput),
          conflictingProtocol.name,
        )}
      </Text>
      <Buttons>
        <StandardButton
          text={localise(`${kKey}.OutputResolutionOptions.disable-protocols-button`, 'Disable other protocol')}
          onClick={() => void tie(Strategy.Disable)}
        />
        <StandardButton
          intent="destructive"
          text={localise(`${kKey}.ErrorResolutionOptions.disable-outputs-button`, 'Remove output from other protocol')}
          onClick={() => void tie(Strategy.Remove)}
        />
      </Buttons>
      <StandardButton text={kCommonTxtCancel} onClick={markAsResolved} />
    </Options>
  );
}

interface EnableOptionsProps {
  protocolToEnable: StimulatorProtocol;
  issue: EnableProtocolIssue;
  markAsResolved(): void;
}

/** For a protocol that could not be enabled. */
export function EnableProtocolResolutionOptions({ protocolToEnable, issue: now, markAsResolved }: EnableOptionsProps) {
  // While the way out is taken the issue is gone already, and the box is still there.
  const [issueInWork, setIssueInWork] = useState<EnableProtocolIssue>();
  const issue = issueInWork ?? now;
  const isInUse = issue === EnableProtocolIssue.InUse;
  const enable = async (strategy: Strategy) => {
    setIssueInWork(issue);
    await protocolToEnable.uaEnable(strategy);
    markAsResolved();
  };
  return (
    <Options>
      <StyledText styleName="Subtitle">
        {localise(`${kKey}.ErrorResolutionOptions.title`, 'Issues requiring resolution')}
      </StyledText>
      <Text alignment="center" lineHeightInEm={1.4}>
        {getDescription(issue, protocolToEnable)}
      </Text>
      {isInUse && (
        <Buttons>
          <StandardButton
            text={localise(`${kKey}.ErrorResolutionOptions.disable-protocols-button`, 'Disable other protocols')}
            onClick={() => void enable(Strategy.Disable)}
          />
          <StandardButton
            intent="destructive"
            text={localise(
              `${kKey}.ErrorResolutionOptions.disable-outputs-button`,
              'Remove outputs from other protocols',
            )}
            onClick={() => void enable(Strategy.Remove)}
          />
        </Buttons>
      )}
      <StandardButton text={isInUse ? kCommonTxtCancel : kCommonTxtOK} onClick={markAsResolved} />
    </Options>
  );
}

const Options = styled.div`
  display: flex;
  flex-direction: column;
  align-items: center;
  gap: 8px;
`;

export const Buttons = styled.div`
  display: flex;
  flex-wrap: wrap;
  justify-content: center;
  gap: 8px;
`;
