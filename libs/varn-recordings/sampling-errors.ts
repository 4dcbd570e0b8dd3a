import { TMessageSeverity } from 'engine/protocol/enums';
import { kCommonTxtOK } from 'libs/localisation/common-text-constants';
import type { NotificationAction } from 'libs/varn-errors/error-display';
import {
  getNotificationsStore,
  type Notification,
  type NotificationArea,
  type NotificationsStore,
  notificationMessage,
} from 'libs/varn-state/notifications-store';
import { action, compareShallow, observable, reaction } from 'mobx';
import { kDeviceWarningNotificationId } from './device-messages';

export const kDefaultIgnoreText = kCommonTxtOK;
const kSamplingArea: NotificationArea = 'sampling';

/** The first row that has a piece of the reason gives the fix. In lower case. */
const kFixes: readonly { pieces: readonly string[]; fix: string }[] = [
  {
    pieces: [' zero required before sampling'],
    fix: 'Zero the input using the sampling pane of Channel\n Settings, then retry sampling.',
  },
  {
    pieces: [
      ' hardware setup fail',
      ' hardware problem',
      'not connected to an',
      'not connected',
      "can't configure pulvane front end.",
      "can't configure stimulus front end.",
      'pod setup failed',
      ' failed to load correctly due to a ',
      'unknown front end accessed',
    ],
    fix: 'Check your hardware and connections, then retry sampling.',
  },
  { pieces: ['unsupported hardware'], fix: 'Check and replace unsupported hardware, then retry sampling.' },
];

interface RecordingWithErrors {
  readonly id: string;
  readonly status: 'uninitialized' | 'ready';
}

export interface SamplingFailedReason {
  message: ReturnType<typeof notificationMessage>;
}

/**
 * What the user is told about the sampling of one recording, and the popup that tells it. The messages stand in the window's
 * notifications store, where every part posts its own; this finds those of the recording.
 */
export class SamplingErrors<Recording extends RecordingWithErrors = RecordingWithErrors> {
  /** The popup is open. */
  @observable accessor showSamplingFailedReason = false;
  /** So is that of the settings of a signal. */
  @observable accessor samplingSettingsPopupOpen = false;
  private disposeReaction: (() => void) | undefined;

  constructor(
    readonly recording: Recording,
    private readonly ownStore?: NotificationsStore,
  ) {
    this.registerNotifications();
  }

  /** Another one for each project. */
  get store(): NotificationsStore {
    return this.ownStore ?? getNotificationsStore();
  }
  get recordingId(): string {
    return this.recording.status === 'ready' ? this.recording.id : '';
  }

  registerNotifications(): void {
    this.disposeReaction?.();
    this.disposeReaction = reaction(
      () => this.warningNotifications,
      notifications => {
        if (notifications.length > 0) this.setSamplingWarning();
      },
      // A message elsewhere must not open a popup that the user has closed.
      { fireImmediately: true, equals: compareShallow },
    );
  }
  dispose(): void {
    this.disposeReaction?.();
    this.disposeReaction = undefined;
  }

  // Messages

  get warningNotifications(): readonly Notification[] {
    return this.store.anyNotificationsIn(kSamplingArea, this.recordingId);
  }
  protected get errorNotifications(): readonly Notification[] {
    return this.warningNotifications.filter(({ options }) => options.severity === TMessageSeverity.kMessageError);
  }
  /** While there are errors, nobody needs warnings. */
  get anySamplingNotifications(): readonly Notification[] {
    const { errorNotifications } = this;
    return errorNotifications.length > 0 ? errorNotifications : this.warningNotifications;
  }
  /** Without the advice that follows it. */
  get latestMessage(): string | undefined {
    const latest = this.anySamplingNotifications.at(-1);
    return latest && notificationMessage(latest.options).details?.split('\n')[0];
  }
  get samplingFailedReasons(): SamplingFailedReason[] {
    return this.anySamplingNotifications.map(({ options }) => ({ message: notificationMessage(options) }));
  }

  samplingFailed(reason: string): void {
    this.store.showNotification(kDeviceWarningNotificationId, {
      location: kSamplingArea,
      details: reason,
      title: 'Sampling failed',
      severity: TMessageSeverity.kMessageError,
      metadata: this.recordingId,
    });
  }

  clearSamplingErrors(): void {
    this.store.dismissNotificationsIn(kSamplingArea, this.recordingId);
  }

  // The popup

  @action setSamplingWarning(): void {
    this.showSamplingFailedReason = true;
  }
  @action setShowSamplingFailedReason(show: boolean): void {
    this.showSamplingFailedReason = show;
  }
  /** Who opens the settings is about to mend what the messages are about. */
  @action setSamplingSettingsPopupOpen(isOpen: boolean): void {
    this.samplingSettingsPopupOpen = isOpen;
    if (!isOpen) return;
    this.clearSamplingErrors();
    this.showSamplingFailedReason = false;
  }

  suggestedFix(reason: string | undefined): string {
    const text = reason?.toLowerCase() ?? '';
    return kFixes.find(({ pieces }) => pieces.some(piece => text.includes(piece)))?.fix ?? '';
  }
  get suggestedFixMsg(): (SamplingFailedReason & { suggestedFix: string })[] {
    return this.samplingFailedReasons.map(({ message }) => ({
      message,
      suggestedFix: this.suggestedFix(message.details),
    }));
  }

  /** One button for each text, which does what all the messages offer under it. */
  get confirmOptions(): { text: string; onConfirm: () => void }[] {
    const fixes = this.actionsOf('fixup');
    const texts = new Set(fixes.map(({ text }) => text || kDefaultIgnoreText));
    return [...texts].map(text => ({
      text,
      onConfirm: () => {
        const shown = this.anySamplingNotifications;
        for (const fix of fixes) if ((fix.text || kDefaultIgnoreText) === text) fix.performAction?.();
        for (const { options } of shown) {
          if (options.location) this.store.dismissNotificationsIn(options.location, this.recordingId);
        }
      },
    }));
  }

  /** Without it, the other buttons are the only way out. */
  get dismissActionText(): string | undefined {
    const [ignore] = this.actionsOf('ignore');
    if (ignore) return ignore.text || kDefaultIgnoreText;
    return this.actionsOf('fixup').length > 0 ? undefined : kDefaultIgnoreText;
  }

  /** What closing the popup without a button does. */
  get blurDismissOption(): { dismissFunction: (() => void) | undefined } {
    const blurred = this.anySamplingNotifications.filter(({ options }) =>
      options.actions?.some(({ type }) => type === 'blur'),
    );
    if (blurred.length === 0) return { dismissFunction: undefined };
    const dismissFunction = () => {
      for (const { options } of blurred) {
        for (const { type, performAction } of options.actions ?? []) if (type === 'blur') performAction?.();
      }
      for (const notification of blurred) {
        const position = this.store.notifications.indexOf(notification);
        if (position >= 0) this.store.dismissNotification(position);
      }
    };
    return { dismissFunction };
  }

  private actionsOf(type: NotificationAction['type']): NotificationAction[] {
    return this.anySamplingNotifications
      .flatMap(({ options }) => options.actions ?? [])
      .filter(one => one.type === type);
  }
}
