/** What users are told of an import of calculations. */
import { NotificationContent } from 'libs/components/message-texts';
import type { LightNotificationDefinition } from 'libs/service-api/service-api-interfaces';
import { makeDefaultNotificationContinueButton } from 'libs/varn-state/components/notification-buttons';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';

/**
 * The two failures are named as in the result of reading a file, so that result's type can be
 * passed on unchanged.
 */
type Outcome = 'succeeded' | 'failed-generic' | 'failed-name-clashes';

/**
 * Showing and defining both take the id from here, which keeps them matched: 'succeeded' gives
 * 'saved-custom-calcs/import-succeeded'.
 */
const idOf = (outcome: Outcome): string => `saved-custom-calcs/import-${outcome}`;

/**
 * Passes only the id. Title and content are those of the definition with that id in the list
 * below.
 */
export const showImportNotification = (outcome: Outcome): void =>
  getLightNotificationStore().showNotification(idOf(outcome), undefined, false);

/**
 * Builds the definition for one outcome. A failure shows a fixed heading in its content, whichever
 * title was given, and the given title stands only in the definition. The button receives the id
 * so that it belongs to this notification.
 */
function define(outcome: Outcome, title: string, message: string): LightNotificationDefinition {
  const isGood = outcome === 'succeeded';
  const id = idOf(outcome);
  const component = () => (
    <NotificationContent
      intent={isGood ? 'info' : 'warning'}
      iconId={isGood ? 'vki-info-inverse' : 'vki-warning'}
      titleText={isGood ? title : 'Calculation not imported'}
      messageText={message}
      actionButtons={[makeDefaultNotificationContinueButton(id)]}
    />
  );
  return { id, title, component };
}

/**
 * Needs one entry for each outcome. The type of the list does not enforce that, so a new outcome
 * must be added here by hand.
 */
export const kImportNotifications: readonly LightNotificationDefinition[] = [
  define(
    'succeeded',
    'Calculation imported',
    'The calculation was imported and is now available in this project in the Saved calculations section of the calculation menu.',
  ),
  define('failed-generic', 'Calculation failed to import', 'The calculation failed to import.'),
  define(
    'failed-name-clashes',
    'Calculation failed to import',
    'There is an existing calculation in this project with the same name as the one you are importing Varnel Tarvix cannot import the duplicate calculation.',
  ),
];
