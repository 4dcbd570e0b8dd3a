/*
 * Shows the notifications of services as warning buttons in the status bar, each with a popup for
 * the details. The outer component collects the notification plug-ins from the services, the
 * middle one keeps those to be shown in this area, and the inner one joins a button to its popup.
 * The notifications store is handed down through them, so that the list and the popups work on the
 * same state.
 */
import { NotificationPopup, useNotificationButton } from 'app/support/notification-popup';
import { notificationPluginsOf, type ShownNotifications, shownNotifications } from 'app/support/shown-notifications';
import { AppThemeProvider } from 'app/theme/app-theme-provider';
import { StatusBarButton, StatusBarButtonTextOnRight, StatusBarIcon } from 'libs/components/status-bar-button';
import type { NotificationDefinition, Service } from 'libs/service-api/service-api-interfaces';
import { getNotificationsStore, type NotificationsStore } from 'libs/varn-state/notifications-store';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';

const kArea = 'status bar';
const kPopupId = 'notification-popup';

export const ServicesStatusBarNotifications = observer(function ServicesStatusBarNotifications({
  model,
}: {
  /**
   * Only the list of services is needed, and without a model no button appears.
   */
  model?: { readonly services: readonly Service[] };
}) {
  return <StatusBarNotifications notificationPlugins={notificationPluginsOf(model?.services ?? [])} />;
});

interface StatusBarNotificationsProps {
  notificationPlugins: readonly NotificationDefinition[];
  /**
   * When it is left out, the store from getNotificationsStore is used.
   */
  store?: NotificationsStore;
}

export const StatusBarNotifications = observer(function StatusBarNotifications({
  notificationPlugins,
  store = getNotificationsStore(),
}: StatusBarNotificationsProps) {
  // The popup ids depend on the position: the first is 'notification-popup', the second
  // 'notification-popup-2'. They have to differ, since several popups can be in the page's reach
  // at once. The React key is the plug-in's id instead, so a button keeps its state when one
  // before it goes away.
  return shownNotifications(store, notificationPlugins, location => location === kArea).map((shown, index) => (
    <NotificationButton
      key={shown.plugin.id}
      {...shown}
      store={store}
      popupId={index === 0 ? kPopupId : `${kPopupId}-${index + 1}`}
    />
  ));
});

const NotificationButton = observer(function NotificationButton({
  plugin: { title, component },
  notificationInfos,
  store,
  popupId,
}: ShownNotifications & { store: NotificationsStore; popupId: string }) {
  const { warning } = useTheme();
  // The properties of the button and of the popup come from one call, with the same popup id, so
  // the two belong together; isShowing keeps the button pressed in while its popup is open.
  const { isShowing, button, popup } = useNotificationButton(store, kArea, popupId);
  return (
    <Anchor>
      <StatusBarButton toggledOn={isShowing} {...button}>
        <StatusBarIcon iconId="vki-warning" style={{ color: warning }} />
        <StatusBarButtonTextOnRight style={{ color: warning }}>{title}</StatusBarButtonTextOnRight>
      </StatusBarButton>
      {/* The bar is dark in both themes, its popups are not. */}
      <AppThemeProvider>
        <NotificationPopup
          {...popup}
          component={component}
          minWidth={280}
          notificationInfos={notificationInfos}
          headingId="notification-popup-heading"
          hasArrow
          expectedWidth={250}
          expectedHeight={200}
          appearFrom="bottom left"
        />
      </AppThemeProvider>
    </Anchor>
  );
});

/**
 * Holds a button and its popup as one item of the bar; stretching gives the button the full
 * height.
 */
const Anchor = styled.div`
  display: flex;
  align-items: stretch;
`;
