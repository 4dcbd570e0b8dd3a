/**
 * Elements that do something to an input, or show what it measures. They ask the hardware as they are made, since a panel is
 * described anew after every change.
 */
import type { StreamRecord } from 'engine/devices/settings-tree';
import type {
  DeviceUIActionElement,
  DeviceUIAdjustableValueElement,
  DeviceUIMultiStepActionElement,
  DeviceUIReadOnlyElement,
  DeviceUIStep,
  MultiStepStatus,
  StatusCallback,
} from 'libs/varn-devices-ui/device-ui-elements';
import { findOptionByValue } from 'libs/varn-devices-ui/settings-hierarchy';
import { getDeviceInputStatus } from 'libs/zorbel/device-actions';
import { performInputAction } from './input-action';
import {
  type GetStatus,
  getSetting,
  type HardwareAccess,
  type PerformAction,
  type StreamDescription,
} from './stream-description';

/** The high-pass filter's choice that lets direct current through. */
const kDCIndex = 0;
/**
 * In per cent, so the range of -100 to 100 has 2000 steps.
 */
const kPulvaneOffsetIncrement = 0.1;
/**
 * A value may come back with this suffix on it: the test hands '12 %' to `onChange` and then reads
 * '12' from the hardware.
 */
const kSuffix = ' %';

/** Tells whoever listens how the work goes. The other elements wait for its end, and then show what has changed. */
export async function reportAction(
  work: () => Promise<unknown>,
  failureMessage: string,
  onStatus?: StatusCallback,
): Promise<void> {
  // Sent before the work begins, so that the other elements are disabled while it runs.
  onStatus?.({ type: 'started', options: 'disable all' });
  try {
    await work();
  } catch (error) {
    // The error ends here. The returned promise resolves even when the work fails, so a caller
    // learns of the failure only through `onStatus`, and without a callback only the console tells
    // of it.
    console.warn(failureMessage, error);
    onStatus?.({ type: 'failed', message: failureMessage });
    // Without this return a failure would be followed by 'finished', and listeners would take it
    // for a success.
    return;
  }
  onStatus?.({ type: 'finished', options: 'refresh all' });
}

// Offsets

interface OffsetKind {
  label: string;
  /**
   * In per cent of the range, like the value itself.
   */
  range: { min: number; max: number; increment: number };
  /** Of the action that sets it and of the status that tells it. */
  type: 'SetOffset' | 'SetLowLimit';
  show?: (stream: object) => boolean;
}

/** An offset that the hardware keeps, in per cent of the range. */
export class DCOffsetElement implements DeviceUIAdjustableValueElement {
  readonly type = 'adjustable-value';
  readonly label: string;
  readonly defaultValue = 0;
  readonly range: OffsetKind['range'];
  readonly suffix = kSuffix;
  readonly show: OffsetKind['show'];
  /**
   * Stays '0' until the hardware first answers. It is text, as the status is.
   */
  latestValueFromHardware = '0';
  private readonly statusType: OffsetKind['type'];

  /**
   * The status type has to be set before the refresh at the end, which asks the hardware for it.
   * The element therefore holds a current value as soon as it is made.
   */
  constructor(
    kind: OffsetKind,
    private readonly stream: StreamDescription,
    private readonly access: HardwareAccess,
  ) {
    this.label = kind.label;
    this.range = kind.range;
    this.show = kind.show;
    this.statusType = kind.type;
    this.refreshLatestValueFromHardware();
  }

  /**
   * An arrow function in a field, so that it keeps its `this` when it is handed over alone as a
   * callback, as the zeroing buttons do. It must stay above `onWillEnterDeviceUI`, which copies it
   * while the fields are being set.
   */
  readonly refreshLatestValueFromHardware = (): void => {
    // When there is no answer, the last known value stays.
    this.latestValueFromHardware = this.access.getStatus(this.stream, this.statusType) ?? this.latestValueFromHardware;
  };
  readonly onWillEnterDeviceUI = this.refreshLatestValueFromHardware;

  /** The hardware may take another value. */
  readonly onChange = async (value: string): Promise<void> => {
    // The new value is not stored here but read back through the callback. Nothing catches a
    // failure, so it reaches whoever called `onChange`.
    await this.access.performAction(
      this.stream,
      this.statusType,
      value,
      undefined,
      this.refreshLatestValueFromHardware,
    );
  };
}

/**
 * Takes only a way to ask. Changes go through `performInputAction`, so each is noted in the undo
 * history of the panel.
 */
export const describeOffsetAdjustment = (stream: StreamDescription, getStatus: GetStatus): DCOffsetElement =>
  new DCOffsetElement(
    {
      label: 'Manual offset',
      range: { min: -100, max: 100, increment: kPulvaneOffsetIncrement },
      type: 'SetOffset',
      // A stream without the filter gives undefined, which is not 0, so the offset is hidden there
      // too.
      show: settings => getSetting(settings as StreamRecord, 'HPFilter')?.value === kDCIndex,
    },
    stream,
    { performAction: performInputAction, getStatus },
  );

