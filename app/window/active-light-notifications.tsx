import { PopoverCloseButton } from 'libs/components/close-button';
import { ModalType } from 'libs/components/hoc/modal-size';
import { withModal } from 'libs/components/hoc/with-modal';
import { NotificationContent } from 'libs/components/message-texts';
import { NavigationButtonContainer } from 'libs/components/notification-button';
import { kCommonTxtClose } from 'libs/localisation/common-text-constants';
import type { Service } from 'libs/service-api/service-api-interfaces';
import { makeDefaultNotificationContinueButton } from 'libs/varn-state/components/notification-buttons';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useMemo } from 'react';

const kDefaultWidth = 480;
const kDefaultHeight = 84;
const kSpaceAbove = 25;

interface ActiveLightNotificationsProps {
  allServices: readonly Service[];
  width?: number;
}

/** The one short message at the top of the window. */
export const ActiveLightNotifications = observer(function ActiveLightNotifications({
  allServices,
  width = kDefaultWidth,
}: ActiveLightNotificationsProps) {
  const store = getLightNotificationStore();
  const current = store.getCurrentNotification(allServices);
  const height = store.notificationHeight ?? kDefaultHeight;
  const Frame = useMemo(() => {
    const menuBar = document.getElementById('reactMain')?.offsetTop ?? 0;
    return withModal(menuBar + kSpaceAbove, { type: ModalType.Header, width, height })(Content);
  }, [width, height]);
  if (!current) return null;
  const { id, component: OwnContent } = current;
  return (
    <Frame show headingId="Light notification modal" popupId="Light notification modal" passthroughMouseEvents>
      {OwnContent ? <OwnContent /> : <DefaultNotification id={id} />}
      {store.showCloseButton && (
        <PopoverCloseButton
          size="small"
          aria-label={kCommonTxtClose}
          title={kCommonTxtClose}
          onClick={() => store.clearNotification(id)}
        />
      )}
    </Frame>
  );
});

/** For one that no service shows: the texts that came with it. */
const DefaultNotification = observer(function DefaultNotification({ id }: { id: string }) {
  const { notificationIntent, icon, title, message } = getLightNotificationStore().data ?? {};
  return (
    <NotificationContent
      intent={notificationIntent === 'warning' ? 'warning' : 'info'}
      iconId={typeof icon === 'string' ? icon : 'vki-info-inverse'}
      titleText={String(title ?? '')}
      messageText={String(message ?? '')}
      actionButtons={[makeDefaultNotificationContinueButton(id)]}
    />
  );
});

const Content = ({ children }: { children?: ReactNode }) => <Filled>{children}</Filled>;

const Filled = styled.div`
  display: flex;
  gap: 12px;
  align-items: center;
  box-sizing: border-box;
  height: 100%;
  padding-left: 14px;

  /* The close button stands between the words and the column of buttons, which ends the frame. */
  & > [role="status"]:has(~ button) {
    display: contents;
  }
  & > button {
    position: static;
    order: 1;
    align-self: flex-start;
    margin: 6px 0 0 -12px;
  }
  & ${NavigationButtonContainer} {
    order: 2;
    margin-left: -6px;
  }
`;
