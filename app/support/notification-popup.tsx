/** All lasting messages of one kind, in the popup of the button that stands for them. */
import { withPopup } from 'libs/components/hoc/with-popup';
import type { NotificationDefinition } from 'libs/service-api/service-api-interfaces';
import type { NotificationArea, NotificationsStore } from 'libs/varn-state/notifications-store';
import styled from 'libs/varn-styled-components';
import { useState } from 'react';
import { closeNotifications, type ShownNotifications } from './shown-notifications';

/** What the button of an area does, and how its popup behaves. Both are drawn by whoever shows them. */
export function useNotificationButton(store: NotificationsStore, area: NotificationArea, popupId: string) {
  const isShowing = store.showingNotifications(area);
  const [isAskedFor, setIsAskedFor] = useState(false);
  // However it was closed: the next time it may open by itself.
  if (isAskedFor && !isShowing) setIsAskedFor(false);
  const onClick = () => {
    store.toggleShowingNotifications(area);
    setIsAskedFor(!isShowing);
  };
  return {
    isShowing,
    button: { 'aria-controls': isShowing ? popupId : undefined, onClick },
    popup: {
      show: isShowing,
      // Messages that come by themselves must not cost the press that stops a recording.
      passthroughMouseEvents: !isAskedFor,
      popupId,
      zIndex: 1,
      close: { button: true, onClose: () => closeNotifications(store, area) },
    },
  };
}

interface ContentProps
  extends Pick<ShownNotifications, 'notificationInfos'>,
    Pick<NotificationDefinition, 'component'> {
  /** In pixels. */
  minWidth: number;
}

export const NotificationPopup = withPopup()(({ component: Content, notificationInfos, minWidth }: ContentProps) => (
  <Filled style={{ minWidth }}>
    <Content notificationInfos={notificationInfos} />
  </Filled>
));

const Filled = styled.div`
  display: flex;
  flex-direction: column;
`;