/**
 * From -250 to 300 in steps of 5 makes 110 steps. It has no `show`, so no filter hides it.
 */
export const describeLowerLimit = (stream: StreamDescription, access: HardwareAccess): DCOffsetElement =>
  new DCOffsetElement(
    { label: 'Lower limit', range: { min: -250, max: 300, increment: 5 }, type: 'SetLowLimit' },
    stream,
    access,
  );

export const describeTessalyOffset = (stream: StreamDescription, access: HardwareAccess): DCOffsetElement =>
  new DCOffsetElement(
    { label: 'Manual offset', range: { min: -250, max: 300, increment: 0.3 }, type: 'SetOffset' },
    stream,
    access,
  );

// Buttons

const getHighPassMetadata = (stream: StreamRecord): string | undefined => {
  const { options, value } = getSetting(stream, 'HPFilter') ?? {};
  const option = findOptionByValue(options, value);
  // Two cases are kept apart: undefined when no option fits the value, and empty text when the
  // option has no metadata. `showZero` depends on the difference.
  return option && (option.metadata ?? '');
};

/** Without direct current there is a baseline to restore, unless the filter is too high for one. */
export const showDCRestore = (settings: object): boolean =>
  !['DisableDCControls', 'EnableZero'].includes(getHighPassMetadata(settings as StreamRecord) ?? '');

/**
 * With the metadata 'EnableZero' there is Zero and no DC Restore, with 'DisableDCControls'
 * neither, and with an option that has no metadata only DC Restore. When no option fits the value,
 * Zero is offered, but a stream without the filter never has it.
 */
export const showZero = (settings: object): boolean => {
  const stream = settings as StreamRecord;
  return getSetting(stream, 'HPFilter') !== undefined && (getHighPassMetadata(stream) ?? 'EnableZero') === 'EnableZero';
};

interface OneButtonAction extends Pick<DeviceUIActionElement, 'buttonText' | 'actionInProgressText' | 'show'> {
  actionType: string;
  failureMessage: string;
  /**
   * May be passed as undefined, which `describeDCRestoreAction` does when its caller gives none.
   * `describeButton` then takes `performInputAction`.
   */
  performAction?: PerformAction | undefined;
  /** While the hardware can still be asked. */
  afterAction?: () => void;
}

function describeButton(stream: StreamDescription, action: OneButtonAction): DeviceUIActionElement {
  // Takes out what only the work needs. The rest, which is the texts and `show`, goes into the
  // element as it is.
  const { actionType, failureMessage, performAction = performInputAction, afterAction, ...element } = action;
  const perform = () => performAction(stream, actionType, '1', undefined, afterAction);
  return { type: 'action', ...element, action: onStatus => reportAction(perform, failureMessage, onStatus) };
}

export const describeDCRestoreAction = (
  stream: StreamDescription,
  performAction?: PerformAction,
): DeviceUIActionElement =>
  describeButton(stream, {
    buttonText: 'DC Restore',
    show: showDCRestore,
    actionType: 'PulvaneDCRestore',
    failureMessage: 'Pulvane DC restore failed',
    performAction,
  });

/** Of the pod, which has it whatever its filter. */
export const describePodDCRestoreAction = (stream: StreamDescription): DeviceUIActionElement => ({
  ...describeDCRestoreAction(stream),
  show: undefined,
});

/**
 * The offset must be the one shown in the panel, since zeroing changes what the hardware keeps and
 * only this object is read again.
 */
export const describeZeroingAction = (stream: StreamDescription, offset: DCOffsetElement): DeviceUIActionElement =>
  describeButton(stream, {
    buttonText: 'Zero',
    actionInProgressText: 'Zeroing',
    show: showZero,
    actionType: 'BPZero',
    failureMessage: 'Pulvane zero failed',
    afterAction: offset.refreshLatestValueFromHardware,
  });

/**
 * Without `show`, because this zero does not depend on a high-pass filter.
 */
export const describeTessalyZero = (
  stream: StreamDescription,
  offset: DCOffsetElement,
  { performAction }: HardwareAccess,
): DeviceUIActionElement =>
  describeButton(stream, {
    buttonText: 'Automatic Zero',
    actionInProgressText: 'Zeroing',
    actionType: 'BPZero',
    failureMessage: 'Tessaly zero failed',
    performAction,
    afterAction: offset.refreshLatestValueFromHardware,
  });

/**
 * Has nothing to refresh afterwards, since the spirometer's panel shows no offset.
 */
export const describeSpirometerZero = (
  stream: StreamDescription,
  performAction: PerformAction,
): DeviceUIActionElement =>
  describeButton(stream, {
    buttonText: 'Zero',
    actionInProgressText: 'Zeroing',
    actionType: 'BPZero',
    failureMessage: 'Spirometer zero failed',
    performAction,
  });

