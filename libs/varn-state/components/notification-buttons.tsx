/** The buttons of light notifications. Each closes the notification that it was made for. */
import { NotificationButton } from 'libs/components/notification-button';
import { kCommonTxtCancel, kCommonTxtContinue } from 'libs/localisation/common-text-constants';
import type { ReactElement } from 'react';
import { getLightNotificationStore } from '../light-notification-store';

export const kNotificationContinueButtonTitle = kCommonTxtContinue;

interface ButtonOptions {
  buttonText: string;
  /**
   * Compared with the id on display when the button is clicked. If another notification has taken
   * its place by then, that one stays open.
   */
  notificationIdentifier: string;
  isDefaultButton?: boolean;
  /** Runs before the notification closes. */
  action?: () => void;
}

/**
 * The text doubles as the React key, so buttons shown in one list need different texts.
 */
export const makeNotificationButton = ({
  buttonText,
  notificationIdentifier,
  isDefaultButton,
  action,
}: ButtonOptions): ReactElement => (
  <NotificationButton
    key={buttonText}
    isDefaultButton={isDefaultButton}
    onClick={() => {
      // Runs first, so an action that throws leaves the notification open. One that shows a
      // notification with another id keeps it, since the next line clears by id.
      action?.();
      getLightNotificationStore().clearNotification(notificationIdentifier);
    }}
  >
    {buttonText}
  </NotificationButton>
);

/**
 * Has no action of its own: clicking it just closes the notification.
 */
export const makeDefaultNotificationContinueButton = (notificationIdentifier: string): ReactElement =>
  makeNotificationButton({
    buttonText: kNotificationContinueButtonTitle,
    notificationIdentifier,
    isDefaultButton: true,
  });

/** To go on with the action, or not. */
export const makeDefaultNotificationButtons = (
  continueAction: () => void,
  notificationIdentifier: string,
): ReactElement[] => [
  makeNotificationButton({
    buttonText: kNotificationContinueButtonTitle,
    notificationIdentifier,
    isDefaultButton: true,
    action: continueAction,
  }),
  makeNotificationButton({ buttonText: kCommonTxtCancel, notificationIdentifier }),
];
