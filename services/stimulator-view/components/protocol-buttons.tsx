import { kOncePerGesture } from 'libs/components/presses';
import { StandardButton } from 'libs/components/standard-buttons';
import { WarningPopupButton } from 'libs/components/warning-popup-button';
import { kCommonTxtCancel, kCommonTxtDelete } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { observer } from 'mobx-react-lite';
import { useContext } from 'react';
import type { StimulatorProtocol } from '../stimulator-protocol';
import { clickHelp } from './click-help';
import { type TabArea, TabAreaContext } from './contexts';

const kDeleteKey = 'stimulator-delete-protocol-button';
const kDuplicateKey = 'stimulator-duplicate-protocol-button';
const kDelete = localise(`${kDeleteKey}.DeleteProtocolButton.button-text`, 'Delete protocol');
const kDuplicate = localise(`${kDuplicateKey}.DuplicateProtocolButton.button-text`, 'Duplicate protocol');

export const DeleteProtocolButton = observer(function DeleteProtocolButton({
  protocol,
}: {
  protocol: StimulatorProtocol;
}) {
  const tabArea = useContext(TabAreaContext);
  if (!tabArea) return null;
  const { tabs, model } = tabArea;
  const deleteProtocol = () => {
    tabs.selectTab(0);
    void model.uaDeleteProtocol(protocol);
  };
  const question = localise(
    `${kDeleteKey}.DeleteProtocolButton.confirmation-message`,
    'Are you sure you want to delete this protocol?',
  );
  return (
    <span
      {...clickHelp(
        kDelete,
        localise(`${kDeleteKey}.DeleteProtocolButton.helpContent`, 'Click to delete the stimulator protocol.'),
      )}
    >
      <WarningPopupButton
        icon="vki-trash"
        buttonText={kDelete}
        title={kDelete}
        appearFrom="bottom right"
        showArrow={false}
        disabled={model.devices.recordingIsSampling}
        disabledReason={localise(`${kDeleteKey}.disabledReason`, 'cannot delete a protocol while sampling.')}
        messages={[{ message: { title: question } }]}
        confirmOptions={[{ text: kCommonTxtDelete, onConfirm: deleteProtocol }]}
        dismissText={kCommonTxtCancel}
      />
    </span>
  );
});

export const DuplicateProtocolButton = observer(function DuplicateProtocolButton({
  protocol,
  openConfigurationTab,
}: {
  protocol: StimulatorProtocol;
  /** Shows the copy. */
  openConfigurationTab?: ((copy: StimulatorProtocol, tabArea: TabArea) => void) | undefined;
}) {
  const tabArea = useContext(TabAreaContext);
  if (!tabArea) return null;
  const { tabs, model } = tabArea;
  const duplicate = async () => {
    await model.uaDuplicateProtocol(protocol);
    const copy = model.mostRecentProtocol;
    tabs.selectTab(0);
    if (copy) openConfigurationTab?.(copy, tabArea);
  };
  return (
    <span
      {...clickHelp(
        kDuplicate,
        localise(`${kDuplicateKey}.DuplicateProtocolButton.helpContent`, 'Click to make a copy of this protocol.'),
      )}
    >
      <StandardButton
        {...kOncePerGesture}
        icon="vki-copy"
        text={kDuplicate}
        title={localise(`${kDuplicateKey}.DuplicateProtocolButton.button-title`, 'Duplicate Protocol')}
        disabled={model.devices.recordingIsSampling}
        disabledReason={localise(`${kDuplicateKey}.disabledReason`, 'cannot duplicate a protocol while sampling.')}
        onClick={() => void duplicate()}
      />
    </span>
  );
});