// Conductivity

export class AbsoluteConductivityReadout implements DeviceUIReadOnlyElement {
  readonly type = 'read-only-value';
  readonly label = 'Abs. Conductivity';
  latestValueFromHardware = '0';

  constructor(
    private readonly stream: StreamDescription,
    private readonly getStatus: GetStatus = getDeviceInputStatus,
  ) {
    this.refreshLatestValueFromHardware();
  }

  readonly refreshLatestValueFromHardware = (): void => {
    // A missing or empty answer counts as 0. `parseFloat` reads the leading number and ignores
    // what follows, so '4.20' becomes '4.2 µS', while '-1' and text without a number become
    // 'Unknown'.
    const microsiemens = Number.parseFloat(this.getStatus(this.stream, 'BPShowStatus') || '0');
    const isUnknown = Number.isNaN(microsiemens) || microsiemens === -1;
    this.latestValueFromHardware = isUnknown ? 'Unknown' : `${microsiemens} µS`;
  };
  readonly onWillEnterDeviceUI = this.refreshLatestValueFromHardware;
  /**
   * Gives the last value read and does not ask the hardware again.
   */
  readonly retrieveValueFromHardware = (): string => this.latestValueFromHardware;
}

// Zeroing in steps

/** What the hardware says when a step is to be done; the number of steps stands for all done. */
type StepOfText = Readonly<Record<string, number>>;

/**
 * Holds no progress of its own. Which step is next comes from the text the hardware gives, so a
 * panel described anew shows the right step.
 */
class ZeroingSteps implements DeviceUIMultiStepActionElement {
  readonly type = 'multi-step-action';
  latestHardwareStatus: MultiStepStatus | undefined;

  constructor(
    readonly steps: readonly DeviceUIStep[],
    private readonly stepOfText: StepOfText,
    private readonly stream: StreamDescription,
    private readonly getStatus: GetStatus,
  ) {
    this.refreshStatus();
  }

  readonly refreshStatus = (): void => {
    const text = this.getStatus(this.stream, 'TextZero') ?? '';
    // A text that is not in the table, or no text, means the first step. A new wording from the
    // hardware would therefore show the zeroing as not yet begun.
    const activeStepIndex = this.stepOfText[text] ?? 0;
    this.latestHardwareStatus = { activeStepIndex, activeStepStatus: { type: 'not started' } };
  };
  readonly onWillEnterDeviceUI = this.refreshStatus;
}

export function describeVorrinZeroAction(
  stream: StreamDescription,
  lowerLimit: DCOffsetElement,
  { performAction, getStatus }: HardwareAccess,
): DeviceUIMultiStepActionElement {
  // Reads the lower limit again after zeroing. The step itself is not refreshed here: it is right
  // again once the panel is described anew after 'finished'.
  const zero = () => performAction(stream, 'BPZero', '0', undefined, lowerLimit.refreshLatestValueFromHardware);
  return new ZeroingSteps(
    [{ label: 'Zero', action: onStatus => reportAction(zero, 'BP zero failed', onStatus) }],
    {
      "You must press 'Zero', before recording data.": 0,
      'The Vorrin has been zeroed and is ready to use.': 1,
    },
    stream,
    getStatus,
  );
}

export function describePelmoraZeroAction(
  stream: StreamDescription,
  readout: AbsoluteConductivityReadout,
  { performAction, getStatus }: HardwareAccess,
): DeviceUIMultiStepActionElement {
  // Uses `element`, which is declared further down. That works because `refresh` runs only after a
  // button is pressed. Calling it while the steps are being made would throw.
  const step = (
    label: string,
    actionType: string,
    failureMessage: string,
    afterAction: () => void = () => {},
  ): DeviceUIStep => ({
    label,
    action: onStatus => {
      // Brings the step up to date first and then whatever else the step changes, which for the
      // subject zero is the readout.
      const refresh = () => {
        element.refreshStatus();
        afterAction();
      };
      return reportAction(
        () => performAction(stream, actionType, undefined, undefined, refresh),
        failureMessage,
        onStatus,
      );
    },
  });
  // The table has no text for step 0, which is what every other text gives. After the open circuit
  // zero the index is 1, and after the subject zero it is 2, the number of steps, so all is done.
  const element = new ZeroingSteps(
    [
      step('Open Circuit', 'GSRHardwareZero', 'Open circuit zero failed'),
      step('Subject', 'GSRSubjectZero', 'Subject zero failed', readout.refreshLatestValueFromHardware),
    ],
    {
      "You must press 'Subject zero', before recording data.": 1,
      'The Pelmora has been zeroed and is ready to use.': 2,
    },
    stream,
    getStatus,
  );
  return element;
}
