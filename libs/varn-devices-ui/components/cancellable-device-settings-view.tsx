/*
 * Frames the settings of a device: a reason why they are held, if there is one, then the content,
 * then the two closing buttons where the model supports them. What the content is follows from its
 * active type, so that a device still starting, a failed one and a usable one take the same place
 * in the panel. The parts that read the model are observers and are drawn again when observable
 * state that they read changes.
 */
import { ConfirmCancel } from 'libs/components/forms/confirm-cancel';
import { InlineWarning } from 'libs/components/inline-warning';
import { Spinner } from 'libs/components/spinner-new';
import type { DeviceSettingsDescriptor } from 'libs/device-manager/device-manager-interfaces';
import { localise } from 'libs/localisation/localise';
import { isApplyCancellable } from 'libs/varn-properties/models/with-apply-cancel';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import type { CancellableDeviceSettingsViewContent } from '../settings-view-content';
import type { ReadonlyView } from '../settings-views';
import { DeviceSettingsView } from './device-settings-view';

/**
 * Reaching it changes only what is shown. Nothing is aborted, and a device that answers after 5
 * seconds still gets its settings view, as the active type alone decides that.
 */
const kInitialisationTimeoutMs = 5000;
const kTimedOutText = localise(
  'cancellable-device-settings-view.timed-out',
  'The device does not answer. Check that it is connected and switched on, then open this panel again.',
);

/** With `apply` and `cancel` the panel ends in two buttons, which call the asynchronous forms. */
export interface DeviceSettingsPanelModel {
  readonly content: CancellableDeviceSettingsViewContent;
  readonly descriptor: DeviceSettingsDescriptor | undefined;
  /** The settings can be edited. */
  readonly ready: boolean;
  /** Why they cannot for the moment, nor anything be done to the hardware. */
  readonly hindrance?: string | undefined;
  apply?(): void;
  cancel?(): void;
  applyAsync?(): Promise<unknown>;
  cancelAsync?(): Promise<unknown>;
}

interface PanelProps {
  model: DeviceSettingsPanelModel;
  testId?: string;
}

export const CancellableDeviceSettingsView = observer(function CancellableDeviceSettingsView(props: PanelProps) {
  const { model, testId } = props;
  // Confirming waits for `ready`, while cancelling is not tied to it here, so the panel can be
  // left before the hardware has told its values.
  return (
    <Column data-testid={testId}>
      {model.hindrance && (
        <Hindrance>
          <InlineWarning showWarning title="" messages={[model.hindrance]} />
        </Hindrance>
      )}
      <Content model={model} />
      {isApplyCancellable(model) && (
        <Buttons>
          <ConfirmCancel
            confirm={() => void model.applyAsync?.()}
            cancel={() => void model.cancelAsync?.()}
            disableConfirm={!model.ready}
          />
        </Buttons>
      )}
    </Column>
  );
});

const Content = observer(function Content({ model }: PanelProps) {
  // Undefined is what means that nothing hinders: `isHeld` compares with it, so even an empty
  // string would hold the controls, though no warning is drawn for it.
  const { content, descriptor, ready, hindrance } = model;
  switch (content.activeType) {
    case 'initializing':
      return <Initialising />;
    case 'error':
      return <InlineWarning showWarning title="" messages={[content.error?.reason ?? '']} />;
    // Every type other than the two above counts as a usable view, so a new one without settings
    // needs its own case. Without a descriptor nothing is drawn.
    default:
      return (
        descriptor && (
          <DeviceSettingsView
            model={content.active as ReadonlyView}
            descriptor={descriptor}
            ready={ready}
            isHeld={hindrance !== undefined}
          />
        )
      );
  }
});

function Initialising() {
  const [hasTimedOut, setHasTimedOut] = useState(false);
  // The empty dependency list starts the timer once per mount. Content that leaves the
  // initialising state unmounts this component, which clears the timer, and a later initialisation
  // begins again with the spinner and the full time.
  useEffect(() => {
    const timer = setTimeout(() => setHasTimedOut(true), kInitialisationTimeoutMs);
    return () => clearTimeout(timer);
  }, []);
  return (
    <Middle>
      {hasTimedOut ? <InlineWarning showWarning title="" messages={[kTimedOutText]} /> : <Spinner sizeInPixels={32} />}
    </Middle>
  );
}

const Column = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
  padding: 8px;
`;

const Hindrance = styled.div`
  flex: none;
  margin-bottom: 8px;
`;

const Middle = styled.div`
  display: flex;
  flex: 1;
  align-items: center;
  justify-content: center;
  min-height: 220px;
`;

const Buttons = styled.div`
  display: flex;
  flex: none;
  justify-content: flex-end;
  margin-top: 12px;
`;
