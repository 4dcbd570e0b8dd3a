import { NotificationPopup, useNotificationButton } from 'app/support/notification-popup';
import { notificationPluginsOf, type ShownNotifications, shownNotifications } from 'app/support/shown-notifications';
import { ControlColumnBetweenItemSpacer } from 'libs/components/control-column';
import { BorderlessButton } from 'libs/components/standard-buttons';
import type { NotificationDefinition } from 'libs/service-api/service-api-interfaces';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getNotificationsStore, type NotificationsStore } from 'libs/varn-state/notifications-store';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';

const kArea = 'toolbar';
const kPopupId = 'toolbar-notification-popup';

export const ServicesToolbarNotifications = observer(function ServicesToolbarNotifications({
  project,
}: {
  project: Pick<FullProject, 'servicesAccess'>;
}) {
  return <ToolbarNotifications notificationPlugins={notificationPluginsOf(project.servicesAccess.services)} />;
});

interface ToolbarNotificationsProps {
  notificationPlugins: readonly NotificationDefinition[];
  store?: NotificationsStore;
}

/** Also those that belong nowhere, as errors do. */
export const ToolbarNotifications = observer(function ToolbarNotifications({
  notificationPlugins,
  store = getNotificationsStore(),
}: ToolbarNotificationsProps) {
  const isHere = (location: string | undefined) => location === undefined || location === kArea;
  return shownNotifications(store, notificationPlugins, isHere).map((shown, index) => (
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
  const { isShowing, button, popup } = useNotificationButton(store, kArea, popupId);
  return (
    <>
      <Anchor>
        <BorderlessButton
          size="toolbarLarge"
          icon="vki-user-session-warning"
          intent="destructive"
          title={title}
          aria-label={title}
          aria-pressed={isShowing}
          {...button}
        />
        <NotificationPopup
          {...popup}
          component={component}
          minWidth={350}
          notificationInfos={notificationInfos}
          headingId="toolbar-notification-popup-heading"
          hasSmallArrow
          expectedWidth={350}
          expectedHeight={400}
          appearFrom="left bottom"
        />
      </Anchor>
      <ControlColumnBetweenItemSpacer />
    </>
  );
});

const Anchor = styled.div`
  display: flex;
`;
