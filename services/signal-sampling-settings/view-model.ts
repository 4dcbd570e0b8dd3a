/*
 * Decides whether a signal's sampling settings open for editing or only for reading, and builds
 * the view model for that case. Both kinds share the panel's getters through a mixin and load
 * their state when first shown. The editable kind works on a copy of the device settings; on
 * applying, it turns the actions done so far into one composite action for the recording. The
 * read-only kind has nothing to apply and explains why. The choice is made once, on opening, while
 * the editable kind goes on watching for things that hold it up.
 */
import type { DeviceRecord } from 'engine/devices/settings-tree';
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalDeviceSettings } from 'libs/chart-dataset/signal-device-settings';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceSettingsDescriptor } from 'libs/device-manager/device-manager-interfaces';
import { localise } from 'libs/localisation/localise';
import type { PanelContainer } from 'libs/varn-devices-ui/settings-views';
import type { Constructor } from 'libs/varn-mixins/constructor';
import type { PropertiesPanelsContainer } from 'libs/varn-properties/models/panels-container';
import { defineViewModel, type ViewModelBase } from 'libs/varn-view-templates/define-view-model';
import { SignalSamplingSettingsCompositeAction } from './composite-action';
import { describeZeroChanges, gatherUniqueDeviceSettingChanges } from './device-setting-changes';
import { determineActionsToPerform } from './one-off-actions';
import { EditedSettings, isConnected, ShownSettings } from './preview-of-settings';

const kIsSamplingText = localise(
  'signal-sampling-settings.held',
  'The recording is sampling. You can go on with these settings when it has stopped.',
);
const describeMissing = ({ deviceName }: SignalDeviceSettings): string =>
  localise(
    'signal-sampling-settings.not-connected',
    '${0} is not connected. You can go on with these settings when it is.',
    deviceName,
  );

/** What the panel reads of either kind of view model. */
const withSettingsPanel =
  () =>
  <Base extends Constructor<ViewModelBase<ShownSettings>>>(BaseClass: Base) =>
    class WithSettingsPanel extends BaseClass {
      get content() {
        return this.state.content;
      }
      get descriptor(): DeviceSettingsDescriptor | undefined {
        return this.state.descriptor;
      }
      /**
       * Content of another type than the editable one counts as not ready, also while it is still
       * to come.
       */
      get ready(): boolean {
        return this.content.activeType === 'editable';
      }
      get desiredWidth(): number {
        return this.content.desiredWidth;
      }
      get desiredHeight(): number {
        return this.content.desiredHeight;
      }

      /**
       * The state is shown only now, not in the constructor. Its disposal is registered before
       * show() is called, so that it is released even when showing fails or the panel closes in
       * the middle of it.
       */
      override onDidFirstShow(container?: PropertiesPanelsContainer): void {
        super.onDidFirstShow(container);
        this.disposeAsyncFunctions.push(() => this.state.disposeAsync());
        this.state.show(container as PanelContainer | undefined);
      }
    };

const Editing = defineViewModel().cancellable({
  makeState: (signal: Signal, streamSettings: SignalDeviceSettings) => new EditedSettings(signal, streamSettings),
  onBeforeApplyAsync: state => state.stopPreview(),
  makeApplyAction(state, { actions, currentPositionIndex }) {
    const { deviceManager, recording, descriptor, signal } = state;
    // Actions behind the current position have been undone and must not be applied. With three
    // actions and index 1 the first two count; with index -1 none do, and no action is made.
    const done = actions.slice(0, currentPositionIndex + 1);
    if (!descriptor || done.length === 0) return undefined;
    const { deviceId } = descriptor;
    // Stored in the state before the changes are counted: a panel in which only a button was
    // pressed returns no composite action below, yet its one-off actions are kept.
    state.actionsToPerform = determineActionsToPerform(done, deviceManager, deviceId);
    // The same device id is looked up in two managers: here in that of the copy, next in that of
    // the recording, which still has the settings from before.
    const newSettings = deviceManager.proxySettings(deviceId, { path: '' }) as DeviceRecord | undefined;
    const oldSettings = recording.deviceManager.proxySettings(deviceId, { path: '' }) as DeviceRecord | undefined;
    // Setting changes are told from the actions, zero changes by comparing the two records. Both
    // lists end up in one description.
    const changes = [...gatherUniqueDeviceSettingChanges(done), ...describeZeroChanges(oldSettings, newSettings)];
    if (changes.length === 0) return undefined;
    return new SignalSamplingSettingsCompositeAction({
      recording,
      inputs: {
        deviceId,
        newSettings: JSON.stringify(newSettings),
        signalName: signal.displayName,
        changesDescription: changes.join(', '),
      },
    });
  },
});

