/** What the parts of the stimulator view share without handing it on. */
import type { HierarchicalPanelAreaModel } from 'libs/varn-properties/models/panel-area-model';
import { createContext, type ReactNode, useMemo, useState } from 'react';
import type { StimulatorModel } from '../stimulator-model';
import type { StimulatorProtocol } from '../stimulator-protocol';

export interface TabArea {
  /** The first one lists the protocols. */
  readonly tabs: HierarchicalPanelAreaModel;
  readonly model: StimulatorModel;
  /** Where the protocol is edited. */
  openConfigurationTab(protocol: StimulatorProtocol): void;
}

/** Absent outside the stimulator view. */
export const TabAreaContext = createContext<TabArea | undefined>(undefined);

interface ProtocolContextValue {
  readonly showDeviceSelectionPopup: boolean;
  setShowDeviceSelectionPopup(isShown: boolean): void;
  /** It could not be enabled; the popup tells why. */
  readonly protocolToEnable: StimulatorProtocol | undefined;
  setProtocolToEnable(protocol: StimulatorProtocol | undefined): void;
}

export const ProtocolContext = createContext<ProtocolContextValue>({
  showDeviceSelectionPopup: false,
  setShowDeviceSelectionPopup() {},
  protocolToEnable: undefined,
  setProtocolToEnable() {},
});

/** Around the controls of one protocol, which share its popup. */
export function ProtocolContextWrapper({ children }: { children?: ReactNode }) {
  const [showDeviceSelectionPopup, setShowDeviceSelectionPopup] = useState(false);
  const [protocolToEnable, setProtocolToEnable] = useState<StimulatorProtocol>();
  const value = useMemo(
    () => ({ showDeviceSelectionPopup, setShowDeviceSelectionPopup, protocolToEnable, setProtocolToEnable }),
    [showDeviceSelectionPopup, protocolToEnable],
  );
  return <ProtocolContext value={value}>{children}</ProtocolContext>;
}