const Showing = defineViewModel().default(
  (signal: Signal, streamSettings: SignalDeviceSettings) => new ShownSettings(signal, streamSettings),
);

class EditableViewModel extends withSettingsPanel()(Editing.Type) {
  /**
   * Narrows what the mixin calls ready: editable content is not enough while something stands in
   * the way.
   */
  override get ready(): boolean {
    return super.ready && !this.hindrance;
  }
  /** What was changed so far waits. */
  get hindrance(): string | undefined {
    const { isHeldByRecording, isConnected, originalStreamSettings } = this.state as EditedSettings;
    // Asks super.ready, since this.ready itself reads the hindrance and the two would call each
    // other without end. Before the content is editable no hindrance is given.
    if (!super.ready) return undefined;
    // Comes before the connection, so a signal that is both held and unplugged is told about the
    // sampling first.
    if (isHeldByRecording) return kIsSamplingText;
    return isConnected ? undefined : describeMissing(originalStreamSettings);
  }
}
class ReadonlyViewModel extends withSettingsPanel()(Showing.Type) {
  /** Of the moment in which it was opened: it stays as it is. */
  readonly hindrance = whyReadOnly(this.state);
}

/**
 * Goes through the reasons in a fixed order and gives the first that fits: sampling, no
 * connection, signal switched off. The last text covers what is left. An unplugged device in a
 * recording that samples thus gets the advice to wait, and the connection only comes up on a later
 * opening. Here isConnected is the state's property, which hides the imported function of that
 * name.
 */
function whyReadOnly({ originalDeviceManager, originalStreamSettings, isConnected }: ShownSettings): string {
  const again = (reason: string) =>
    localise('signal-sampling-settings.open-again', '${0} Then open this panel again to change the settings.', reason);
  if (originalDeviceManager.isSampling) {
    return again(localise('signal-sampling-settings.stop', 'The recording is sampling. Wait until it has stopped.'));
  }
  const { deviceName, samplingEnabled } = originalStreamSettings;
  if (!isConnected) {
    return again(localise('signal-sampling-settings.connect', '${0} is not connected. Connect it.', deviceName));
  }
  if (!samplingEnabled) return again(localise('signal-sampling-settings.off', 'This signal is off. Switch it on.'));
  return again(
    localise(
      'signal-sampling-settings.not-available',
      'Another recording samples with a device of this one, or a device is not ready. Stop that recording, or see to the device.',
    ),
  );
}

/** What is really recorded is never interrupted; monitoring may be. */
function canBeEdited(deviceManager: DeviceManager, settings: SignalDeviceSettings): boolean {
  // An unconnected device rules out editing, whatever the recording is doing.
  if (!isConnected(settings)) return false;
  // The availability is refreshed on each call, also when the recording samples and the result is
  // not used.
  const canSample = deviceManager.refreshSamplingAvailable(true) && settings.samplingEnabled;
  // Three cases: monitoring can be edited, real recording cannot, and at rest it depends on
  // whether sampling is available and the signal is switched on.
  return deviceManager.isSampling ? deviceManager.isMonitoring : canSample;
}

/**
 * Expects settings that are valid; the caller checks that. A read-only model does not turn into an
 * editable one later, which is why its texts ask the user to open the panel again.
 */
export function makeSignalSamplingSettingsViewModel(signal: Signal, streamSettings: SignalDeviceSettings) {
  const deviceManager = streamSettings.deviceManager.unwrap() as DeviceManager;
  const ViewModel = canBeEdited(deviceManager, streamSettings) ? EditableViewModel : ReadonlyViewModel;
  return new ViewModel(signal, streamSettings);
}
